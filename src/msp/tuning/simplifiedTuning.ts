import { useConnectionStore } from '@/shell/connection'
import { useFlightControllerStore } from '../board/flightController'
import { mspHelper } from '../messages/sharedMspHelper'
import { MspCode } from '../protocol/codes'
import {
  gainSliderNames,
  gainSliders,
  lowpassFrequencies,
  simplifiedPidGains,
  slidersAsFactors,
  sliderSettingsToGains,
} from './sliderFormulas'
import type { AxisGains, FilterConfig, PidSliders } from './sliderFormulas'

/**
 * The tuning sliders: the board works out what follows from their positions, and says whether its
 * gains and filters still are what they give. The demo board has no firmware to do it, so it is done
 * here in its place.
 */

const axisNames = ['Roll', 'Pitch', 'Yaw'] as const
const filterNames = { gyro: 'gyro', dterm: 'D-term' } as const
type Filter = keyof typeof filterNames

export const gyroFilterFrequencies = (percent: number) =>
  lowpassFrequencies('gyro', percent, useFlightControllerStore().filterConfig)
export const dtermFilterFrequencies = (percent: number) =>
  lowpassFrequencies('dterm', percent, useFlightControllerStore().filterConfig)

export function applySimplifiedPidsLocally(
  sliders = useFlightControllerStore().tuningSliders,
): void {
  const { pids, advancedTuning } = useFlightControllerStore()
  simplifiedPidGains(slidersAsFactors(sliders)).forEach(({ P, I, D, F, dMax }, axis) => {
    pids[axis] = [P, I, D]
    const name = axisNames[axis] ?? 'Roll'
    advancedTuning[`feedforward${name}`] = F
    advancedTuning[`dMax${name}`] = dMax
  })
}

export function applyFilterSliderLocally(filter: Filter): void {
  const { filterConfig, tuningSliders } = useFlightControllerStore()
  if (tuningSliders[`slider_${filter}_filter`] === 0) return
  const percent = tuningSliders[`slider_${filter}_filter_multiplier`]
  Object.assign(filterConfig, lowpassFrequencies(filter, percent, filterConfig))
}

/** Finds out whether gains and filters are those that the sliders give. */
export function checkSimplifiedTuningLocally(): void {
  const { pids, advancedTuning, filterConfig, tuningSliders } = useFlightControllerStore()
  const gains = sliderSettingsToGains(tuningSliders)

  const isAsGiven = ({ P, I, D, F, dMax }: AxisGains, axis: number) => {
    const name = axisNames[axis] ?? 'Roll'
    const held = [
      ...(pids[axis] ?? []),
      advancedTuning[`feedforward${name}`],
      advancedTuning[`dMax${name}`],
    ]
    return [P, I, D, F, dMax].every((value, i) => value === held[i])
  }
  const areCutoffsAsGiven = (given: Partial<FilterConfig>) =>
    Object.entries(given).every(
      ([field, hz]) => hz === 0 || hz === filterConfig[field as keyof FilterConfig],
    )

  const { gyroFilterEnabled, dtermFilterEnabled } = gains
  const pidsValid = simplifiedPidGains(gains).every(isAsGiven)
  const gyroValid =
    !gyroFilterEnabled || areCutoffsAsGiven(gyroFilterFrequencies(gains.gyroFilterMultiplier))
  const dtermValid =
    !dtermFilterEnabled || areCutoffsAsGiven(dtermFilterFrequencies(gains.dtermFilterMultiplier))
  Object.assign(tuningSliders, {
    slider_pids_valid: Number(pidsValid),
    slider_gyro_valid: Number(gyroValid),
    slider_dterm_valid: Number(dtermValid),
  })
}

/** Slider requests that the board has not answered yet. */
const underWay = new Set<Promise<void>>()

/** On a slow link they queue up. Who saves or reads before the last answer gets earlier gains. */
export async function slidersSettled(): Promise<void> {
  while (underWay.size > 0) await Promise.all(underWay)
}

/** Gives whether it went well. What failed is for the console: the sliders stay where they are. */
async function ask(code: number, purpose: string, locally: () => void): Promise<boolean> {
  try {
    if (useConnectionStore().virtualMode) locally()
    else await mspHelper.command(code)
    return true
  } catch (error) {
    console.error(`Failed to ${purpose}:`, error)
    return false
  }
}

async function calculate(code: number, what: string, locally: () => void): Promise<void> {
  const answer = ask(code, `calculate simplified ${what}`, locally).then(() => {
    underWay.delete(answer)
  })
  underWay.add(answer)
  await answer
}

export const readPidSliders = (): PidSliders =>
  slidersAsFactors(useFlightControllerStore().tuningSliders)

/** Moves the PID sliders, and the gains with them. Never fails. */
export function writePidSliders(positions: PidSliders): Promise<void> {
  const { tuningSliders } = useFlightControllerStore()
  tuningSliders.slider_pids_mode = positions.pidsMode
  for (const name of gainSliderNames) {
    tuningSliders[gainSliders[name]] = Math.round(positions[name] * 100)
  }
  return calculate(MspCode.MSP_CALCULATE_SIMPLIFIED_PID, 'PIDs', applySimplifiedPidsLocally)
}

function writeFilterSlider(filter: Filter, code: number, multiplier: number): Promise<void> {
  const { tuningSliders } = useFlightControllerStore()
  tuningSliders[`slider_${filter}_filter`] = 1
  tuningSliders[`slider_${filter}_filter_multiplier`] = Math.round(multiplier * 100)
  return calculate(code, `${filterNames[filter]} filters`, () => applyFilterSliderLocally(filter))
}

/** Moves a filter slider, 1 for 100 percent, and the cutoffs with it. Never fails. */
export const writeGyroFilterSlider = (multiplier: number) =>
  writeFilterSlider('gyro', MspCode.MSP_CALCULATE_SIMPLIFIED_GYRO, multiplier)
export const writeDtermFilterSlider = (multiplier: number) =>
  writeFilterSlider('dterm', MspCode.MSP_CALCULATE_SIMPLIFIED_DTERM, multiplier)

/** Has the board say whether gains and filters are those of the sliders. Gives whether it answered. */
export async function judgeSliders(): Promise<boolean> {
  // Without an answer, nothing counts as valid from before.
  Object.assign(useFlightControllerStore().tuningSliders, {
    slider_pids_valid: 0,
    slider_gyro_valid: 0,
    slider_dterm_valid: 0,
  })
  const code = MspCode.MSP_VALIDATE_SIMPLIFIED_TUNING
  return ask(code, 'validate tuning sliders', checkSimplifiedTuningLocally)
}

/** Switches the sliders off whose gains or filters have been set by hand. Never fails. */
export async function validateSimplifiedTuning(): Promise<void> {
  if (!(await judgeSliders())) return
  const { tuningSliders } = useFlightControllerStore()
  const { slider_pids_valid, slider_gyro_valid, slider_dterm_valid } = tuningSliders
  if (!slider_pids_valid) tuningSliders.slider_pids_mode = 0
  if (!slider_gyro_valid) tuningSliders.slider_gyro_filter = 0
  if (!slider_dterm_valid) tuningSliders.slider_dterm_filter = 0
}
