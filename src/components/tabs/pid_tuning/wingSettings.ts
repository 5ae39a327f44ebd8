/*
 * Describes, as data, which wing settings can be edited and within what range, chosen by the type
 * numbers the board reports. The speed type is used as an index into the list of speed models, so
 * the order of that list must match the board's numbers, and an unlisted type gets an empty set.
 * The curve type picks between two lists in the same way, with the throttle list for everything
 * but type 2. Values stay in the board's own whole units; the curve calculations do the scaling.
 */
import type { FlightController } from '@/msp/board/flightController'
import type { NumberSetting, Range } from '../shared/numberSetting'

/** The numbers by which a wing's gains follow its speed. */

type WingConfig = FlightController['wingConfig']
/**
 * Ties each entry to a numeric field of the wing configuration, so a misspelt field or one that
 * isn't a number fails to compile.
 */
type Settings = NumberSetting<NumbersOf<WingConfig>>[]
/**
 * Maps each field to its own name if it holds a number and to never otherwise; the lookup at the
 * end then gathers the names that are left into a union.
 */
type NumbersOf<Group> = {
  [Field in keyof Group]: Group[Field] extends number ? Field : never
}[keyof Group]

/** Without a limit of their own, they take what two bytes hold. */
const from = (min: number): Range => [min, 65535]
/**
 * Two bytes again, but with a sign, for values that may go below zero.
 */
const signed: Range = [-32768, 32767]

/**
 * Shared by the basic and the advanced model, so a change here shows in both. The unit is a
 * hundredth of a volt: 2520 means 25.2 V.
 */
const maxVoltage: Settings[number] = {
  field: 'tpa_speed_max_voltage',
  label: 'pidTuningWingTpaAdvSpeedMaxVoltage',
  help: 'pidTuningWingTpaAdvSpeedMaxVoltageHelp',
  unit: 'cV',
  range: from(0),
}
/**
 * Shared by the same two models. It takes the signed range because an offset may point either way.
 */
const pitchOffset: Settings[number] = {
  field: 'tpa_speed_pitch_offset',
  label: 'pidTuningWingTpaAdvSpeedPitchOffset',
  help: 'pidTuningWingTpaAdvSpeedPitchOffsetHelp',
  range: signed,
}

export interface SpeedModel {
  /**
   * Spelt out as literals, so a new model also needs its title added here.
   */
  title:
    | 'pidTuningWingTpaBasicSpeedSettings'
    | 'pidTuningWingTpaAdvancedSpeedSettings'
    | 'pidTuningWingTpaPitotSpeedSettings'
  /**
   * The order in the list is the order of the entries handed on.
   */
  settings: Settings
  /** The speed constant of the motor plays a part. It is set with the motors. */
  usesMotorKv?: boolean
  /**
   * Only the advanced model fills this, with the two shared settings that the basic model keeps in
   * its main list. Whoever needs all settings of a model must read both lists.
   */
  settingsBelow?: Settings
}

