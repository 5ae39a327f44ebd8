import { countUpTo } from '@/logviewer/model/utilities'
import type { Series, ThrottleSpan } from './readings'
import { interpolate, median, restSpread, restTime, spread } from './series'

/** Half the time over which a median is taken: usually, and around the take-off. */
const usualHalf = 80_000
const takeOffHalf = 500_000
const takeOffEnd = 1_000_000

/** In seconds. */
const kernelWidth = 0.18
const gpsTime = 1

/** When the craft left the ground, if its barometer was quiet until then. */
function findQuietTakeOff({ times, values }: Series, throttle?: ThrottleSpan): number {
  const { firstUs = 0, takeOffUs = NaN } = throttle ?? {}
  const before = values.filter((_, i) => {
    const since = takeOffUs - (times[i] ?? NaN)
    return since > 0 && since <= restTime
  })
  const isQuiet =
    takeOffUs - firstUs >= restTime && before.length >= 3 && spread(before) <= restSpread
  return isQuiet ? takeOffUs : NaN
}

/** Takes out single jumps, and the pressure of the propellers when they start. */
export function calmBaro(baro: Series, throttle?: ThrottleSpan): Series {
  const { times, values } = baro
  const takeOff = findQuietTakeOff(baro, throttle)
  const calmed = times.map((tUs) => {
    const isTakeOff = tUs >= takeOff - takeOffHalf && tUs <= takeOff + takeOffEnd
    const half = isTakeOff ? takeOffHalf : usualHalf
    return median(values.slice(countUpTo(times, tUs - half), countUpTo(times, tUs + half)))
  })
  return { times, values: calmed }
}

/** A straight line through the neighbours of each value, the nearest counting most. */
function smoothBaro({ times, values }: Series): Series {
  const smoothed = times.map((tUs, i) => {
    const reach = 3e6 * kernelWidth
    let [s0, s1, s2, sy, sxy] = [0, 0, 0, 0, 0]
    let first = i
    while ((times[first - 1] ?? -Infinity) >= tUs - reach) first--
    for (let k = first; (times[k] ?? Infinity) <= tUs + reach; k++) {
      const [x, y] = [((times[k] ?? 0) - tUs) / 1e6, values[k] ?? 0]
      const weight = Math.exp(-0.5 * (x / kernelWidth) ** 2)
      s0 += weight
      s1 += weight * x
      s2 += weight * x * x
      sy += weight * y
      sxy += weight * x * y
    }
    const determinant = s0 * s2 - s1 * s1
    return determinant > 1e-12 ? (sy * s2 - sxy * s1) / determinant : (values[i] ?? 0)
  })
  return { times, values: smoothed }
}

/** Each value goes from the one before towards what it was, the further the longer it took. */
function follow({ times, values }: Series): Series {
  let last = values[0] ?? 0
  const followed = values.map((value, i) => {
    const passed = Math.abs((times[i] ?? 0) - (times[i - 1] ?? times[i] ?? 0)) / 1e6
    return (last += (value - last) * (1 - Math.exp(-passed / gpsTime)))
  })
  return { times, values: followed }
}

const reversed = ({ times, values }: Series): Series => ({
  times: times.toReversed(),
  values: values.toReversed(),
})

/**
 * The craft's height at any time. The barometer feels small moves but knows no ground, so it takes
 * its level from the GPS; without a barometer that has moved, the GPS tells alone.
 */
export function createAltitude(gps: Series, baro: Series): (tUs: number) => number {
  if (!(spread(baro.values) > 0)) {
    const smoothed = reversed(follow(reversed(follow(gps))))
    return (tUs) => interpolate(smoothed, tUs)
  }
  const smoothed = smoothBaro(baro)
  const offset = median(
    gps.values.map((height, i) => height - interpolate(smoothed, gps.times[i] ?? 0)),
  )
  return (tUs) => interpolate(smoothed, tUs) + offset
}
