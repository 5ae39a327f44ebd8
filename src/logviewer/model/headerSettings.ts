/*
 * Maps the name of a header line to the function that stores its value in the log's `SysConfig`.
 * Settings with a `read` function of their own get a plain reader; `specialLines` handles values
 * that are split, merged with other lines or converted. Readers run in file order and see what
 * earlier lines stored, so the firmware lines have to precede those that depend on the firmware.
 * List settings are replaced by new lists, never changed in place.
 */
import { isAnnotationError, parseDebugFieldAnnotation } from '@/logviewer/fields/debugAnnotations'
import { recogniseFirmware } from './firmware'
import { settings, type SysConfig } from './settings'
import {
  hexToFloat,
  listItems,
  parseCommaList,
  type ListSetting,
  type SettingItem,
  wholeNumber,
} from './utilities'

type LineReader = (config: SysConfig, value: string) => void

const readItems = (value: string) => listItems(parseCommaList(value))

/** A copy, because the list may be the default that every log shares. */
function withItem(setting: ListSetting, index: number, item: SettingItem): ListSetting {
  // An index past the end leaves the places between empty.
  const items = [...listItems(setting)]
  items[index] = item
  return items
}

/** Each of these lines adds a column to the PID table. */
const pidColumn: LineReader = (config, value) => {
  // A missing number becomes null, so the three lists grow by one together. Columns stand in the
  // order in which their lines come.
  const [roll = null, pitch = null, yaw = null] = readItems(value)
  config.rollPID = [...listItems(config.rollPID), roll]
  config.pitchPID = [...listItems(config.pitchPID), pitch]
  config.yawPID = [...listItems(config.yawPID), yaw]
}

/** Yaw has a line of its own, so one number stands for roll and pitch. */
const rollAndPitch =
  (name: 'rc_rates' | 'rc_expo'): LineReader =>
  (config, value) => {
    const rate = wholeNumber(value)
    // A single number keeps the yaw entry already stored; a list replaces all entries.
    config[name] = value.includes(',')
      ? parseCommaList(value)
      : withItem(withItem(config[name], 0, rate), 1, rate)
  }

const debugField =
  (index: number): LineReader =>
  (config, raw) => {
    ;(config.debugFieldsRaw ??= {})[index] = raw
    // A text that fails to parse is noted as a problem and gets no entry in `debugFields`.
    const field = parseDebugFieldAnnotation(raw)
    if (isAnnotationError(field))
      (config.debugFieldProblems ??= []).push({ index, raw, error: field.error })
    else (config.debugFields ??= {})[index] = field
  }

/** Lines that need more than a value stored under their own name. */
const specialLines: Record<string, LineReader> = {
  'I interval': (config, value) => {
    // `|| 1` catches 0 and NaN, `Math.max` negative numbers, so the interval is at least 1.
    config.frameIntervalI = Math.max(wholeNumber(value) || 1, 1)
  },
  'P interval': (config, value) => {
    // "1/2" gives 1 and 2, and a lone "4" gives 1 and 4. If either part is below 1 or not a
    // number, both become 1.
    const [first = '', second] = value.split('/')
    const num = second === undefined ? 1 : wholeNumber(first)
    const denom = wholeNumber(second ?? first)
    const valid = num >= 1 && denom >= 1
    config.frameIntervalPNum = valid ? num : 1
    config.frameIntervalPDenom = valid ? denom : 1
  },
  'P denom': () => {},
  'P ratio': () => {},
  'Firmware type': (config, value) => {
    // A preliminary number; `recogniseFirmware` may replace it when the revision line follows.
    config.firmwareType = value === 'Tressmonark' ? 2 : 1
  },
  'Firmware revision': (config, value) => {
    recogniseFirmware(config, value)
    config['Firmware revision'] = value
  },
  DeviceUID: (config, value) => {
    config.deviceUID = value
  },

  minthrottle: (config, value) => {
    // Stored twice because frame prediction uses both: one predictor adds `minthrottle`, another
    // the first item of `motorOutput`.
    config.minthrottle = wholeNumber(value)
    config.motorOutput = withItem(config.motorOutput, 0, config.minthrottle)
  },
  maxthrottle: (config, value) => {
    config.maxthrottle = wholeNumber(value)
    config.motorOutput = withItem(config.motorOutput, 1, config.maxthrottle)
  },

  rc_rates: rollAndPitch('rc_rates'),
  rc_expo: rollAndPitch('rc_expo'),
  rcYawRate: (config, value) => {
    config.rc_rates = withItem(config.rc_rates, 2, wholeNumber(value))
  },
  rcYawExpo: (config, value) => {
    config.rc_expo = withItem(config.rc_expo, 2, wholeNumber(value))
  },
  superExpoFactor: (config, value) => {
    // A single number leaves the yaw factor as it was.
    if (!value.includes(',')) config.superExpoFactor = wholeNumber(value)
    else [config.superExpoFactor = null, config.superExpoFactorYaw = null] = readItems(value)
  },

  magPID: (config, value) => {
    config.magPID = parseCommaList(value, 3)
  },
  d_min: pidColumn,
  ff_weight: pidColumn,

  vbatcellvoltage: (config, value) => {
    const [min = null, warning = null, max = null] = readItems(value)
    config.vbatmincellvoltage = min
    config.vbatwarningcellvoltage = warning
    config.vbatmaxcellvoltage = max
  },
  currentMeter: (config, value) => {
    const [offset = null, scale = null] = readItems(value)
    config.currentMeterOffset = offset
    config.currentMeterScale = scale
  },
  gyro_scale: (config, value) => {
    // Storing any scale here also keeps `readHeader` from filling in the fixed one. The conversion
    // needs `firmwareType` to be known already; a scale of 1 becomes about 1.745e-8.
    config.gyroScale = hexToFloat(value)
    // These log the scale in degrees per second, the others in radians per microsecond.
    if (config.firmwareType >= 2) config.gyroScale *= (Math.PI / 180) * 0.000001
  },

  debug_mode_name: (config, value) => {
    const name = value.trim()
    // Only names in capitals, digits and underscores that begin with a letter are kept; "3" or
    // "gyro" gives null.
    config.debug_mode_name = /^[A-Z][A-Z0-9_]*$/.test(name) ? name : null
  },
  ...Object.fromEntries(
    Array.from({ length: 8 }, (_, index) => [`debug_field[${index}]`, debugField(index)]),
  ),
}

/**
 * Settings without `read` get no reader, so a line that carries such a name ends up among the
 * unknown headers. In the map below, a special line wins over a plain one of the same name.
 */
const plainLines = Object.entries(settings).flatMap(([name, { read }]): [string, LineReader][] =>
  read ? [[name, (config, value) => Object.assign(config, { [name]: read(value, config) })]] : [],
)

/** A map, because the names come from the file. */
export const settingLines = new Map([...plainLines, ...Object.entries(specialLines)])
