/*
 * Reads the used part of the connected board's flash into one buffer while live data is paused.
 * The flag, the percentage, the availability and the pull go out as one reactive object, which
 * components get by injection, or undefined where none is provided.
 */
import { computed, inject, reactive, ref, type InjectionKey } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import { isMspCancelledError } from '@/msp/protocol/errors'
import { useConnectionStore } from '@/shell/connection'
import { paced } from '@/shell/progress'

/** Fetches the log in the connected board's flash into memory. */
export function useDataflashPull() {
  const connection = useConnectionStore()
  const board = useFlightControllerStore()
  const pulling = ref(false)
  const progress = ref(0)

  async function pull(): Promise<Uint8Array> {
    if (!connection.connectedTo) throw new Error('Not connected to a flight controller')
    pulling.value = true
    progress.value = 0
    connection.pauseLiveData()
    try {
      connection.clearMspQueue()
      // The size is read only once the summary has been answered; zero or no size ends the pull
      // here.
      await mspHelper.command(MspCode.MSP_DATAFLASH_SUMMARY)
      const size = board.dataflash.usedSize
      if (!size) throw new Error('No log data on the flight controller')
      const log = new Uint8Array(size)
      let received = 0
      const tellProgress = paced((percent) => (progress.value = percent))
      for await (const { address, bytes } of mspHelper.readFlash(size)) {
        log.set(bytes, address)
        // The end of the latest chunk, not a sum: 512 bytes at address 4096 make it 4608.
        received = address + bytes.length
        tellProgress((received / size) * 100)
      }
      // A read that ends early returns a shorter view of the same buffer, without its zero-filled
      // rest.
      return log.subarray(0, received)
    } catch (error) {
      const isLeft = isMspCancelledError(error) && error.reason === 'cleanup'
      throw isLeft ? new Error('Leaving the viewer has ended the download.') : error
    } finally {
      // Runs after success and failure alike, so live data never stays paused.
      pulling.value = false
      connection.resumeLiveData()
    }
  }

  return reactive({
    pulling,
    /** In percent. */
    progress,
    // The demo board says that its flash holds something, and has none.
    available: computed(
      () =>
        Boolean(connection.connectedTo) &&
        connection.connectionValid &&
        !connection.virtualMode &&
        board.dataflash.usedSize > 0,
    ),
    pull,
  })
}

export const bbvDataflash: InjectionKey<ReturnType<typeof useDataflashPull>> =
  Symbol('bbvDataflash')
export const useDataflash = () => inject(bbvDataflash, undefined)
