import type { ChirpSettings } from './chirpLog'
import {
  closedToOpenLoop,
  openLoopCoherence,
  summarizeLoop,
  type LoopSummary,
  type OpenLoop,
} from './openLoop'
import type { Sensitivity, StepResponse } from './responses'
import { decibels, type TransferFunction } from './transferFunction'

/** Degrees of phase that the loop keeps in hand: less flies sharper and forgives less. */
export const PHASE_MARGIN_PRESETS = { AGGRESSIVE: 50, NORMAL: 60, CONSERVATIVE: 72.5 }

/** As factors: 1 is a slider in its middle. */
export interface CurrentSliders {
  masterMultiplier: number
  piGain: number
  iGain: number
  dGain: number
  feedforwardGain: number
  dtermFilterMultiplier: number
}

export interface GainScales {
  piScale: number
  /** What the measurement asks for, before any limit. */
  requestedGain: number
  iScale: number
  dScale: number
  ffScale: number
  filterScale: number
  /** The peak sensitivity, not the margin, set the gain. */
  sensitivityBinds: boolean
  gainClamped: boolean
  gainClampLimit: number
  /** No gain keeps the peak sensitivity within its bound. */
  sensitivityUnreachable: boolean
  predictedSensitivityPeakDb: number
}

/** The most that one flight may change the loop's gain. */
const smallestScale = 0.5
const largestScale = 2
/** A loop that amplifies some disturbance more than this is close to shaking by itself. */
const sensitivityBound = 2
const sweepStep = 0.01
const quietNoiseFloorHz = 150

const limit = (value: number, lowest = smallestScale, highest = largestScale) =>
  Math.min(highest, Math.max(lowest, value))

/** The peak of |S| if the open loop's gain were `scale` times as high; NaN without data. */
export function sensitivityPeakAtGain(
  { coherence }: TransferFunction,
  { magnitude, phase, startIndex }: OpenLoop,
  scale: number,
): number {
  let peak = NaN
  for (let b = startIndex; b < magnitude.length; b++) {
    const gain = scale * (magnitude[b] ?? NaN)
    if (isNaN(gain) || !((coherence[b] ?? 0) >= openLoopCoherence)) continue
    const angle = ((phase[b] ?? 0) * Math.PI) / 180
    const distance = Math.hypot(1 + gain * Math.cos(angle), gain * Math.sin(angle))
    if (distance > 1e-9 && !(1 / distance <= peak)) peak = 1 / distance
  }
  return peak
}

/** The largest gain that keeps the peak within a bound, and the one with the lowest peak. */
export function sweepGainForSensitivity(
  transfer: TransferFunction,
  open: OpenLoop,
  bound: number,
  largest: number,
): { withinBound: number; leastBad: number } {
  let withinBound = NaN
  let leastBad = NaN
  let lowest = Infinity
  for (let scale = smallestScale; scale <= largest + 1e-9; scale += sweepStep) {
    const peak = sensitivityPeakAtGain(transfer, open, scale)
    if (!Number.isFinite(peak)) {
      const held = Math.min(1, largest)
      return { withinBound: held, leastBad: held }
    }
    if (peak <= bound) withinBound = scale
    if (peak < lowest) {
      lowest = peak
      leastBad = scale
    }
  }
  return { withinBound, leastBad }
}

/** What a resonance takes from the gains, the strongest first. */
const backOffs = [
  { aboveDb: 6, loop: 0.75, feedforward: 0.8 },
  { aboveDb: 3, loop: 0.9, feedforward: 1 },
]
const noBackOff = { loop: 1, feedforward: 1 }

function scaleForError(errorDb: number): number {
  if (errorDb < -1) return limit(1 + 0.1 * Math.abs(errorDb))
  if (errorDb > 2) return limit(1 - 0.05 * errorDb)
  return 1
}

