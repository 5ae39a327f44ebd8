import type { FlasherState } from './flasherState'

/** What the build service compiles into a firmware. */

export interface BuildChoices {
  coreBuildMode: boolean
}

export const createBuildChoices = (): BuildChoices => ({ coreBuildMode: false })

/** Offers what can be built into a release, for the board and release of `targetDetail`. */
export async function loadBuildOptions(_state: FlasherState, _release: string): Promise<void> {}
