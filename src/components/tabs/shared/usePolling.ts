import { onScopeDispose, toValue, watch } from 'vue'
import type { MaybeRefOrGetter } from 'vue'
import { isMspCancelledError } from '@/msp/protocol/errors'
import { MSP } from '@/msp/protocol/MSP'
import { useConnectionStore } from '@/shell/connection'
import { useIntervals } from '@/shell/timers'

interface Polling {
  name: string
  /** What is asked, in this order. */
  codes: () => readonly number[]
  /** The shortest time between two rounds, in milliseconds. With 0 it rests. */
  every: MaybeRefOrGetter<number>
  /** Told after each round that was answered. */
  onRead?: () => void
}

/**
 * Follows what changes on the board, from now on until the component or the tab ends. One request is
 * under way at a time, so that a board that was silent for a while is not asked all at once.
 */
export function usePolling({ name, codes, every, onRead }: Polling): void {
  const connection = useConnectionStore()
  let isAsking = false
  let isOver = false

  /** Gives whether the board has answered. */
  async function read(): Promise<boolean> {
    try {
      // That a board is dead is for the status polling to say.
      for (const code of codes()) await MSP.promise(code, undefined, { notifyTimeout: false })
      return true
    } catch (error) {
      if (!isMspCancelledError(error)) console.warn(`The polling "${name}" got no answer:`, error)
      return false
    }
  }

  async function poll() {
    if (isAsking || connection.liveDataPaused) return
    isAsking = true
    const isRead = await read()
    isAsking = false
    if (isRead && !isOver) onRead?.()
  }

  onScopeDispose(() => (isOver = true))
  const { addInterval, removeInterval } = useIntervals()
  watch(
    () => toValue(every),
    (period) => (period > 0 ? addInterval(name, poll, period, true) : removeInterval(name)),
    { immediate: true },
  )
}