/** How the board knows its airspeed: from throttle and pitch, from the drive's data, or from a pitot tube. */
const speedModels: SpeedModel[] = [
  {
    title: 'pidTuningWingTpaBasicSpeedSettings',
    settings: [
      {
        field: 'tpa_speed_basic_delay',
        label: 'pidTuningWingTpaBasicSpeedDelay',
        help: 'pidTuningWingTpaBasicSpeedDelayHelp',
        unit: 'ms',
        range: from(1),
      },
      {
        field: 'tpa_speed_basic_gravity',
        label: 'pidTuningWingTpaBasicSpeedGravity',
        help: 'pidTuningWingTpaBasicSpeedGravityHelp',
        unit: '%',
        range: from(1),
      },
      maxVoltage,
      pitchOffset,
    ],
  },
  {
    title: 'pidTuningWingTpaAdvancedSpeedSettings',
    settings: [
      {
        field: 'tpa_speed_adv_prop_pitch',
        label: 'pidTuningWingTpaAdvSpeedPropPitch',
        help: 'pidTuningWingTpaAdvSpeedPropPitchHelp',
        range: from(0),
      },
      {
        field: 'tpa_speed_adv_mass',
        label: 'pidTuningWingTpaAdvSpeedMass',
        help: 'pidTuningWingTpaAdvSpeedMassHelp',
        unit: 'g',
        range: from(1),
      },
      {
        field: 'tpa_speed_adv_drag_k',
        label: 'pidTuningWingTpaAdvSpeedDragK',
        help: 'pidTuningWingTpaAdvSpeedDragKHelp',
        range: from(1),
      },
      {
        field: 'tpa_speed_adv_thrust',
        label: 'pidTuningWingTpaAdvSpeedThrust',
        help: 'pidTuningWingTpaAdvSpeedThrustHelp',
        unit: 'g',
        range: from(1),
      },
    ],
    usesMotorKv: true,
    settingsBelow: [maxVoltage, pitchOffset],
  },
  {
    title: 'pidTuningWingTpaPitotSpeedSettings',
    settings: [
      {
        field: 'tpa_max_pitot_speed',
        label: 'pidTuningWingTpaMaxPitotSpeed',
        help: 'pidTuningWingTpaMaxPitotSpeedHelp',
        unit: 'm/s',
        range: [1, 85],
      },
    ],
  },
]
/** A newer board may know further ones. */
export const speedModel = (type: number): SpeedModel =>
  speedModels[type] ?? { title: 'pidTuningWingTpaBasicSpeedSettings', settings: [] }

/**
 * The ranges keep the curve well formed. No value can be 0, for which referenceSpeedCurve would
 * return nothing, and the lowest gain ends at 99 percent where the highest begins at 100, so the
 * curve never starts beyond its end. The power is in tenths: 5 to 30 stands for 0.5 to 3.
 */
const curveOverSpeed: Settings = [
  {
    field: 'speed_curve_vref',
    label: 'speedCurvesReferenceSpeed',
    help: 'speedCurvesReferenceSpeedHelp',
    unit: 'm/s',
    range: [1, 85],
  },
  {
    field: 'speed_curve_power',
    label: 'speedCurvesPower',
    help: 'speedCurvesPowerHelp',
    range: [5, 30],
  },
  {
    field: 'speed_curve_min',
    label: 'speedCurvesCurveMin',
    help: 'speedCurvesCurveMinHelp',
    unit: '%',
    range: [5, 99],
  },
  {
    field: 'speed_curve_max',
    label: 'speedCurvesCurveMax',
    help: 'speedCurvesCurveMaxHelp',
    unit: '%',
    range: [100, 1000],
  },
]
/**
 * Some values in range are special to hyperbolicThrottleCurve: a stall throttle of 100 makes the
 * curve level, a full-throttle gain of 0 counts as 1 percent, and an expo of 10 takes a fixed
 * power of 1000 because its bend is 0.
 */
const curveOverThrottle: Settings = [
  {
    field: 'tpa_curve_stall_throttle',
    label: 'pidTuningWingTpaAdvSpeedCurveStallSpeed',
    help: 'pidTuningWingTpaAdvSpeedCurveStallSpeedHelp',
    unit: '%',
    range: [0, 100],
  },
  {
    field: 'tpa_curve_pid_thr0',
    label: 'pidTuningWingTpaAdvSpeedCurvePidThr0',
    help: 'pidTuningWingTpaAdvSpeedCurvePidThr0Help',
    unit: '%',
    range: [0, 1000],
  },
  {
    field: 'tpa_curve_pid_thr100',
    label: 'pidTuningWingTpaAdvSpeedCurvePidThr100',
    help: 'pidTuningWingTpaAdvSpeedCurvePidThr100Help',
    unit: '%',
    range: [0, 1000],
  },
  {
    field: 'tpa_curve_expo',
    label: 'pidTuningWingTpaAdvSpeedCurveExpo',
    help: 'pidTuningWingTpaAdvSpeedCurveExpoHelp',
    range: [-100, 100],
  },
]
/**
 * Types other than 2 get the throttle settings too, even those for which wingTpaCurve gives no
 * points.
 */
export const curveSettings = (type: number) => (type === 2 ? curveOverSpeed : curveOverThrottle)
