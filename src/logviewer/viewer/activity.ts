import type { FlightLog } from '@/logviewer/model/flightLog'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useGraphStore, type SeekBarMode } from '@/logviewer/stores/graph'

/** A full stick, in the units that most logs hold. */
const fullStick = 500

/** What an empty and a full column of the seek bar stand for. */
export function getActivityRange(log: FlightLog, mode: SeekBarMode): [low: number, high: number] {
  const [low, high] = log.getMotorOutputRange()
  if (mode === 'avgThrottle') return [low, high]
  if (mode === 'maxMotorDiff') return [0, high - low]
  // High-resolution logs hold larger values.
  return [0, log.getActivitySummary().maxRC.reduce((a, b) => Math.max(a, b), fullStick)]
}

/** Draws how busy the flight was into the seek bar. */
export function showActivity() {
  const { flightLog } = useBlackboxLogStore()
  const { seekBar, seekBarMode } = useGraphStore()
  if (!flightLog || !seekBar) return
  const summary = flightLog.getActivitySummary()
  seekBar.setActivityRange(...getActivityRange(flightLog, seekBarMode))
  seekBar.setActivity(summary.times, summary[seekBarMode], summary.hasEvent, summary.pauses)
  seekBar.repaint()
}
