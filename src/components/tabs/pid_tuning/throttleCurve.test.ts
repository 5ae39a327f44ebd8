// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it } from 'vitest'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { throttleCurve } from './throttleCurve'

const [off, scale, clip] = [0, 1, 2]

/** On a canvas of 400 by 100 pixels. */
function curveOf(
  [throttle_MID, throttle_HOVER, throttle_EXPO]: readonly number[],
  [throttleLimitType, throttleLimitPercent]: readonly number[] = [off, 100],
  { channel = 1500, api = '1.47.0' } = {},
) {
  const board = useFlightControllerStore()
  // The store is shared by all cases, so nothing of the last one may stay.
  board.resetState()
  board.config.apiVersion = api
  Object.assign(board.rcTuning, { throttle_MID, throttle_HOVER, throttle_EXPO })
  Object.assign(board.rcTuning, { throttleLimitType, throttleLimitPercent })
  board.rc.channels[3] = channel
  return throttleCurve(board, 400, 100)
}

// Below the middle: the stick is at 0.1, x = 40. The lower curve runs over x from 0 by 60 to 120,
// so t = 1/3. Its heights are 100, 58 and 40, which gives 44.44 + 25.78 + 4.44 = 74.67. The old
// board takes the middle for the hover point, too, and its 0.9 changes nothing.
it.each([
  { title: 'a straight line', settings: [0.5, 0.5, 0], marker: [200, 50] },
  { title: 'no receiver yet', settings: [0.5, 0.5, 0], channel: 0, marker: [200, 50] },
  { title: 'below the middle', settings: [0.3, 0.6, 0.4], channel: 1100, marker: [40, 74.667] },
  { title: 'above the middle', settings: [0.3, 0.6, 0.4], channel: 1800, marker: [320, 14.694] },
  { title: 'scaled', settings: [0.5, 0.5, 0], limit: [scale, 80], marker: [200, 60] },
  {
    title: 'scaled and bent',
    settings: [0.4, 0.38, 0.7],
    limit: [scale, 60],
    channel: 1900,
    marker: [360, 49.817],
  },
  {
    title: 'below the clip',
    settings: [0.5, 0.5, 0.3],
    limit: [clip, 80],
    channel: 1250,
    marker: [100, 71.25],
    clipAt: [333.333, 20],
  },
  {
    title: 'beyond the clip',
    settings: [0.6, 0.9, 0.2],
    limit: [clip, 50],
    channel: 1950,
    marker: [380, 50],
    clipAt: [121.335, 50],
  },
  { title: 'clipped nowhere', settings: [0.5, 0.5, 0], limit: [clip, 100], marker: [200, 50] },
  { title: 'an old board', settings: [0.3, 0.9, 0], api: '1.46.0', marker: [200, 50] },
])('marks the stick on the curve: $title', ({ settings, limit, marker, clipAt, ...rest }) => {
  const curve = curveOf(settings, limit, rest)
  marker.forEach((place, i) => expect(curve?.marker[i]).toBeCloseTo(place, 2))
  expect(curve?.clip === undefined).toBe(clipAt === undefined)
  // With a clip at 80 the ceiling is 100 * (1 - 0.8) = 20, and the upper curve reaches it at t =
  // 2/3, x = 200 + 200 * 2/3 = 333.33.
  clipAt?.forEach((place, i) => expect(curve?.clip?.[i]).toBeCloseTo(place, 2))
})

it('has no curve for settings that the board cannot mean', () => {
  expect(curveOf([0.5, 1.2, 0])).toBeUndefined()
  expect(curveOf([-0.1, 0.5, 0])).toBeUndefined()
  // NaN fails both comparisons, so it is turned away like a value out of range.
  expect(curveOf([0.5, 0.5, NaN])).toBeUndefined()
})
