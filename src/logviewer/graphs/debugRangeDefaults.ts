/** A range in display units, the name of a computed one, or what some debug fields cover together. */
export type DebugRangeRule =
  | readonly [min: number, max: number]
  | 'gyro'
  | 'gyroHighResolution'
  | 'zeroCentred'
  | 'ownRange'
  | { combined: readonly number[] }

/** By debug field number; `default` for those that are not named. */
export type DebugRanges = Partial<Record<number | 'default', DebugRangeRule>>

/**
 * For modes whose ranges depend on the API version of the firmware. Field 0 of ALTITUDE goes from
 * -10 to 10 with 1.49.0 but from -200 to 200 with 1.48.0. Without `beforeApi149` an older log has
 * no rule for the mode, and its fields fall back to their own range, as AUTOPILOT_PID does with
 * 1.48.0. The two sets are not merged: a field that is the same in both must be written in both,
 * like fields 1 to 4 of GPS_RESCUE_HEADING.
 */
interface VersionedRanges {
  fromApi149: DebugRanges
  beforeApi149?: DebugRanges
}

/** The same rule for several fields. */
const each = (fields: readonly number[], rule: DebugRangeRule): DebugRanges =>
  Object.fromEntries(fields.map((field) => [field, rule]))

/** Fields that share the range which they cover together. */
const together = (...fields: number[]) => each(fields, { combined: fields })

/**
 * One object that many modes of the table refer to, so a change here reaches all of them. It names
 * no field, which makes `default` apply to each. A mode in which a single field differs needs an
 * object of its own: GYRO_SAMPLE gives field 4 a range of 0 to 100 and leaves the others to
 * 'gyro'. The rule is only a name; the limits come from the log at hand, such as its rates.
 */
const rotation: DebugRanges = { default: 'gyro' }
/**
 * Two pairs with a scale each: fields 0 and 1 both get `{ combined: [0, 1] }`, fields 2 and 3 both
 * get `{ combined: [2, 3] }`. If field 2 runs from -20 to 40 and field 3 from -30 to 60, both are
 * shown from -30 to 60 and their curves can be compared. The pairs have no number in common, so
 * the order of the spreads does not matter; where numbers overlap, the later one wins. Fields from
 * 4 on have no rule here.
 */
const dTerms: DebugRanges = { ...together(0, 1), ...together(2, 3) }
/**
 * Shared by the two names of the table that end in LIMIT, FF_LIMIT and FEEDFORWARD_LIMIT, so that
 * they cannot drift apart. The pair is a fixed minimum and maximum in display units, whatever
 * values the log holds. FEEDFORWARD and FF_INTERPOLATED write the same -200 to 200 out for some of
 * their fields, so a change here does not reach those.
 */
const feedforwardLimit: DebugRanges = { default: [-200, 200] }

/**
 * What the debug fields of a mode usually show, by mode name, for firmware that does not describe them
 * in its logs.
 */
