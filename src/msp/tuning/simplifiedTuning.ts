import { useConnectionStore } from '@/shell/connection'
import { useFlightControllerStore } from '../board/flightController'
import { mspHelper } from '../messages/sharedMspHelper'
import { MspCode } from '../protocol/codes'
import { repeatIfDamaged } from '../protocol/errors'
import { MSP } from '../protocol/MSP'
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
type Filter = 'gyro' | 'dterm'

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

interface SliderGroup {
  /** What the sliders move, for the console. */
  moved: string
  calculate: number
  calculateLocally: () => void
  /** 0 while they are off. */
  mode: 'slider_pids_mode' | `slider_${Filter}_filter`
  /** Whether gains or cutoffs are those that the sliders give. */
  valid: `slider_${'pids' | Filter}_valid`
}
const groups = {
  pids: {
    moved: 'PIDs',
    calculate: MspCode.MSP_CALCULATE_SIMPLIFIED_PID,
    calculateLocally: () => applySimplifiedPidsLocally(),
    mode: 'slider_pids_mode',
    valid: 'slider_pids_valid',
  },
  gyro: {
    moved: 'gyro filters',
    calculate: MspCode.MSP_CALCULATE_SIMPLIFIED_GYRO,
    calculateLocally: () => applyFilterSliderLocally('gyro'),
    mode: 'slider_gyro_filter',
    valid: 'slider_gyro_valid',
  },
  dterm: {
    moved: 'D-term filters',
    calculate: MspCode.MSP_CALCULATE_SIMPLIFIED_DTERM,
    calculateLocally: () => applyFilterSliderLocally('dterm'),
    mode: 'slider_dterm_filter',
    valid: 'slider_dterm_valid',
  },
} satisfies Record<string, SliderGroup>
const allGroups: SliderGroup[] = Object.values(groups)

/** Has the board work out what follows from the sliders. */
async function calculate({ calculate: code, calculateLocally, valid }: SliderGroup) {
  const { tuningSliders } = useFlightControllerStore()
  try {
    if (useConnectionStore().virtualMode) calculateLocally()
    else await mspHelper.command(code)
    tuningSliders[valid] = 1
  } catch (error) {
    tuningSliders[valid] = 0
    throw error
  }
}

/** Slider requests that the board has not answered yet. */
const underWay = new Set<Promise<void>>()

/** On a slow link they queue up. Who reads before the last answer gets earlier gains. */
export async function slidersSettled(): Promise<void> {
  while (underWay.size > 0) await Promise.all(underWay)
}

/**
 * For who saves: the board makes its own gains of the sliders, and where an answer was lost, others would
 * be on the screen. Fails when they cannot be had.
 */
export async function settleSliders(): Promise<void> {
  // Who has waited for the same answer may have moved them again by now.
  do await slidersSettled()
  while (underWay.size > 0)
  const { tuningSliders } = useFlightControllerStore()
  for (const group of allGroups) {
    if (tuningSliders[group.mode] && !tuningSliders[group.valid]) await calculate(group)
  }
}

/** What failed is for the console: the sliders stay where they are. */
async function follow(group: SliderGroup): Promise<void> {
  const answer = calculate(group)
    .catch((error) => console.error(`Failed to calculate simplified ${group.moved}:`, error))
    .then(() => void underWay.delete(answer))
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
  return follow(groups.pids)
}

function writeFilterSlider(filter: Filter, multiplier: number): Promise<void> {
  const { tuningSliders } = useFlightControllerStore()
  tuningSliders[`slider_${filter}_filter`] = 1
  tuningSliders[`slider_${filter}_filter_multiplier`] = Math.round(multiplier * 100)
  return follow(groups[filter])
}

/** Moves a filter slider, 1 for 100 percent, and the cutoffs with it. Never fails. */
export const writeGyroFilterSlider = (multiplier: number) => writeFilterSlider('gyro', multiplier)
export const writeDtermFilterSlider = (multiplier: number) => writeFilterSlider('dterm', multiplier)

/**
 * Has the board say whether gains and filters are those of the sliders. Fails without an answer. When it
 * refuses to tell, they are not: then it has no sliders.
 */
export async function judgeSliders(): Promise<void> {
  const board = useFlightControllerStore()
  for (const { valid } of allGroups) board.tuningSliders[valid] = 0
  if (useConnectionStore().virtualMode) return checkSimplifiedTuningLocally()
  if (!board.tells(MspCode.MSP_SIMPLIFIED_TUNING)) return
  const code = MspCode.MSP_VALIDATE_SIMPLIFIED_TUNING
  const reply = await repeatIfDamaged(() => MSP.promise(code))
  board.noteTold(code, !reply?.unsupported)
}

/** Switches the sliders off whose gains or filters have been set by hand. Fails without an answer. */
export async function validateSimplifiedTuning(): Promise<void> {
  await judgeSliders()
  const { tuningSliders } = useFlightControllerStore()
  for (const { mode, valid } of allGroups) if (!tuningSliders[valid]) tuningSliders[mode] = 0
}
