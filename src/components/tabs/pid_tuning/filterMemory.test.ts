// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it } from 'vitest'
import { connectMsp } from '../../../../test/board/connectMsp'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { writeGyroFilterSlider } from '@/msp/tuning/simplifiedTuning'
import { createFilterMemory, isOn } from './filterMemory'
import {
  changeFilter,
  filterSliders,
  filterSliderStates,
  switchFilterSlider,
} from './filterSliders'
import { profileFilters, sharedFilters } from './filterSettings'
import type { FilterConfig, Lowpass } from './filterSettings'

/**
 * The shared filters come in a fixed order, of which the first and the third are used here. The
 * check fails early if a list is empty, and it lets the tests go on without undefined.
 */
const [gyroLowpass, , gyroNotch] = sharedFilters.flatMap(({ filters }) => filters)
const [dtermLowpass] = profileFilters.flatMap(({ filters }) => filters)
if (!gyroLowpass || !gyroNotch || !dtermLowpass) throw new Error('There are no filters.')

/**
 * Works on a copy, so the store's filter settings stay as they are. Each call also creates a
 * memory of its own, and nothing remembered carries over into another test. The cutoffs are read
 * as fixed, lowest and highest, the order of all the expected triples below.
 */
const setUp = (set: Partial<FilterConfig> = {}) => {
  const config = { ...useFlightControllerStore().filterConfig, ...set }
  const memory = createFilterMemory()
  const cutoffs = ({ fixed, min, max }: Lowpass) => [config[fixed], config[min], config[max]]
  return { config, cutoffs, ...memory }
}
/**
 * With one argument it is a static lowpass alone, as the dynamic cutoffs default to 0.
 */
const gyro = (
  gyro_lowpass_hz: number,
  gyro_lowpass_dyn_min_hz = 0,
  gyro_lowpass_dyn_max_hz = 0,
) => ({
  gyro_lowpass_hz,
  gyro_lowpass_dyn_min_hz,
  gyro_lowpass_dyn_max_hz,
})
/**
 * Holds the names of the fields and not their values, so one description serves any configuration.
 */
const gyroCutoffs: Lowpass = {
  fixed: 'gyro_lowpass_hz',
  min: 'gyro_lowpass_dyn_min_hz',
  max: 'gyro_lowpass_dyn_max_hz',
}

it('gives back what a filter was, and else what suits most craft', () => {
  // Half of this notch is unusable: the centre of 380 comes back as it was, while the cutoff of 0
  // is filled with the usual 300.
  const { config, switchFilter } = setUp({ gyro_notch_hz: 380, gyro_notch_cutoff: 0 })
  switchFilter(config, gyroNotch, false)
  expect(isOn(config, gyroNotch)).toBe(false)
  switchFilter(config, gyroNotch, true)
  expect(config).toMatchObject({ gyro_notch_hz: 380, gyro_notch_cutoff: 300 })
})

// In the last case the lowest cutoff is 0, so the lowpass counts as off although the highest is
// 450. Switched on, it gets 200 and 500, and the leftover 450 is not used.
it.each([
  { before: gyro(0, 180, 450), after: [0, 180, 450] },
  { before: gyro(120), after: [120, 0, 0] },
  // A board may hold both: then the cutoff is the dynamic one.
  { before: gyro(120, 180, 450), after: [0, 180, 450] },
  { before: gyro(0, 0, 450), isOff: true, after: [0, 200, 500] },
])('switches a lowpass of $before off and on', ({ before, isOff = false, after }) => {
  const { config, cutoffs, switchFilter } = setUp(before)
  expect(isOn(config, gyroLowpass)).toBe(!isOff)
  // One that is off from the start is not switched off again, so the memory has nothing of it to
  // give back.
  if (!isOff) switchFilter(config, gyroLowpass, false)
  if (!isOff) expect(cutoffs(gyroCutoffs)).toEqual([0, 0, 0])
  switchFilter(config, gyroLowpass, true)
  expect(cutoffs(gyroCutoffs)).toEqual(after)
})

it('remembers the cutoffs of both ways, and switches on the one that was switched off', () => {
  const { config, cutoffs, switchFilter, setDynamic } = setUp(gyro(120))
  // No dynamic cutoffs have been seen yet, so the usual 200 and 500 are set. The way back finds
  // the 120 from before.
  setDynamic(config, gyroCutoffs, true)
  expect(cutoffs(gyroCutoffs)).toEqual([0, 200, 500])
  setDynamic(config, gyroCutoffs, false)
  expect(cutoffs(gyroCutoffs)).toEqual([120, 0, 0])
  // By now the memory knows both ways. Off and on must return the static 120, which was in use
  // last, and not 200 to 500.
  switchFilter(config, gyroLowpass, false)
  switchFilter(config, gyroLowpass, true)
  expect(cutoffs(gyroCutoffs)).toEqual([120, 0, 0])
})

