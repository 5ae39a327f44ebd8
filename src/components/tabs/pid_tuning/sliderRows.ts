import type { FlightController } from '@/msp/board/flightController'
import { API_VERSION_1_47 } from '@/msp/board/versions'
import { gainSliders } from '@/msp/tuning/sliderFormulas'
import type { GainSlider, TuningSliders } from '@/msp/tuning/sliderFormulas'
import type { TextKeyWith } from '@/shell/i18n'

/** The PID sliders as a pilot sees them; how many, and which of them move, depends on his experience. */

interface SliderDescription {
  name: GainSlider
  label: TextKeyWith
  help: TextKeyWith
}

const basicSliders: SliderDescription[] = [
  { name: 'dGain', label: 'pidTuningDGainSlider', help: 'pidTuningDGainSliderHelp' },
  { name: 'piGain', label: 'pidTuningPIGainSlider', help: 'pidTuningPIGainSliderHelp' },
  {
    name: 'feedforwardGain',
    label: 'pidTuningResponseSlider',
    help: 'pidTuningResponseSliderHelp',
  },
]
const expertSliders: SliderDescription[] = [
  { name: 'dMaxGain', label: 'pidTuningDMaxGainSlider', help: 'pidTuningDMaxGainSliderHelp' },
  { name: 'iGain', label: 'pidTuningIGainSlider', help: 'pidTuningIGainSliderHelp' },
  {
    name: 'rollPitchRatio',
    label: 'pidTuningRollPitchRatioSlider',
    help: 'pidTuningRollPitchRatioSliderHelp',
  },
  {
    name: 'pitchPIGain',
    label: 'pidTuningPitchPIGainSlider',
    help: 'pidTuningPitchPIGainSliderHelp',
  },
  { name: 'masterMultiplier', label: 'pidTuningMasterSlider', help: 'pidTuningMasterSliderHelp' },
]

/** In percent: how far a pilot without experience may move the basic sliders. */
const safeRange = [70, 140] as const

const isBeyondSafeRange = (percent: number) => percent < safeRange[0] || percent > safeRange[1]

/** Where a slider ends up that is moved to a place, 1 for 100 percent. */
export function allowedPosition(name: GainSlider, position: number, expertMode: boolean): number {
  if (expertMode || !basicSliders.some((slider) => slider.name === name)) return position
  return Math.min(Math.max(position, safeRange[0] / 100), safeRange[1] / 100)
}

export function sliderStates(sliders: TuningSliders, defaults: TuningSliders, expertMode: boolean) {
  const isOff = sliders.slider_pids_mode === 0
  const state = (slider: SliderDescription, needsExpert: (percent: number) => boolean) => {
    const percent = sliders[gainSliders[slider.name]]
    const isExpertSetting = needsExpert(percent)
    const disabled = isOff || (isExpertSetting && !expertMode)
    return { ...slider, position: percent / 100, isExpertSetting, disabled }
  }
  const basic = basicSliders.map((slider) => state(slider, isBeyondSafeRange))
  const expert = expertSliders.map((slider) =>
    state(slider, (percent) => percent !== defaults[gainSliders[slider.name]]),
  )
  return {
    basic,
    expert: expert.filter(({ isExpertSetting }) => expertMode || isExpertSetting),
    /** Someone with more experience has been here. */
    hasExpertSettings: [...basic, ...expert].some(({ isExpertSetting }) => isExpertSetting),
  }
}

/** Gains at which motors may overheat, or the craft may shake. */
export function areGainsHigh(board: FlightController): boolean {
  const [P, I, D] = (board.pids[0] ?? []).map(Number)
  const { dMaxRoll } = board.advancedTuning
  // Older firmware has the two the other way round.
  const [lower, upper] = board.isApiVersionSupported(API_VERSION_1_47)
    ? [D ?? 0, dMaxRoll]
    : [dMaxRoll, D ?? 0]
  return (P ?? 0) > 70 || (I ?? 0) > 2.5 * (P ?? 0) || lower > 42 || upper > 60
}
