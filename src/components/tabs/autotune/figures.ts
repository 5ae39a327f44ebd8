/*
 * Turns the numbers computed for an axis into text and lists the sliders with their labels. A row
 * of the table carries the key, decimals and unit that showFigure needs to format the matching
 * number of an AxisGains. The slider list is built once from proposedSliders, and describeChange
 * gives the text and colour classes for the step from a current to a proposed value. Nothing here
 * keeps state.
 */
import { proposedSliders, type AxisGains } from '@/autotune/gainProposal'
import type { TextKeyWith } from '@/shell/i18n'

/**
 * Keeps the keys whose value is a number. A flag such as gainClamped maps to never and drops out
 * of the union, so toFixed needs no cast.
 */
type Figure = {
  [K in keyof AxisGains]: AxisGains[K] extends number ? K : never
}[keyof AxisGains]

/** What the log says of each axis, in the order of the table. */
export const figures: { key: Figure; label: TextKeyWith; decimals: number; unit: string }[] = [
  { key: 'bandwidth', label: 'autotuneBandwidth', decimals: 1, unit: ' Hz' },
  { key: 'crossover', label: 'autotuneCrossover', decimals: 1, unit: ' Hz' },
  { key: 'phaseMargin', label: 'autotunePhaseMargin', decimals: 1, unit: '°' },
  { key: 'targetCrossover', label: 'autotuneTargetCrossover', decimals: 1, unit: ' Hz' },
  { key: 'maxPhaseMargin', label: 'autotuneMaxPhaseMargin', decimals: 1, unit: '°' },
  { key: 'loopDelay', label: 'autotuneLoopDelay', decimals: 1, unit: ' ms' },
  { key: 'resonantPeak', label: 'autotuneResonantPeak', decimals: 1, unit: ' dB' },
  { key: 'sensitivityPeak', label: 'autotuneSensitivityPeak', decimals: 1, unit: ' dB' },
  {
    key: 'predictedSensitivityPeak',
    label: 'autotunePredictedSensitivity',
    decimals: 1,
    unit: ' dB',
  },
  { key: 'overshoot', label: 'autotuneOvershoot', decimals: 0, unit: '%' },
  { key: 'riseTime', label: 'autotuneRiseTime', decimals: 1, unit: ' ms' },
  { key: 'settlingTime', label: 'autotuneSettlingTime', decimals: 1, unit: ' ms' },
  { key: 'coherencePct', label: 'autotuneCoherence', decimals: 0, unit: '%' },
]

export function showFigure(gains: AxisGains, { key, decimals, unit }: (typeof figures)[number]) {
  // NaN and the infinities would otherwise come out as text such as "NaN Hz".
  if (!Number.isFinite(gains[key])) return '--'
  // Nobody needs to know that a zero was a little less.
  return `${gains[key].toFixed(decimals).replace(/^-(?=[0.]*$)/, '')}${unit}`
}

const sliderLabels: Record<(typeof proposedSliders)[number][0], TextKeyWith> = {
  slider_master_multiplier: 'autotuneSliderMasterMultiplier',
  slider_pi_gain: 'autotuneSliderPIGain',
  slider_i_gain: 'autotuneSliderIGain',
  slider_d_gain: 'autotuneSliderDGain',
  slider_feedforward_gain: 'autotuneSliderFeedforward',
  slider_dterm_filter_multiplier: 'autotuneSliderDTermFilter',
}

/**
 * Keeps the order of proposedSliders and skips the second element of each entry.
 */
export const sliders = proposedSliders.map(([key, , name]) => ({
  key,
  name,
  label: sliderLabels[key],
}))

/** By how much a proposal differs from what flew; `tone` marks what the pilot will feel. */
export function describeChange(current: number, proposed: number) {
  // From 40 to 50 gives 25, shown as +25%. A current value of 0 allows no division, so it counts
  // as no change and shows as --.
  const percent = current === 0 ? 0 : ((proposed - current) / current) * 100
  const tones = { up: 'text-success font-bold', down: 'text-error font-bold', none: 'text-dimmed' }
  // Both limits are exclusive: a change of exactly 5% stays dimmed.
  const tone = percent > 5 ? tones.up : percent < -5 ? tones.down : tones.none
  const text = percent === 0 ? '--' : `${percent > 0 ? '+' : ''}${percent.toFixed(0)}%`
  return { text, tone }
}