export function computeGainScales(
  { gainToTarget, resonantPeakDb, lowFreqErrorDb, noiseFloorHz, openLoopCrossoverHz }: LoopSummary,
  transfer: TransferFunction,
  open: OpenLoop,
): GainScales {
  const reachable = Number.isFinite(gainToTarget)
  const baseGain = reachable ? gainToTarget : 1
  const backOff = backOffs.find(({ aboveDb }) => resonantPeakDb > aboveDb) ?? noBackOff
  const requestedGain = baseGain * backOff.loop
  const clamped = limit(requestedGain)
  const gainClamped = reachable && requestedGain !== clamped

  let loopGain = clamped
  let sensitivityUnreachable = false
  if (sensitivityPeakAtGain(transfer, open, clamped) > sensitivityBound) {
    const sweep = sweepGainForSensitivity(transfer, open, sensitivityBound, clamped)
    sensitivityUnreachable = isNaN(sweep.withinBound)
    loopGain = sensitivityUnreachable ? sweep.leastBad || clamped : sweep.withinBound
  }
  const piScale = limit(loopGain)
  // A chirp too weak to show the crossover says nothing of how loud the noise is, either.
  const knowsNoise = Number.isFinite(noiseFloorHz) && !Number.isNaN(openLoopCrossoverHz)
  return {
    piScale,
    requestedGain,
    iScale: scaleForError(lowFreqErrorDb),
    dScale: 1,
    ffScale: limit(baseGain * backOff.feedforward * (loopGain / clamped)),
    filterScale: limit(knowsNoise ? noiseFloorHz / quietNoiseFloorHz : 1, smallestScale, 1),
    sensitivityBinds: loopGain < 0.98 * clamped,
    gainClamped,
    gainClampLimit: gainClamped ? clamped : NaN,
    sensitivityUnreachable,
    predictedSensitivityPeakDb: decibels(sensitivityPeakAtGain(transfer, open, piScale)),
  }
}

/** One row a slider: its name on the board, in the log's header, and what changes it. */
export const proposedSliders = [
  ['slider_master_multiplier', 'simplified_master_multiplier', 'masterMultiplier', undefined],
  ['slider_pi_gain', 'simplified_pi_gain', 'piGain', 'piScale'],
  ['slider_i_gain', 'simplified_i_gain', 'iGain', 'iScale'],
  ['slider_d_gain', 'simplified_d_gain', 'dGain', 'dScale'],
  ['slider_feedforward_gain', 'simplified_feedforward_gain', 'feedforwardGain', 'ffScale'],
  [
    'slider_dterm_filter_multiplier',
    'simplified_dterm_filter_multiplier',
    'dtermFilterMultiplier',
    'filterScale',
  ],
] as const

export type ProposedSliders = Record<(typeof proposedSliders)[number][0], number>

const table = <K extends string>(entries: (readonly [K, number])[]) =>
  Object.fromEntries(entries) as Record<K, number>

/** Some fly without feedforward: zero is a choice for a gain, but says nothing for a multiplier. */
const isChosen = (value: number, name: keyof CurrentSliders) =>
  value > 0 || (value === 0 && name.endsWith('Gain'))

export const slidersFromHeader = (settings: ChirpSettings): CurrentSliders =>
  table(
    proposedSliders.map(([, header, name]) => {
      const value = settings[header]
      return [name, isChosen(value, name) ? value / 100 : 1]
    }),
  )

export const slidersFromScales = (current: CurrentSliders, scales: GainScales): ProposedSliders =>
  table(
    proposedSliders.map(([slider, , name, scale]) => {
      const value = current[name] * (scale ? scales[scale] : 1) * 100
      return [slider, value === 0 ? 0 : Math.round(limit(value, 25, 250))]
    }),
  )

export interface Proposal {
  proposed: ProposedSliders
  analysis: LoopSummary & GainScales
}

export function proposeGains(
  transfer: TransferFunction,
  current: CurrentSliders,
  targetPhaseMarginDeg: number,
): Proposal {
  const open = closedToOpenLoop(transfer)
  const summary = summarizeLoop(transfer, open, targetPhaseMarginDeg)
  const scales = computeGainScales(summary, transfer, open)
  return { proposed: slidersFromScales(current, scales), analysis: { ...summary, ...scales } }
}

/** What the views show of one axis. */
export type AxisGains = ReturnType<typeof summarizeAxisGains>

export const summarizeAxisGains = (
  { proposed, analysis }: Proposal,
  sensitivity: Sensitivity,
  step: StepResponse,
) => ({
  proposed,
  bandwidth: analysis.bandwidthHz,
  crossover: analysis.openLoopCrossoverHz,
  phaseMargin: analysis.phaseMarginDeg,
  targetCrossover: analysis.targetCrossoverHz,
  maxPhaseMargin: analysis.maxAchievablePhaseMarginDeg,
  loopDelay: analysis.loopDelayMs,
  resonantPeak: analysis.resonantPeakDb,
  coherencePct: analysis.meanCoherence * 100,
  sensitivityPeak: sensitivity.peakDb,
  predictedSensitivityPeak: analysis.predictedSensitivityPeakDb,
  sensitivityBinds: analysis.sensitivityBinds,
  sensitivityUnreachable: analysis.sensitivityUnreachable,
  gainClamped: analysis.gainClamped,
  gainClampLimit: analysis.gainClampLimit,
  requestedGain: analysis.requestedGain,
  overshoot: step.overshootPct,
  riseTime: step.riseTimeMs,
  settlingTime: step.settlingTimeMs,
})
