// @vitest-environment jsdom
import '@/shell/storeRoot'
import { beforeEach, expect, it } from 'vitest'
import { connectMsp } from '../../../test/board/connectMsp'
import { expectErrors } from '../../../test/console'
import { useConnectionStore } from '@/shell/connection'
import { useFlightControllerStore } from '../board/flightController'
import { MspCode } from '../protocol/codes'
import {
  checkSimplifiedTuningLocally,
  dtermFilterFrequencies,
  gyroFilterFrequencies,
  readPidSliders,
  settleSliders,
  slidersSettled,
  validateSimplifiedTuning,
  writeDtermFilterSlider,
  writeGyroFilterSlider,
  writePidSliders,
} from './simplifiedTuning'
import { simplifiedAxisGains, simplifiedPidGains } from './sliderFormulas'

const neutral = {
  pidsMode: 2,
  dGain: 1,
  piGain: 1,
  feedforwardGain: 1,
  dMaxGain: 1,
  iGain: 1,
  rollPitchRatio: 1,
  pitchPIGain: 1,
  masterMultiplier: 1,
}

/**
 * A function, so that the damaged and the refused row each get an object of their own.
 */
const once = () => ({ codes: [MspCode.MSP_VALIDATE_SIMPLIFIED_TUNING], times: 1 })

// Some tests put the link on the demo board. Without this the next one would begin there, and its
// gains would be worked out locally.
beforeEach(() => {
  useConnectionStore().link = { is: 'IDLE' }
})

it.each([
  {
    sliders: {},
    // P, I, D, feedforward, D-max
    gains: [45, 80, 30, 120, 40, 47, 84, 34, 125, 46, 45, 80, 0, 120, 0],
  },
  {
    sliders: { masterMultiplier: 1.1 },
    gains: [49, 88, 33, 132, 44, 51, 92, 37, 137, 50, 49, 88, 0, 132, 0],
  },
  { sliders: { pidsMode: 0 }, gains: [] },
  { sliders: { dMaxGain: 0, pidsMode: 1 }, gains: [45, 80, 30, 120, 30, 47, 84, 34, 125, 34] },
  { sliders: { dMaxGain: 0.5, pidsMode: 1 }, gains: [45, 80, 30, 120, 35, 47, 84, 34, 125, 40] },
  {
    sliders: { masterMultiplier: 2, piGain: 2, iGain: 2, pidsMode: 1 },
    gains: [180, 250, 60, 240, 80, 188, 250, 68, 250, 92],
  },
])('gives the gains of $sliders', ({ sliders, gains }) => {
  const axes = simplifiedPidGains({ ...neutral, ...sliders })
  expect(axes.flatMap(({ P, I, D, F, dMax }) => [P, I, D, F, dMax])).toEqual(gains)
})

it('multiplies in the order of the firmware, and cuts only the end', () => {
  const roll = (sliders: Partial<typeof neutral>) =>
    simplifiedAxisGains({ ...neutral, ...sliders }, 0)
  expect(roll({ piGain: 1.15, iGain: 1.25 }).I).toBe(115)
  // 1.15 has no exact binary form and is stored slightly too low, so 100 × 1.15 ends just under
  // 115 and is cut to 114.
  expect(roll({ piGain: 1.25, iGain: 1.15 }).I).toBe(114)
  // The product is 62.99999999999999.
  expect(roll({ piGain: 1.4 }).P).toBe(62)
})

it('leaves a filter that is off where it is', () => {
  const { filterConfig } = useFlightControllerStore()
  Object.assign(filterConfig, {
    gyro_lowpass_hz: 250,
    gyro_lowpass2_hz: 0,
    gyro_lowpass_dyn_min_hz: 0,
    dterm_lowpass_hz: 0,
    dterm_lowpass2_hz: 150,
    dterm_lowpass_dyn_min_hz: 75,
  })
  // 250 × 45 / 100 is 112.5, cut to 112. The other two gyro filters are at 0 and must not appear
  // in the result at all.
  expect(gyroFilterFrequencies(45)).toEqual({ gyro_lowpass_hz: 112 })
  // The dynamic maximum has no switch of its own: it comes with the minimum, which is not 0 here.
  expect(dtermFilterFrequencies(200)).toEqual({
    dterm_lowpass_dyn_min_hz: 150,
    dterm_lowpass_dyn_max_hz: 300,
    dterm_lowpass2_hz: 300,
  })
})

it.each(['a board', 'the demo board'])('moves the gains of %s with the sliders', async (which) => {
  const { store, requests } = await connectMsp()
  if (which === 'the demo board') useConnectionStore().link = { is: 'CONNECTED', path: 'virtual' }
  // The yaw row differs from what the sliders would give, so that a change to it in mode 1 would
  // show.
  store.pids.splice(0, 3, [1, 2, 3], [4, 5, 6], [7, 8, 9])
  // The cutoffs must not be 0, or the filter sliders would leave them out.
  store.filterConfig.gyro_lowpass_hz = 250
  store.filterConfig.dterm_lowpass_hz = 75

  await writePidSliders({ ...neutral, pidsMode: 1, masterMultiplier: 1.15 })
  expect(store.tuningSliders.slider_master_multiplier).toBe(115)
  expect(readPidSliders()).toEqual({ ...neutral, pidsMode: 1, masterMultiplier: 1.15 })
  // Roll P is 45 × 1.15 = 51.75, cut to 51. Mode 1 stops after pitch, so yaw keeps its numbers.
  expect(store.pids.slice(0, 3)).toEqual([
    [51, 92, 34],
    [54, 96, 39],
    [7, 8, 9],
  ])
  expect(store.advancedTuning).toMatchObject({ dMaxPitch: 52, feedforwardPitch: 143 })

  await writeGyroFilterSlider(0.5)
  await writeDtermFilterSlider(2)
  expect(store.filterConfig).toMatchObject({ gyro_lowpass_hz: 125, dterm_lowpass_hz: 150 })
  // Each of the three writes sends one request to a board. The demo board is worked out locally
  // and sends none.
  expect(requests.length).toBe(which === 'a board' ? 3 : 0)
})

