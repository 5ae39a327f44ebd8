import { isMspCancelledError, repeatIfDamaged } from '@/msp/protocol/errors'
import { MSP } from '@/msp/protocol/MSP'
import { pause } from '@/shell/pause'
import { alignmentPollMs } from './gestures'

/**
 * Asks again a moment after each reply, until it is stopped: gestures are told by steady steps. A board
 * that is silent is asked on, as the pilot has no hand free to begin anew.
 */
export function pollSteadily(
  code: number,
  onReply: () => void,
  onSilence: () => void = () => {},
): () => void {
  let isOver = false
  async function run() {
    while (!isOver) {
      try {
        await repeatIfDamaged(() => MSP.promise(code, undefined, { notifyTimeout: false }))
        if (!isOver) onReply()
      } catch (error) {
        if (isOver || isMspCancelledError(error)) return
        console.warn('The board does not tell what it feels:', error)
        onSilence()
      }
      await pause(alignmentPollMs)
    }
  }
  void run()
  return () => (isOver = true)
}
