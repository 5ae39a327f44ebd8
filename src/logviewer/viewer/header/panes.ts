/*
 * Turns the settings of a log's header into panes for display, and those panes into plain text for
 * copying. headerPanes first covers the hidden settings, then goes through headerPaneNames: gains,
 * wing SPA modes and bit masks have builders of their own, and the others take their rows from
 * paramPanes. Panes without rows are dropped at the end, so a builder may simply return none.
 * Firmware type and version decide throughout which columns, bits and rows exist.
 */
import { t } from '@/shell/i18n'
import { paramPanes } from './paramPanes'
import { firmwareOf, numberOf, paramRows, when, type ParamRow, type Settings } from './rows'

/** One axis of the craft: its gains, or how its integral is held back. Nothing where none is set. */
export interface AxisRow {
  /** Of the setting that it shows. */
  key: string
  label: string
  /**
   * Place by place under the `columns` of the pane; null where the axis has no value.
   */
  values: (string | number | null)[]
}
export interface NamedBit {
  name: string
  description: string
}

/**
 * `kind` tells what the rows are, so code has to check it before reading them.
 */
export type HeaderPane = { name: string } & (
  | { kind: 'params'; rows: ParamRow[] }
  | { kind: 'axes'; columns: string[]; rows: AxisRow[] }
  | { kind: 'bits'; rows: NamedBit[] }
)

/** In the order of the panes; "Wing" only gathers fields. */
export const headerPaneNames = [
  'PID Settings',
  'PID Sliders',
  'PID Controller',
  'Feedforward',
  'Rates',
  'Rate Limits',
  'Parameters',
  'Motor / ESC',
  'Gyro Filters',
  'Dynamic Notch',
  'RPM Filter',
  'D-Term Filters',
  'RC Smoothing',
  'Wing',
  'Wing SPA',
  'Wing TPA',
  'Wing curve',
  'Features',
  'Disabled Fields',
]

/**
 * Label, key of the gains and, for three axes, key of the S term.
 */
const pidRows = [
  ['Roll', 'rollPID', 's_roll'],
  ['Pitch', 'pitchPID', 's_pitch'],
  ['Yaw', 'yawPID', 's_yaw'],
  ['Level', 'levelPID'],
  ['ALT', 'altPID'],
  ['VEL', 'velPID'],
  ['MAG', 'magPID'],
  ['POS', 'posPID'],
  ['POSR', 'posrPID'],
  ['NAVR', 'navrPID'],
] as const

function pidPane(settings: Settings): HeaderPane {
  const { isOurs } = firmwareOf(settings)
  const hasDMax = isOurs('4.0.0')
  // Older firmware had its highest D first, and here the lowest.
  const dMaxName = isOurs('2025.12.0') ? 'D Max' : 'D Min'
  // An axis without an array gives no row. A shorter array does, with null for the gains it lacks.
  const rows = pidRows.flatMap(([label, key, s = '']) => {
    if (!Array.isArray(settings[key])) return []
    const item = (i: number) => numberOf(settings, `${key}.${i}`) ?? null
    return [{ key, label, gains: [0, 1, 2, 3, 4].map(item), s: numberOf(settings, s) ?? null }]
  })
  // One axis with an S is enough for the column; the others then hold null in it.
  const hasS = rows.some(({ s }) => s !== null)
  // The array holds P, I, D, the second D and FF, but the second D is shown before D: `[45, 80,
  // 40, 23, 120]` in 4.4.0 becomes 45, 80, 23, 40, 120. Columns and values depend on the same two
  // flags and have to change together, or numbers end up under the wrong heading.
  return {
    name: 'PID Settings',
    kind: 'axes',
    columns: ['P', 'I', ...when(hasDMax, [dMaxName]), 'D', 'FF', ...when(hasS, ['S'])],
    rows: rows.map(
      ({ key, label, gains: [p = null, i = null, d = null, dMax = null, f = null], s }) => ({
        key,
        label,
        values: [p, i, ...when(hasDMax, [dMax]), d, f, ...when(hasS, [s])],
      }),
    ),
  }
}

