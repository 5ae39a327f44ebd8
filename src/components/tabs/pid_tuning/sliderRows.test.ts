// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it } from 'vitest'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { allowedPosition, areGainsHigh, sliderStates } from './sliderRows'

const board = useFlightControllerStore()
const defaults = board.getSliderDefaults()

// Without expert mode an expert slider shows up only when it differs from its default, and then
// locked, as is a basic one beyond 70 to 140. The last case lies exactly on both limits, which
// still count as safe; its sliders are off because of mode 0.
it.each([
  { sliders: {}, shown: 'dGain piGain feedforwardGain' },
  {
    sliders: { slider_master_multiplier: 110, slider_d_gain: 150 },
    shown: 'dGain(off) piGain feedforwardGain masterMultiplier(off)',
    hasExpertSettings: true,
  },
  {
    sliders: { slider_master_multiplier: 110, slider_d_gain: 150 },
    expertMode: true,
    shown:
      'dGain piGain feedforwardGain dMaxGain iGain rollPitchRatio pitchPIGain masterMultiplier',
    hasExpertSettings: true,
  },
  {
    sliders: { slider_pids_mode: 0, slider_pi_gain: 70, slider_d_gain: 140 },
    shown: 'dGain(off) piGain(off) feedforwardGain(off)',
  },
])('offers $shown', ({ sliders, expertMode = false, shown, hasExpertSettings = false }) => {
  // Spread into a new object, so the shared defaults stay as they are.
  const states = sliderStates({ ...defaults, ...sliders }, defaults, expertMode)
  const names = [...states.basic, ...states.expert].map(
    ({ name, disabled }) => name + (disabled ? '(off)' : ''),
  )
  expect(names.join(' ')).toBe(shown)
  expect(states.hasExpertSettings).toBe(hasExpertSettings)
})

it('keeps the basic sliders in their safe range, unless the pilot is an expert', () => {
  expect(allowedPosition('dGain', 1.6, false)).toBe(1.4)
  expect(allowedPosition('piGain', 0.5, false)).toBe(0.7)
  expect(allowedPosition('dGain', 1.6, true)).toBe(1.6)
  // Not a basic slider, so no range holds it.
  expect(allowedPosition('masterMultiplier', 1.6, false)).toBe(1.6)
})

it.each([
  { api: '1.47.0', gains: [70, 175, 42], dMax: 60, isHigh: false },
  { api: '1.47.0', gains: [71, 80, 30], dMax: 40, isHigh: true },
  { api: '1.47.0', gains: [40, 101, 30], dMax: 40, isHigh: true },
  { api: '1.47.0', gains: [45, 80, 43], dMax: 40, isHigh: true },
  { api: '1.47.0', gains: [45, 80, 30], dMax: 61, isHigh: true },
  { api: '1.46.0', gains: [45, 80, 60], dMax: 42, isHigh: false },
  { api: '1.46.0', gains: [45, 80, 30], dMax: 43, isHigh: true },
])('warns of gains $gains with D max $dMax: $isHigh', ({ api, gains, dMax, isHigh }) => {
  board.config.apiVersion = api
  board.pids[0] = gains
  board.advancedTuning.dMaxRoll = dMax
  expect(areGainsHigh(board)).toBe(isHigh)
})
