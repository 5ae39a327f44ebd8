import { inject, type InjectionKey } from 'vue'

/** Fetches the log in the connected board's flash. */
export interface DataflashPull {
  readonly pulling: boolean
  /** In percent. */
  readonly progress: number
  /** A board is connected, and its flash holds something. */
  readonly available: boolean
  pull(): Promise<Uint8Array>
}

export const bbvDataflash: InjectionKey<DataflashPull> = Symbol('bbvDataflash')

export const useDataflash = () => inject(bbvDataflash, undefined)