function spaPane(settings: Settings): HeaderPane {
  // The place in this list is the stored mode.
  const modes = [
    t('pidTuningWingSpaModeOff'),
    t('pidTuningWingSpaModeIFreeze'),
    t('pidTuningWingSpaModeI'),
    t('pidTuningWingSpaModePID'),
    t('pidTuningWingSpaModePDIFreeze'),
  ]
  const rows = ['Roll', 'Pitch', 'Yaw'].flatMap((label) => {
    const axis = `spa_${label.toLowerCase()}`
    const key = `${axis}_mode`
    const mode = numberOf(settings, key)
    const ends = ['center', 'width'].map((end) => numberOf(settings, `${axis}_${end}`) ?? null)
    // Mode 0 is off and gives no row, just like a missing mode. A number past the list keeps its
    // row with null for the name.
    return mode ? [{ key, label, values: [modes[mode] ?? null, ...ends] }] : []
  })
  return { name: 'Wing SPA', kind: 'axes', columns: ['Mode', 'Center', 'Width'], rows }
}

/** Which firmware has each feature: from one version on, and before another. */
const features: [bit: number, name: string, description: string, from?: string, before?: string][] =
  [
    [0, 'RX_PPM', 'PPM Receiver'],
    [1, 'VBAT', 'Battery monitoring', '0.0.0', '3.2.1'],
    [2, 'INFLIGHT_ACC_CAL', 'In-flight level cal'],
    [3, 'RX_SERIAL', 'Serial Receiver'],
    [4, 'MOTOR_STOP', 'Motor stop on low throttle'],
    [5, 'SERVO_TILT', 'Servo gimbal'],
    [6, 'SOFTSERIAL', 'CPU serial port'],
    [7, 'GPS', 'GPS connected'],
    [8, 'FAILSAFE', 'Failsafe', '0.0.0', '3.2.1'],
    [9, 'SONAR', 'Sonar'],
    [10, 'TELEMETRY', 'Telemetry output'],
    [11, 'CURRENT_METER', 'Current monitoring', '0.0.0', '3.2.1'],
    [12, '3D', '3D mode'],
    [13, 'RX_PARALLEL_PWM', 'PWM receiver'],
    [14, 'RX_MSP', 'Controller over MSP'],
    [15, 'RSSI_ADC', 'ADC RSSI'],
    [16, 'LED_STRIP', 'LED strip'],
    [17, 'DISPLAY', 'OLED display'],
    [18, 'ONESHOT125', 'Oneshot 125', '2.8.0', '3.0.0'],
    [18, 'OSD', 'On-screen display', '3.0.0'],
    [19, 'BLACKBOX', 'Blackbox recorder', '0.0.0', '3.2.1'],
    [20, 'CHANNEL_FORWARDING', 'Forward aux channels'],
    [21, 'TRANSPONDER', 'Race transponder'],
    [22, 'AIRMODE', 'Airmode always enabled', '2.8.0'],
    [23, 'SUPEREXPO_RATES', 'Super expo', '2.8.0', '3.0.0'],
    [27, 'ESC_SENSOR', 'KISS ESC telemetry', '3.1.0'],
    [28, 'ANTI_GRAVITY', 'Anti-gravity boost', '3.1.0'],
    [29, 'DYNAMIC_FILTER', 'Dynamic gyro notch', '3.1.0', '4.3.0'],
  ]

/**
 * Division instead of `&`, which would cut the mask to 32 bits. For bit 18 of 262144 the quotient
 * is 1, which is odd, so the bit is set.
 */
const hasBit = (mask: number, bit: number) => Math.floor(mask / 2 ** bit) % 2 === 1

function featurePane(settings: Settings): HeaderPane {
  const { from } = firmwareOf(settings)
  const mask = numberOf(settings, 'features') ?? 0
  const rows = features
    .filter(([bit, , , first = '0.0.0', before]) => {
      // The first version is included and the last is not: in 3.0.0 bit 18 is already OSD. Without
      // a `before` the feature has no end.
      const isKnown = from(first) && !(before && from(before))
      // `>>> 0` makes a mask that was read as negative positive again. Otherwise the remainder in
      // hasBit could be -1, and a set bit would pass for a clear one.
      return isKnown && hasBit(mask >>> 0, bit)
    })
    .map(([, name, description]) => ({ name, description }))
  return { name: 'Features', kind: 'bits', rows }
}

/**
 * The place in the list is the bit number, so a name put in the middle would shift all that
 * follow.
 */
