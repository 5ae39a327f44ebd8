// @vitest-environment jsdom
import '@/shell/storeRoot'
import { beforeEach, expect, it } from 'vitest'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { RateCurve } from '../shared/rateCurve'
import { changeRatesType, fastestSafeRate, rateReadouts } from './ratesTable'

const board = useFlightControllerStore()
const readouts = () => rateReadouts(new RateCurve(), board.rcTuning).map(({ text }) => text)

beforeEach(() => board.resetState())

it.each([
  { type: 0, readout: '200 - 667' },
  { type: 1, readout: '666' },
  { type: 2, readout: '667' },
  { type: 3, readout: '670' },
  { type: 4, readout: '670' },
])('begins rates type $type with $readout deg/s on every axis', ({ type, readout }) => {
  // Leftovers of another type, which must not show: changeRatesType overwrites all three
  // parameters of each axis.
  Object.assign(board.rcTuning, { RC_RATE: 2, rcPitchRate: 2, yaw_rate: 0.1, RC_YAW_EXPO: 0.9 })
  changeRatesType(board.rcTuning, type)
  expect(readouts()).toEqual([readout, readout, readout])
})

it('reads out the centre rate as steep as it is', () => {
  changeRatesType(board.rcTuning, 0)
  board.rcTuning.RC_RATE = 2.55
  board.rcTuning.rcYawRate = 1.5
  board.rcTuning.RC_YAW_EXPO = 0.5
  // Roll's centre: 2.55 lies above 2, so (0.55 * 14.54 + 2) * 200 gives 1999. Yaw's: (1 - 0.5) *
  // 1.5 * 200 = 150.
  expect(readouts()).toEqual(['1999 - 1998', '200 - 667', '150 - 1000'])
})

it('does not pass a rate without an end for none', () => {
  // What a board is left with when only the type was changed, in its command line.
  changeRatesType(board.rcTuning, 2)
  // Yaw keeps its default of 0.7 and so still has an end, 667.
  Object.assign(board.rcTuning, { roll_rate: 1, pitch_rate: 1.2 })
  expect(readouts()).toEqual(['∞', '∞', '667'])
  const [roll] = rateReadouts(new RateCurve(), board.rcTuning)
  // Infinity, not 0: compared with the safe rate, it must still come out as too fast.
  expect(roll?.max).toBeGreaterThan(fastestSafeRate)
})
