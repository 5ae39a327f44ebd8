import { isMspCancelledError } from '@/msp/protocol/errors'
import { MSP } from '@/msp/protocol/MSP'
import { pause } from '@/shell/pause'
import { repeatIfDamaged } from '../../shared/saveRoad'
import { alignmentPollMs } from './gestures'

/** Asks again a moment after each reply, until it is stopped: gestures are told by steady steps. */
export function pollSteadily(code: number, onReply: () => void): () => void {
  let isOver = false
  async function run() {
    while (!isOver) {
      await repeatIfDamaged(() => MSP.promise(code, undefined, { notifyTimeout: false }))
      if (isOver) return
      onReply()
      await pause(alignmentPollMs)
    }
  }
  run().catch((error) => {
    if (!isMspCancelledError(error)) console.warn('The board no longer tells what it feels:', error)
  })
  return () => (isOver = true)
}