const recordedFields = [
  'PIDs',
  'RC Commands',
  'Setpoint',
  'Battery',
  'Magnetometer',
  'Altitude',
  'RSSI',
  'Filtered Gyroscope',
  'Attitude',
  'Accelerometer',
  'Debug',
  'Motors',
  'GPS',
  'RPM',
  'Unfiltered Gyroscope',
  'Servos',
]

function disabledPane(settings: Settings): HeaderPane {
  const { isOurs } = firmwareOf(settings)
  const mask = isOurs('4.3.0') ? (numberOf(settings, 'fields_disabled_mask') ?? 0) : 0
  // Without "Attitude" the later names move down by one: "Accelerometer" is bit 9 from 2025.12.0
  // on, and bit 8 before.
  const names = isOurs('2025.12.0')
    ? recordedFields
    : recordedFields.filter((name) => !['Attitude', 'Servos'].includes(name))
  const rows = names.flatMap((name, bit) => when(hasBit(mask, bit), [{ name, description: '' }]))
  return { name: 'Disabled Fields', kind: 'bits', rows }
}

/** These decide which rows there are, and how others read. Hiding one of them changes no pane. */
const deciding = [
  'firmwareType',
  'firmwareVersion',
  'apiVersion',
  'tpa_curve_type',
  'tpa_speed_type',
  'spa_roll_mode',
  'spa_pitch_mode',
  'spa_yaw_mode',
]

/** What a log's header says, by subject and without what the pilot has hidden. */
export function headerPanes(whole: Settings, hiddenFields: readonly string[]): HeaderPane[] {
  const hidden = hiddenFields.filter((name) => !deciding.includes(name))
  // The defaults stand behind the header's own settings.
  const settings: Settings = Object.create(
    whole,
    Object.fromEntries(hidden.map((name) => [name, { value: undefined }])),
  )
  // A hidden name is now an own undefined that covers the value in `whole`, which itself stays
  // untouched. Spreading `whole` instead would lose whatever it inherits.
  const firmware = firmwareOf(settings)
  const special: Record<string, () => HeaderPane> = {
    'PID Settings': () => pidPane(settings),
    'Wing SPA': () => spaPane(settings),
    Features: () => featurePane(settings),
    'Disabled Fields': () => disabledPane(settings),
  }
  // "Wing" has neither a builder nor an entry in paramPanes, so it comes out empty and is filtered
  // away.
  return headerPaneNames
    .map(
      (name): HeaderPane =>
        special[name]?.() ?? {
          name,
          kind: 'params',
          rows: paramRows(settings, paramPanes[name]?.(firmware, settings) ?? []),
        },
    )
    .filter(({ rows }) => rows.length > 0)
}

/** Pilots compare copies line by line, so these keep an order of their own. */
const copiedColumns = ['P', 'I', 'D', 'D Min', 'D Max', 'FF', 'S', 'Mode', 'Center', 'Width']
/**
 * Half a place before "Dynamic Notch" is 8.5, between the gyro filters at 8 and the notch at 9.
 */
const placeInCopy = ({ name }: HeaderPane) =>
  name === 'D-Term Filters'
    ? headerPaneNames.indexOf('Dynamic Notch') - 0.5
    : headerPaneNames.indexOf(name)

/** One axis as text; most have no "S". */
const axisAsText = (columns: readonly string[], values: AxisRow['values']) =>
  copiedColumns
    .filter((name) => columns.includes(name))
    .map((name) => ({ name: name.replace(' ', ''), value: values[columns.indexOf(name)] ?? null }))
    .filter(({ name, value }) => name !== 'S' || value !== null)
    .map(({ name, value }) => `${name}=${value ?? '-'}`)
    .join(' ')

/** The panes as text, for a forum or a friend. Lists of bits stay out. */
export const panesAsText = (panes: readonly HeaderPane[]): string =>
  panes
    .toSorted((a, b) => placeInCopy(a) - placeInCopy(b))
    .flatMap((pane) => {
      if (pane.kind === 'bits') return []
      // Every line ends with its own line break, so joining the panes with one more leaves an
      // empty line between them.
      const lines =
        pane.kind === 'params'
          ? pane.rows.map(({ name, value }) => `  ${name}: ${value}\n`)
          : pane.rows.map(
              ({ label, values }) => `  ${label}: ${axisAsText(pane.columns, values)}\n`,
            )
      return [`${pane.name}\n${lines.join('')}`]
    })
    .join('\n')
