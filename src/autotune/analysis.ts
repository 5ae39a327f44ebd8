import {
  bridgeGaps,
  readChirpLog,
  type ChirpData,
  type ChirpSegment,
  type ChirpSettings,
  type LogSegment,
} from './chirpLog'
import {
  proposeGains,
  slidersFromHeader,
  summarizeAxisGains,
  type AxisGains,
  type CurrentSliders,
} from './gainProposal'
import {
  computeSensitivity,
  computeSpectrogram,
  computeStepResponse,
  type Sensitivity,
  type Spectrogram,
  type StepResponse,
} from './responses'
import {
  chirpFftSize,
  estimateTransferFunction,
  samplesBeforeFolding,
  withinChirp,
  type TransferFunction,
} from './transferFunction'

/** In the order in which the views show them; the position is the log's number for the axis. */
export const axes = [
  { key: 'roll', label: 'autotuneAxisRoll', color: '--color-axis-roll', pid: 'rollPID' },
  { key: 'pitch', label: 'autotuneAxisPitch', color: '--color-axis-pitch', pid: 'pitchPID' },
  { key: 'yaw', label: 'autotuneAxisYaw', color: '--color-axis-yaw', pid: 'yawPID' },
] as const

export type AxisKey = (typeof axes)[number]['key']

export interface AxisResult {
  transferFunction: TransferFunction
  sensitivity: Sensitivity
  stepResponse: StepResponse
  spectrogram: Spectrogram
  gains: AxisGains
}

export interface AnalysisResult {
  filename: string
  /** Which of the file's flights it is, from 1. */
  flight: { number: number; count: number }
  /** Main frames per second. */
  sampleRate: number
  axes: Partial<Record<AxisKey, AxisResult>>
  sysConfig: ChirpSettings
  currentSliders: CurrentSliders
}

/** Nothing when the axis was shaken for too short a time. */
export function analyzeChirpAxis(
  { axis, startIdx, endIdx }: ChirpSegment,
  { setpoint, gyro }: ChirpData,
  sampleRate: number,
  n: number,
  currentSliders: CurrentSliders,
  targetPhaseMarginDeg: number,
): AxisResult | undefined {
  const wish = setpoint[axis]?.subarray(startIdx, endIdx + 1)
  const output = gyro[axis]?.subarray(startIdx, endIdx + 1)
  const input = wish?.subarray(0, samplesBeforeFolding(wish))
  if (!input || !output || input.length < n) return undefined
  const transferFunction = withinChirp(estimateTransferFunction(input, output, sampleRate, n, 0.5))
  if (!transferFunction) return undefined
  const sensitivity = computeSensitivity(transferFunction)
  const stepResponse = computeStepResponse(transferFunction, sampleRate, n)
  const proposal = proposeGains(transferFunction, currentSliders, targetPhaseMarginDeg)
  return {
    transferFunction,
    sensitivity,
    stepResponse,
    spectrogram: computeSpectrogram(output, sampleRate),
    gains: summarizeAxisGains(proposal, sensitivity, stepResponse),
  }
}

/** Nothing when the log holds no chirp; throws when it cannot hold any. */
export function analyzeChirpLog(
  bytes: Uint8Array,
  { start, end }: LogSegment,
  targetPhaseMarginDeg: number,
): Omit<AnalysisResult, 'filename' | 'flight'> | undefined {
  const { sysConfig, chirpData: recorded, times, sampleRate } = readChirpLog(bytes, start, end)
  const chirpData = bridgeGaps(recorded, times, sampleRate)
  const n = chirpFftSize(sampleRate)
  const currentSliders = slidersFromHeader(sysConfig)
  const results: AnalysisResult['axes'] = {}
  for (const segment of chirpData.segments) {
    const key = axes[segment.axis]?.key
    const result = analyzeChirpAxis(
      segment,
      chirpData,
      sampleRate,
      n,
      currentSliders,
      targetPhaseMarginDeg,
    )
    if (!key || !result) continue
    // One flick of the switch too many shakes the axis anew, for a moment. That is no better chirp.
    const isWorse = isNaN(result.gains.crossover) && !isNaN(results[key]?.gains.crossover ?? NaN)
    if (!isWorse) results[key] = result
  }
  if (Object.keys(results).length === 0) return undefined
  return { sampleRate: Math.round(sampleRate), axes: results, sysConfig, currentSliders }
}
