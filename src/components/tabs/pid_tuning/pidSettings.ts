/*
 * Describes the number entries as data: each names a field of `advancedTuning`, its texts and the
 * range it accepts, counted in shown units. Boxes that are the same for every board are constant
 * lists. Anti-gravity and throttle attenuation depend on the API version, so they are functions of
 * the board and need its version to be known when they are called. Throttle attenuation is no
 * list: it reads its two values itself and hands out setters that write to the same place.
 */
import type { FlightController } from '@/msp/board/flightController'
import { API_VERSION_1_45 } from '@/msp/board/versions'
import type { NumberSetting } from '../shared/numberSetting'

/** The numbers of the PID sub-tab beside the gains, box by box. */

type AdvancedTuning = FlightController['advancedTuning']
type Settings = NumberSetting<keyof AdvancedTuning>[]

/**
 * Where an entry has a `scale`, its range, step and decimals still count in shown units: a
 * transition of 0.25 at scale 100 is a stored 25.
 */
export const feedforward: Settings = [
  {
    field: 'feedforward_jitter_factor',
    label: 'pidTuningFeedforwardJitter',
    help: 'pidTuningFeedforwardJitterHelp',
    range: [0, 20],
  },
  {
    field: 'feedforward_smooth_factor',
    label: 'pidTuningFeedforwardSmoothFactor',
    help: 'pidTuningFeedforwardSmoothnessHelp',
    unit: '%',
    range: [0, 95],
  },
  {
    field: 'feedforward_boost',
    label: 'pidTuningFeedforwardBoost',
    help: 'pidTuningFeedforwardBoostHelp',
    range: [0, 50],
  },
  {
    field: 'feedforward_max_rate_limit',
    label: 'pidTuningFeedforwardMaxRateLimit',
    help: 'pidTuningFeedforwardMaxRateLimitHelp',
    unit: '%',
    range: [0, 150],
  },
  {
    field: 'feedforwardTransition',
    label: 'pidTuningFeedforwardTransition',
    help: 'pidTuningFeedforwardTransitionHelp',
    scale: 100,
    step: 0.01,
    decimals: 2,
    range: [0, 1],
  },
]

export const itermRelaxCutoff: Settings = [
  {
    field: 'itermRelaxCutoff',
    label: 'pidTuningItermRelaxCutoff',
    help: 'pidTuningItermRelaxCutoffHelp',
    unit: 'Hz',
    range: [1, 50],
  },
]

/** Until API 1.45 the gain was kept in thousandths, and came with a threshold. */
export const antiGravity = (board: FlightController) => {
  const isNew = board.isApiVersionSupported(API_VERSION_1_45)
  // The range holds for old and new boards, as only the stored form differs: a gain of 3.5 is 35
  // at scale 10, and 3500 at scale 1000.
  const gain: Settings[number] = {
    field: 'antiGravityGain',
    label: 'pidTuningAntiGravityGain',
    help: 'pidTuningAntiGravityGainHelp',
    scale: isNew ? 10 : 1000,
    step: 0.1,
    decimals: 1,
    range: [0.1, 30],
  }
  const threshold: Settings[number] = {
    field: 'itermThrottleThreshold',
    label: 'pidTuningAntiGravityThres',
    step: 10,
    range: [20, 1000],
  }
  // `defaultGain` is in stored units, unlike the range above: 80 at scale 10 is a gain of 8.0, and
  // 1000 at scale 1000 is 1.0.
  return {
    defaultGain: isNew ? 80 : 1000,
    hasMode: !isNew,
    numbers: isNew ? [gain] : [gain, threshold],
  }
}

export const dMax: Settings = [
  {
    field: 'dMaxGain',
    label: 'pidTuningDMaxGain',
    help: 'pidTuningDMaxGainHelp',
    range: [0, 100],
  },
  {
    field: 'dMaxAdvance',
    label: 'pidTuningDMaxAdvance',
    help: 'pidTuningDMaxAdvanceHelp',
    range: [0, 200],
  },
]

export const throttle: Settings = [
  {
    field: 'throttleBoost',
    label: 'pidTuningThrottleBoost',
    help: 'pidTuningThrottleBoostHelp',
    range: [0, 100],
  },
  {
    field: 'motorOutputLimit',
    label: 'pidTuningMotorOutputLimit',
    help: 'pidTuningMotorLimitHelp',
    unit: '%',
    range: [1, 100],
  },
]

export const acroTrainer: Settings = [
  {
    field: 'acroTrainerAngleLimit',
    label: 'pidTuningAcroTrainerAngleLimit',
    help: 'pidTuningAcroTrainerAngleLimitHelp',
    unit: '°',
    range: [10, 80],
  },
]

export const absoluteControl: Settings = [
  {
    field: 'absoluteControlGain',
    label: 'pidTuningAbsoluteControlGain',
    help: 'pidTuningAbsoluteControlGainHelp',
    range: [0, 20],
  },
]

/**
 * Throttle PID attenuation: above the breakpoint, gains fall with the throttle. Until API 1.45 it
 * belonged to the rate profile. The store keeps the percentage as a fraction.
 */
export const throttleAttenuation = (board: FlightController) => {
  const { advancedTuning, rcTuning } = board
  // Decided once for reading and writing, so that the setters change the very fields that the
  // values came from.
  const isOfPidProfile = board.isApiVersionSupported(API_VERSION_1_45)
  // Both values are read at the call and do not follow the setters; call again to see a change.
  // Rounding hides what fractions cannot hold: 0.29 * 100 is 28.999999999999996, but gives 29. The
  // 1500 replaces only a missing breakpoint, not a 0.
  return {
    hasMode: isOfPidProfile,
    percent: Math.round((isOfPidProfile ? advancedTuning.tpaRate : rcTuning.dynamic_THR_PID) * 100),
    breakpoint:
      (isOfPidProfile ? advancedTuning.tpaBreakpoint : rcTuning.dynamic_THR_breakpoint) ?? 1500,
    setPercent(percent: number) {
      if (isOfPidProfile) advancedTuning.tpaRate = percent / 100
      else rcTuning.dynamic_THR_PID = percent / 100
    },
    setBreakpoint(microseconds: number) {
      if (isOfPidProfile) advancedTuning.tpaBreakpoint = microseconds
      else rcTuning.dynamic_THR_breakpoint = microseconds
    },
  }
}