it('gives the gyro slider nothing to move while the lowpasses are off', () => {
  const sliders = { ...useFlightControllerStore().tuningSliders, slider_gyro_filter: 1 }
  // The second lowpass is held at 0, so the first alone decides whether the slider has anything to
  // move.
  const isDisabled = (set: Partial<FilterConfig>) => {
    const { config } = setUp({ gyro_lowpass2_hz: 0, ...set })
    return filterSliderStates({ gyro: 1, dterm: 1 }, sliders, config, true)[0]?.disabled
  }
  // A board may keep the highest cutoff of a lowpass that is off.
  expect([isDisabled(gyro(0, 0, 500)), isDisabled(gyro(0, 200, 500))]).toEqual([true, false])
})

it('keeps the fixed cutoff that a board holds beside the dynamic one', () => {
  const { config, cutoffs, setDynamic } = setUp(gyro(333, 180, 450))
  // The 333 was there beside 180 and 450 all along, so it is used again rather than a usual value.
  setDynamic(config, gyroCutoffs, false)
  expect(cutoffs(gyroCutoffs)).toEqual([333, 0, 0])
})

it('first switches the D-term lowpass on with the dynamic cutoff', () => {
  // Nothing is set and nothing remembered: the result comes from the usual values alone.
  const { config, switchFilter } = setUp()
  switchFilter(config, dtermLowpass, true)
  expect(config).toMatchObject({ dterm_lowpass_dyn_min_hz: 100, dterm_lowpass_dyn_max_hz: 250 })
})

// All start as dynamic from 300 to 600 with a fixed cutoff of 0, so the fixed one has to come from
// elsewhere. For the gyro that is 250 with the slider on at 100, and 100 with the slider off.
it.each([
  { name: 'gyro', filter: gyroLowpass, isOn: 1, cutoffs: [250, 0, 0] },
  { name: 'gyro', filter: gyroLowpass, isOn: 0, cutoffs: [100, 0, 0] },
  { name: 'dterm', filter: dtermLowpass, isOn: 1, cutoffs: [75, 0, 0] },
] as const)(
  'a $name slider, $isOn, sets the cutoff of a lowpass that becomes static',
  async (each) => {
    const { store } = await connectMsp()
    const { name, filter, isOn, cutoffs } = each
    // The field names are built from the slider's name, such as slider_gyro_filter and
    // slider_gyro_filter_multiplier.
    Object.assign(store.tuningSliders, {
      [`slider_${name}_filter`]: isOn,
      [`slider_${name}_filter_multiplier`]: 100,
    })
    const { lowpass } = filter
    if (!lowpass) throw new Error('There is no lowpass.')
    Object.assign(store.filterConfig, {
      [lowpass.fixed]: 0,
      [lowpass.min]: 300,
      [lowpass.max]: 600,
    })
    const { setDynamic } = createFilterMemory()
    // The change is handed over as a function, so that changeFilter decides when it runs and can
    // bring the slider's cutoffs in line with it.
    await changeFilter(filter, store, () => setDynamic(store.filterConfig, lowpass, false))
    const { fixed, min, max } = lowpass
    expect([fixed, min, max].map((field) => store.filterConfig[field])).toEqual(cutoffs)
  },
)

it('keeps a lowpass off that is switched off while its slider still moves', async () => {
  const { store, faults } = await connectMsp()
  Object.assign(store.filterConfig, { ...gyro(250), gyro_lowpass2_hz: 500 })
  // The slow answers keep the three slider writes below under way, as none of them is awaited
  // before the filter is switched off.
  faults.delay = { ms: 5 }
  for (const position of [0.9, 0.8, 0.7]) void writeGyroFilterSlider(position)
  await changeFilter(gyroLowpass, store, () =>
    createFilterMemory().switchFilter(store.filterConfig, gyroLowpass, false),
  )
  // The last position counts: 0.7 is a multiplier of 70 and takes the second lowpass from 500 to
  // 350. The first one must stay at 0 and not come back as 250 * 0.7 = 175.
  expect(store.filterConfig).toMatchObject({ ...gyro(0), gyro_lowpass2_hz: 350 })
  expect(store.tuningSliders.slider_gyro_filter_multiplier).toBe(70)
})

it('shows the cutoffs that the board stores once a slider is on', async () => {
  const { store } = await connectMsp()
  const [gyroSlider] = filterSliders
  if (!gyroSlider) throw new Error('There is no slider.')
  // 111 is a cutoff set by hand. Switching the slider on must replace it, while the second lowpass
  // is off and has to stay so.
  Object.assign(store.filterConfig, { ...gyro(111), gyro_lowpass2_hz: 0 })
  store.tuningSliders.slider_gyro_filter_multiplier = 120
  await switchFilterSlider(gyroSlider, store, true)
  // 300 is 250, the cutoff at a multiplier of 100, times 1.2.
  expect(store.filterConfig).toMatchObject({ ...gyro(300), gyro_lowpass2_hz: 0 })
  await switchFilterSlider(gyroSlider, store, false)
  expect(store.tuningSliders.slider_gyro_filter).toBe(0)
})