export const debugRangeDefaults: ReadonlyMap<string, DebugRanges | VersionedRanges> = new Map(
  Object.entries<DebugRanges | VersionedRanges>({
    GYRO: rotation,
    GYRO_FILTERED: rotation,
    GYRO_SCALED: rotation,
    GYRO_RAW: rotation,
    DUAL_GYRO: rotation,
    DUAL_GYRO_COMBINED: rotation,
    DUAL_GYRO_DIFF: rotation,
    DUAL_GYRO_RAW: rotation,
    DUAL_GYRO_SCALED: rotation,
    MULTI_GYRO_DIFF: rotation,
    MULTI_GYRO_RAW: rotation,
    MULTI_GYRO_SCALED: rotation,
    NOTCH: rotation,
    AC_CORRECTION: rotation,
    AC_ERROR: rotation,
    ANGLERATE: rotation,
    GYRO_SAMPLE: { 4: [0, 100], default: 'gyro' },
    FFT: rotation,
    FFT_FREQ: { ...together(0, 1, 2), 3: 'gyro' },
    FFT_TIME: { 0: [0, 6], 1: 'ownRange' },
    DYN_LPF: { ...each([0, 3], 'gyro'), ...together(1, 2) },
    ACCELEROMETER: { ...each([0, 1], [-16, 16]), 2: [0, 16], ...each([3, 4], 'zeroCentred') },

    CYCLETIME: { 1: [0, 100], default: [0, 2000] },
    PIDLOOP: { default: [0, 500] },
    SCHEDULER_DETERMINISM: { 3: 'zeroCentred', default: 'ownRange' },
    TIMING_ACCURACY: { ...each([0, 4], [0, 100]), default: 'ownRange' },

    MIXER: { default: [0, 100] },
    ESC_SENSOR_RPM: together(0, 1, 2, 3),
    DSHOT_RPM_TELEMETRY: together(0, 1, 2, 3, 4, 5, 6, 7),
    DSHOT_TELEMETRY_COUNTS: together(0, 1, 2, 3),
    RPM_FILTER: together(0, 1, 2, 3),
    DYN_IDLE: { ...together(0, 1, 2), 3: 'ownRange' },
    BATTERY: { 0: [0, 4096], default: [0, 26] },

    RC_INTERPOLATION: { 0: [-500, 500], 1: [0, 30_000], 2: [0, 20], 3: 'gyroHighResolution' },
    // These two changed their meaning with the firmware.
    RC_SMOOTHING: { ...together(1, 2), default: 'ownRange' },
    RC_SMOOTHING_RATE: together(0, 2),
    RX_TIMING: { 3: [0, 1], default: [0, 50] },
    GHST: { ...each([0, 1], 'zeroCentred'), 2: [-256, 0], 3: [0, 100] },
    RX_EXPRESSLRS_SPI: { 0: 'ownRange', 1: [-130, 0], 2: [-30, 30], 3: [0, 100] },
    RX_EXPRESSLRS_PHASELOCK: { default: 'zeroCentred' },
    MAVLINK_TELEMETRY: { ...each([0, 1], [0, 1]), default: 'ownRange' },

    D_MIN: dTerms,
    D_MAX: dTerms,
    ITERM_RELAX: { 1: [0, 100], default: 'zeroCentred' },
    FF_INTERPOLATED: { 0: 'gyro', ...each([1, 2], [-200, 200]), 3: [-100, 100] },
    FEEDFORWARD: {
      0: 'gyro',
      ...each([1, 2, 6, 7], [-200, 200]),
      3: [0, 100],
      4: [-100, 100],
      5: [0, 10],
    },
    FF_LIMIT: feedforwardLimit,
    FEEDFORWARD_LIMIT: feedforwardLimit,
    ANGLE_MODE: { ...each([0, 1, 3], [-90, 90]), 2: 'zeroCentred' },
    ATTITUDE: { default: 'zeroCentred' },
    // Hundredths of a percent.
    EZLANDING: { default: [0, 10_000] },

    BARO: { 0: [0, 6], default: 'ownRange' },
    ALTITUDE: {
      fromApi149: { default: [-10, 10] },
      beforeApi149: { 0: [-200, 200], ...each([1, 2], [-50, 50]), 3: [-5, 5] },
    },
    MAG_CALIB: { ...together(0, 1, 2, 4, 5, 6), default: 'ownRange' },
    MAG_TASK_RATE: { 3: [0, 1], default: 'ownRange' },
    GPS_CONNECTION: {
      ...each([0, 1, 2], [-200, 200]),
      ...each([3, 4], 'ownRange'),
      ...each([5, 7], [-100, 100]),
      6: [-10, 10],
    },
    GPS_DOP: { 0: [0, 40], default: [0, 10] },

    FAILSAFE: { 0: [0, 7], default: [0, 1] },
    RTH: { 0: 'ownRange', 3: [0, 9], default: 'zeroCentred' },
    GPS_RESCUE_THROTTLE_PID: {
      ...each([0, 1, 4, 5, 7], [-200, 200]),
      ...together(2, 3),
      6: 'ownRange',
    },
    GPS_RESCUE_VELOCITY: {
      fromApi149: { ...each([0, 1, 2], [-20, 20]), 3: 'ownRange', 4: [0, 9] },
      beforeApi149: {
        ...each([0, 1, 4], [-200, 200]),
        ...each([2, 3, 6], [-20, 20]),
        5: [-40, 40],
        7: [0, 9],
      },
    },
    GPS_RESCUE_HEADING: {
      fromApi149: { 0: [-20, 20], ...each([1, 2, 3, 4], [0, 360]), 7: [-100, 100] },
      beforeApi149: {
        0: [-100, 100],
        ...each([1, 2, 3, 4], [0, 360]),
        5: [0, 20],
        6: [0, 180],
        7: [0, 200],
      },
    },
    GPS_RESCUE_TRACKING: {
      fromApi149: { 0: [-20, 20], ...together(2, 3), ...each([4, 5], [0, 360]) },
      beforeApi149: {
        ...each([0, 1], [-20, 20]),
        ...together(2, 3),
        ...each([4, 5], [0, 360]),
        7: [-45, 45],
      },
    },
    AUTOPILOT_ALTITUDE: {
      fromApi149: {
        ...together(0, 1),
        ...each([2, 3], [-10, 10]),
        ...each([4, 5, 6], [-500, 500]),
        7: [1000, 2000],
      },
      beforeApi149: {
        ...each([0, 1], 'ownRange'),
        ...together(2, 3),
        ...each([4, 5, 6, 7], [-500, 500]),
      },
    },
    AUTOPILOT_PID: {
      fromApi149: {
        ...each([0, 1], [-10, 10]),
        ...each([2, 3, 4, 5, 6], [-500, 500]),
        7: [0, 500],
      },
    },
    AUTOPILOT_STOP: {
      fromApi149: {
        ...each([0, 1], [-5, 5]),
        ...each([2, 3, 4, 5], [-500, 500]),
        6: [0, 500],
        7: [0, 1.5],
      },
    },
    POSITION_NAV: {
      fromApi149: {
        ...each([0, 1], [-20, 20]),
        2: [-10, 10],
        ...each([3, 4, 5, 6], 'zeroCentred'),
        7: 'ownRange',
      },
      beforeApi149: { ...each([1, 2], [-20, 20]), default: 'ownRange' },
    },
    POSITION_EST: {
      ...together(0, 1, 4, 5),
      ...each([2, 3], [-20, 20]),
      6: [0, 100],
      7: 'ownRange',
    },
  }),
)
