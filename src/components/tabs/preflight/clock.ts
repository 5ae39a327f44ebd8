import { ref } from 'vue'
import { useIntervals } from '@/shell/timers'

const currentMinute = () => Math.floor(Date.now() / 60_000) * 60_000

/** The time, by the minute. It goes on as long as the page is open. */
export const now = ref(currentMinute())

export function runClock() {
  const tick = () => (now.value = currentMinute())
  tick()
  // Each second: who wakes his laptop at the field must not read for a minute what held yesterday.
  useIntervals().addInterval('preflight_clock', tick, 1000)
}
