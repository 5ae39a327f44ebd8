import type { ThrottleSpan } from './readings'
import { restSpread, restTime, spread } from './series'
import type { LocalFix, TrackSample } from './flightTrack'

/** In metres. */
const restRadius = 2
const homeRadius = 15

/** Which ends of the track are known to lie on the ground. */
export type Pinned = 'none' | 'start' | 'both'

export const horizontalDistance = (a: LocalFix, b: LocalFix) => Math.hypot(a.n - b.n, a.e - b.e)

/** Until when the craft stood before its take-off, and from when after its landing. */
function findIdle(throttle?: ThrottleSpan): { untilUs?: number; fromUs?: number } {
  if (!throttle) return {}
  const { firstUs, lastUs, takeOffUs, lastUpUs } = throttle
  return {
    untilUs: takeOffUs === firstUs ? undefined : (takeOffUs ?? lastUs),
    fromUs: lastUpUs === lastUs ? undefined : (lastUpUs ?? firstUs),
  }
}

/** The height at which the craft rested beside a fix; nothing when it did not, or was not seen to. */
function findRestLevel(
  samples: readonly TrackSample[],
  fixes: readonly LocalFix[],
  anchor: LocalFix,
  startUs: number,
  endUs: number,
): number | undefined {
  const isWithin = ({ tUs }: { tUs: number }) => tUs >= startUs && tUs <= endUs
  const seen = fixes.filter(isWithin)
  const isResting =
    seen.length >= 3 &&
    spread(seen.map(({ tUs }) => tUs)) >= restTime &&
    seen.every((fix) => horizontalDistance(fix, anchor) <= restRadius)
  const heights = samples.filter(isWithin).map(({ u }) => u)
  if (!isResting || spread(heights) > restSpread) return undefined
  return heights.reduce((sum, height) => sum + height, 0) / heights.length
}

/**
 * The ground's height while the craft flew. When it came back to where it had started, the ground
 * must be where it was: what the barometer has drifted meanwhile is spread over the flight.
 */
export function findGround(
  samples: readonly TrackSample[],
  fixes: readonly LocalFix[],
  throttle?: ThrottleSpan,
): { pinned: Pinned; heightAt: (tUs: number) => number } {
  const { untilUs, fromUs } = findIdle(throttle)
  const [first, last] = [fixes[0], fixes.at(-1)]
  const start =
    first && last && untilUs !== undefined
      ? findRestLevel(samples, fixes, first, first.tUs, Math.min(untilUs, last.tUs))
      : undefined
  if (!first || !last || start === undefined) return { pinned: 'none', heightAt: () => 0 }
  const end =
    fromUs !== undefined && horizontalDistance(first, last) <= homeRadius
      ? findRestLevel(samples, fixes, last, Math.max(fromUs, first.tUs), last.tUs)
      : undefined
  if (end === undefined) return { pinned: 'start', heightAt: () => start }
  const slope = (end - start) / Math.max(last.tUs - first.tUs, 1)
  return { pinned: 'both', heightAt: (tUs) => start + slope * (tUs - first.tUs) }
}