it('keeps the gains of the last position, and can be waited for', async () => {
  const { store, faults } = await connectMsp()
  faults.delay = { ms: 5 }
  for (const masterMultiplier of [1.5, 2, 1.1]) {
    // Not awaited, so that all three requests are under way together and the last position is 1.1.
    void writePidSliders({ ...neutral, masterMultiplier })
  }
  await slidersSettled()
  expect(store.pids.slice(0, 3)).toEqual([
    [49, 88, 33],
    [51, 92, 37],
    [49, 88, 0],
  ])
})

it('does not lose yaw when it joins while an answer without it is under way', async () => {
  expectErrors(/refused/)
  const { store, faults } = await connectMsp()
  store.pids[2] = [7, 8, 9]
  faults.delay = { ms: 5 }
  // Held back to be awaited later: its request leaves in mode 1, and its answer has to arrive
  // after the mode has changed.
  const withoutYaw = writePidSliders({ ...neutral, pidsMode: 1 })
  faults.unsupported = { codes: [MspCode.MSP_CALCULATE_SIMPLIFIED_PID], after: 1 }
  // Sets the mode to 2 at once, before the first answer is in. That answer brings no yaw gains,
  // and the refused second one brings none either, so the yaw row has to stay as it was.
  void writePidSliders(neutral)
  await withoutYaw
  await slidersSettled()
  expect(store.pids[2]).toEqual([7, 8, 9])
})

it('gives for saving what a lost answer has held back, or fails', async () => {
  expectErrors(/refused/)
  const { store, faults } = await connectMsp()
  store.pids[0] = [1, 2, 3]
  // Two refusals: the first meets the write, the second the first `settleSliders`. The third
  // request is answered.
  faults.unsupported = { codes: [MspCode.MSP_CALCULATE_SIMPLIFIED_PID], times: 2 }
  // Resolves in spite of the refusal, because `follow` only logs it. What remains is
  // `slider_pids_valid` at 0, by which `settleSliders` knows that it has to ask again.
  await writePidSliders({ ...neutral, masterMultiplier: 1.1 })
  expect(store.pids[0]).toEqual([1, 2, 3])
  await expect(settleSliders()).rejects.toThrow()
  await settleSliders()
  expect(store.pids[0]).toEqual([49, 88, 33])
})

const on = { slider_pids_mode: 2, slider_gyro_filter: 1, slider_dterm_filter: 1 }
const off = { slider_pids_mode: 0, slider_gyro_filter: 0, slider_dterm_filter: 0 }
it.each([
  { answer: 'good', fault: {}, sliders: { ...on, slider_gyro_filter: 0 } },
  { answer: 'damaged', fault: { badChecksum: once() }, sliders: { ...on, slider_gyro_filter: 0 } },
  // Sliders that nobody judges must not replace gains that were set by hand.
  { answer: 'refused', fault: { unsupported: once() }, sliders: off },
])('switches off the sliders that no longer fit; the answer is $answer', async (each) => {
  const { store, settings, faults } = await connectMsp()
  // All three start switched on, so a 0 at the end can only come from the validation.
  Object.assign(store.tuningSliders, on)
  // A gyro lowpass that somebody has set by hand.
  settings.read(92)[20] = 1
  Object.assign(faults, each.fault)
  // A damaged answer is asked for again and ends like a good one. A refused one leaves the three
  // valid marks at the 0 that `judgeSliders` sets before it asks, so every slider goes off.
  await validateSimplifiedTuning()
  expect(store.tuningSliders).toMatchObject(each.sliders)
})

it('finds out for the demo board whether its sliders fit', async () => {
  const { store } = await connectMsp()
  useConnectionStore().link = { is: 'CONNECTED', path: 'virtual' }
  Object.assign(store.filterConfig, { gyro_lowpass_hz: 250, dterm_lowpass_hz: 75 })
  await writePidSliders(neutral)
  await writeGyroFilterSlider(1)
  await writeDtermFilterSlider(1)

  const check = () => {
    checkSimplifiedTuningLocally()
    const { slider_pids_valid, slider_gyro_valid, slider_dterm_valid } = store.tuningSliders
    return [slider_pids_valid, slider_gyro_valid, slider_dterm_valid]
  }
  // At 100 percent the filters stay at 250 and 75, which is what the sliders give.
  expect(check()).toEqual([1, 1, 1])
  store.advancedTuning.dMaxYaw = 1
  // The slider gives 75, and the comparison is exact, so one hertz is enough.
  store.filterConfig.dterm_lowpass_hz = 76
  expect(check()).toEqual([0, 1, 0])
  // The wrong numbers stay in the store. Mode 1 takes yaw out of the comparison, and a filter
  // slider that is off counts as valid without one.
  store.tuningSliders.slider_pids_mode = 1
  store.tuningSliders.slider_dterm_filter = 0
  expect(check()).toEqual([1, 1, 1])
})
