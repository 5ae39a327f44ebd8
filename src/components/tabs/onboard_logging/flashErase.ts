import { onScopeDispose, ref } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import { isMspCancelledError } from '@/msp/protocol/errors'
import { MSP } from '@/msp/protocol/MSP'
import { useConnectionStore } from '@/shell/connection'

const MiB = 2 ** 20
const pollMs = 500

/** The longest that a chip of so many bytes may take. */
export function dataflashEraseTimeoutMs(totalSize: number): number {
  const size = Math.min(64 * MiB, Math.max(16 * MiB, totalSize))
  return Math.ceil(size / (16 * MiB)) * 200_000 + 100_000
}

interface Outcome {
  onComplete: () => void
  onError: (error: unknown) => void
  /** However it ends. */
  onFinish: () => void
}

/** Erases the board's flash, which goes on in the background while the board is asked for its end. */
export function useDataflashErase({ onComplete, onError, onFinish }: Outcome) {
  const connection = useConnectionStore()
  const isErasing = ref(false)
  let isGone = false
  /** Ends the run that is under way; what it still hears counts for nothing. */
  let end: (() => void) | undefined

  async function erase(
    wait: (ms: number) => Promise<unknown>,
    isOver: () => boolean,
    hasBegun: boolean,
  ) {
    const deadline =
      Date.now() + dataflashEraseTimeoutMs(useFlightControllerStore().dataflash.totalSize)
    const left = () => Math.max(0, deadline - Date.now())

    // A board that has begun may not answer for long.
    const begun = hasBegun || mspHelper.command(MspCode.MSP_DATAFLASH_ERASE, [])
    MSP.expectSilence(left())
    await Promise.race([begun, wait(left())])
    while (!isOver()) {
      // Also when the pilot has left the tab.
      MSP.expectSilence(left())
      const isLate = left() === 0
      try {
        await MSP.promise(MspCode.MSP_DATAFLASH_SUMMARY, undefined, { notifyTimeout: isLate })
        if (useFlightControllerStore().dataflash.ready) return
        if (isLate) throw new Error('Dataflash erase did not complete within the allowed time')
      } catch (error) {
        if (isLate || isMspCancelledError(error)) throw error
      }
      await wait(Math.min(pollMs, left()))
    }
  }

  /** With `hasBegun`, the board is busy already, and is only asked for the end. */
  async function start({ clearQueue = true, hasBegun = false } = {}): Promise<void> {
    if (isErasing.value || isGone) return
    isErasing.value = true
    connection.pauseLiveData()
    let timer: ReturnType<typeof setTimeout> | undefined
    let wake: (() => void) | undefined
    let isOver = false
    const wait = (ms: number) =>
      new Promise<void>((resolve) => {
        clearTimeout(timer)
        wake = resolve
        timer = setTimeout(resolve, ms)
      })
    const finish = () => {
      isOver = true
      clearTimeout(timer)
      wake?.()
      end = undefined
      isErasing.value = false
      connection.resumeLiveData()
      onFinish()
    }
    end = finish
    try {
      if (clearQueue) connection.clearMspQueue()
      await erase(wait, () => isOver, hasBegun)
      if (isOver) return
      finish()
      if (!hasBegun) onComplete()
    } catch (error) {
      if (isOver) return
      finish()
      if (!isMspCancelledError(error)) onError(error)
    }
  }

  const cancel = () => end?.()
  onScopeDispose(() => {
    isGone = true
    cancel()
  })
  return { isErasing, start, cancel }
}
