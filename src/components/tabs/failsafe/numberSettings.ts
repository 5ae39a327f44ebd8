/*
 * Describes the number fields of the failsafe tab: the setting each one edits, its label, unit and
 * range. The pulse and second stage lists are fixed, while landing and rescueFlight build theirs
 * for the board's API version. The shared unit parts are spread into the entries, and whatever
 * stands after a spread overrides it, as the finer step of the descend rate does.
 */
import type { BoardState } from '@/msp/board/state'
import { isAtLeast } from '@/shell/versions'
import type { NumberSetting, Range } from '../shared/numberSetting'

const micros = { unit: 'µs' }
const metres = { unit: 'm' }
/**
 * The setting counts tenths while range and step are in seconds: 20 s stands for 200.
 */
const tenthsOfSeconds = { unit: 's', scale: 10, step: 0.1 }
/**
 * The setting counts centimetres per second, so 0.3 m/s stands for 30.
 */
const speed = { unit: 'm/s', scale: 100, step: 0.1 }

const pulse: Range = [750, 2250]

/** Which pulses of the receiver count as a signal. */
export const pulseRange: NumberSetting<'rx_min_usec' | 'rx_max_usec'>[] = [
  { field: 'rx_min_usec', label: 'failsafeRxMinUsecItem', range: pulse, ...micros },
  { field: 'rx_max_usec', label: 'failsafeRxMaxUsecItem', range: pulse, ...micros },
]

/**
 * Ties each field to a key of the failsafe settings, so a misspelt one does not compile.
 */
type Failsafe = NumberSetting<keyof BoardState['failsafeConfig']>

/** When the second stage begins. */
export const stageTwoTimes: Failsafe[] = [
  {
    field: 'failsafe_delay',
    label: 'failsafeDelayItem',
    help: 'failsafeDelayHelp',
    range: [1, 20],
    ...tenthsOfSeconds,
  },
  {
    field: 'failsafe_throttle_low_delay',
    label: 'failsafeThrottleLowItem',
    help: 'failsafeThrottleLowHelp',
    range: [0, 30],
    ...tenthsOfSeconds,
  },
]

/** How the craft lands by itself. */
export const landing = (api: string): Failsafe[] => [
  { field: 'failsafe_throttle', label: 'failsafeThrottleItem', range: [0, 2000], ...micros },
  {
    field: 'failsafe_off_delay',
    label: 'failsafeOffDelayItem',
    help: 'failsafeOffDelayHelp',
    // Newer firmware counts whole seconds.
    ...(isAtLeast(api, '1.47.0')
      ? { unit: 's', range: [0, 250] }
      : { ...tenthsOfSeconds, range: [0, 20] }),
  },
]

type Rescue = BoardState['gpsRescue']

/** How GPS rescue flies the craft home. */
export function rescueFlight(api: string, { altitudeMode }: Rescue): NumberSetting<keyof Rescue>[] {
  /** The range since the newest of these API versions that the board has reached. */
  const range = (first: Range, later: Record<string, Range> = {}) => ({
    range: Object.entries(later).findLast(([version]) => isAtLeast(api, version))?.[1] ?? first,
  })
  // Decides two things below: whether the climb is offered, and which help the minimum distance
  // shows.
  const hasInitialClimb = isAtLeast(api, '1.46.0')
  // In the other altitude modes the return altitude is not offered. The list is built once for
  // each call, so it must be asked for again when the mode changes.
  const fixedAltitude = altitudeMode === 1

  // An entry is false when it does not apply. Later ranges must be listed from old to new, since
  // the last version reached wins. For the angle, API 1.44 gets 0 to 200, 1.47 gets 30 to 60 by
  // the entry for 1.46, and 1.48 gets 10 to 70.
  const settings: (NumberSetting<keyof Rescue> | false)[] = [
    fixedAltitude && {
      field: 'returnAltitudeM',
      label: 'failsafeGpsRescueItemReturnAltitude',
      ...metres,
      ...range([20, 100], { '1.45.0': [2, 255], '1.46.0': [5, 1000] }),
    },
    hasInitialClimb && {
      field: 'initialClimbM',
      label: 'failsafeGpsRescueInitialClimb',
      help: 'failsafeGpsRescueInitialClimbHelp',
      ...metres,
      ...range([0, 100]),
    },
    {
      field: 'ascendRate',
      label: 'failsafeGpsRescueItemAscendRate',
      ...speed,
      ...range([1, 25], { '1.45.0': [0.5, 25] }),
    },
    {
      field: 'groundSpeed',
      label: 'failsafeGpsRescueItemGroundSpeed',
      ...speed,
      ...range([0.3, 30], { '1.45.0': [0, 30] }),
    },
    {
      field: 'angle',
      label: 'failsafeGpsRescueItemAngle',
      help: 'failsafeGpsRescueAngleHelp',
      unit: '°',
      ...range([0, 200], { '1.45.0': [0, 80], '1.46.0': [30, 60], '1.48.0': [10, 70] }),
    },
    {
      field: 'descentDistanceM',
      label: 'failsafeGpsRescueItemDescentDistance',
      ...metres,
      ...range([30, 500], { '1.45.0': [5, 500], '1.46.0': [10, 500], '1.48.0': [5, 500] }),
    },
    {
      field: 'descendRate',
      label: 'failsafeGpsRescueItemDescendRate',
      help: 'failsafeGpsRescueDescendRateHelp',
      ...speed,
      step: 0.05,
      ...range([1, 5], { '1.45.0': [0.25, 5] }),
    },
    {
      field: 'throttleMin',
      label: 'failsafeGpsRescueItemThrottleMin',
      ...micros,
      ...range([1000, 2000], { '1.47.0': [1050, 1400] }),
    },
    {
      field: 'throttleMax',
      label: 'failsafeGpsRescueItemThrottleMax',
      help: 'failsafeGpsRescueThrottleMaxHelp',
      ...micros,
      ...range([1000, 2000], { '1.47.0': [1400, 2000] }),
    },
    {
      field: 'throttleHover',
      label: 'failsafeGpsRescueItemThrottleHover',
      help: 'failsafeGpsRescueThrottleHoverHelp',
      ...micros,
      ...range([1000, 2000], { '1.47.0': [1100, 1700], '1.48.0': [0, 1700] }),
    },
    {
      field: 'minStartDistM',
      label: 'failsafeGpsRescueItemMinDth',
      help: hasInitialClimb
        ? 'failsafeGpsRescueItemMinStartDistHelp'
        : 'failsafeGpsRescueItemMinDthHelp',
      ...metres,
      ...range([50, 1000], { '1.45.0': [20, 1000], '1.46.0': [10, 30], '1.48.0': [5, 30] }),
    },
    {
      field: 'minSats',
      label: 'failsafeGpsRescueItemMinSats',
      ...range([5, 50]),
    },
  ]
  // Drops the entries that do not apply and keeps the order of the rest.
  return settings.filter((setting) => setting !== false)
}
