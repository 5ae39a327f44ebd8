import type { FlightController } from '@/msp/board/flightController'
import {
  slidersSettled,
  writeDtermFilterSlider,
  writeGyroFilterSlider,
} from '@/msp/tuning/simplifiedTuning'
import type { TuningSliders } from '@/msp/tuning/sliderFormulas'
import type { TextKeyWith } from '@/shell/i18n'
import { isOn } from './filterMemory'
import { profileFilters, sharedFilters } from './filterSettings'
import type { Filter, FilterConfig } from './filterSettings'

/** Two sliders set the cutoffs of all lowpass filters. A position of 1 is the firmware's own choice. */

interface FilterSlider {
  name: 'gyro' | 'dterm'
  label: TextKeyWith
  help: TextKeyWith
  move: (position: number) => unknown
  /** How far a pilot without experience may go. */
  safe: readonly [lowest: number, highest: number]
  /** The first of those, a place beyond, at which everybody is warned. */
  risky: readonly [low: number, high: number]
}

export const filterSliders: readonly FilterSlider[] = [
  {
    name: 'gyro',
    label: 'pidTuningGyroFilterSlider',
    help: 'pidTuningGyroFilterSliderHelp',
    move: writeGyroFilterSlider,
    safe: [0.5, 1.5],
    risky: [0.45, 1.55],
  },
  {
    name: 'dterm',
    label: 'pidTuningDTermFilterSlider',
    help: 'pidTuningDTermFilterSliderHelp',
    move: writeDtermFilterSlider,
    safe: [0.8, 1.2],
    risky: [0.75, 1.25],
  },
]

export type Positions = Record<FilterSlider['name'], number>

export const sliderPositions = (sliders: TuningSliders): Positions => ({
  gyro: (sliders.slider_gyro_filter_multiplier || 100) / 100,
  dterm: (sliders.slider_dterm_filter_multiplier || 100) / 100,
})

export const allowedPosition = ({ safe }: FilterSlider, position: number, expertMode: boolean) =>
  expertMode ? position : Math.min(Math.max(position, safe[0]), safe[1])

/** The lowpasses that a slider moves. */
const movedBy = (name: FilterSlider['name']) =>
  [...sharedFilters, ...profileFilters]
    .flatMap(({ filters }) => filters)
    .filter(({ slider }) => slider === name)

/** With a slider on, the board stores the cutoffs that it gives: so they are shown, too. */
export async function switchFilterSlider(
  { name, move }: FilterSlider,
  { tuningSliders }: FlightController,
  on: boolean,
): Promise<void> {
  // A late answer would switch it on again, and set cutoffs that the pilot enters by hand.
  await slidersSettled()
  if (on) await move(sliderPositions(tuningSliders)[name])
  else tuningSliders[`slider_${name}_filter`] = 0
}

/** Switches a filter, or changes how it works. With its slider on, it gets the cutoffs of that. */
export async function changeFilter(
  { slider: name }: Filter,
  { tuningSliders }: FlightController,
  change: () => void,
): Promise<void> {
  const slider = filterSliders.find((each) => each.name === name)
  // A late answer would take the change back, and the slider with it.
  if (slider) await slidersSettled()
  change()
  if (!slider || tuningSliders[`slider_${slider.name}_filter`] !== 1) return
  await slider.move(sliderPositions(tuningSliders)[slider.name])
}

/** In whole percent, as positions are sums of steps that no number holds exactly. */
const percent = (position: number) => Math.round(position * 100)

export function filterSliderStates(
  positions: Positions,
  sliders: TuningSliders,
  config: FilterConfig,
  expertMode: boolean,
) {
  return filterSliders.map((slider) => {
    const { name, safe, risky } = slider
    const at = percent(positions[name])
    const isSliderOn = sliders[`slider_${name}_filter`] === 1
    const isExpertSetting = !expertMode && (at < percent(safe[0]) || at > percent(safe[1]))
    const hasNothingToMove = !movedBy(name).some((filter) => isOn(config, filter))
    return {
      ...slider,
      position: positions[name],
      isOn: isSliderOn,
      isExpertSetting,
      isRisky: at <= percent(risky[0]) || at >= percent(risky[1]),
      disabled: !isSliderOn || isExpertSetting || hasNothingToMove,
    }
  })
}
