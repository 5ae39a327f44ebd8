/*
 * Describes the sources of voltage and current readings, and the form fields for meters and
 * battery. One table ties each source to a range of meter numbers; the choices, the filtering of
 * meters and the pick of the one to calibrate all go by it. The battery's fields are worked out
 * from its present values, since each cell voltage limits another, so they have to be made anew
 * when one changes.
 */
import type { BoardConfig, BoardState } from '@/msp/board/state'
import { i18n, t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import type { NumberSetting } from '../shared/numberSetting'

/** What can measure the battery, and what the pilot can set of it. */

type MeterKind = 'voltage' | 'current'

interface Source {
  /** As the board keeps it. */
  value: number
  text: TextKeyWith
  /** The first and the last number of its meters. */
  meters?: readonly [number, number]
  /**
   * Left out where no scale can be worked out; `calibratedMeter` then gives no meter.
   */
  calibrated?: true
}

/**
 * The same value can mean different things: 2 is the ESC for voltage, but the virtual meter for
 * current. The ranges differ as well: for current, the ESC's end at 79 because 80 is the virtual
 * meter, while for voltage they go on to 255. Ranges within a kind must not overlap, or a meter
 * would show under two sources.
 */
const meterSources: Record<MeterKind, Source[]> = {
  voltage: [
    { value: 0, text: 'powerBatteryVoltageMeterTypeNone' },
    { value: 1, text: 'powerBatteryVoltageMeterTypeAdc', meters: [10, 10], calibrated: true },
    { value: 2, text: 'powerBatteryVoltageMeterTypeEsc', meters: [50, 255] },
  ],
  current: [
    { value: 0, text: 'powerBatteryCurrentMeterTypeNone' },
    { value: 1, text: 'powerBatteryCurrentMeterTypeAdc', meters: [10, 10], calibrated: true },
    { value: 2, text: 'powerBatteryCurrentMeterTypeVirtual', meters: [80, 80], calibrated: true },
    { value: 3, text: 'powerBatteryCurrentMeterTypeEsc', meters: [50, 79] },
    { value: 4, text: 'powerBatteryCurrentMeterTypeMsp', meters: [90, 90] },
  ],
}

/** The choices that a board has. Some boards have nothing but what is soldered to them. */
export const sourceItems = (kind: MeterKind, { boardType }: Pick<BoardConfig, 'boardType'>) =>
  meterSources[kind]
    .filter(({ value }) => value <= 1 || [0, 2].includes(boardType))
    .map(({ value, text }) => ({ value, label: t(text) }))

const findSource = (kind: MeterKind, source: number) =>
  meterSources[kind].find(({ value }) => value === source)

/** Those that belong to a source. */
export function metersOfSource<Meter extends { id: number }>(
  kind: MeterKind,
  source: number,
  meters: readonly Meter[],
): Meter[] {
  // An unknown source, or one without meters, gets the range from 0 to -1, which no number can
  // fit, so the result is empty.
  const [first, last] = findSource(kind, source)?.meters ?? [0, -1]
  return meters.filter(({ id }) => id >= first && id <= last)
}

/** The one whose scale can be worked out from a measured value. */
export const calibratedMeter = <Meter extends { id: number }>(
  kind: MeterKind,
  source: number,
  meters: readonly Meter[],
): Meter | undefined =>
  findSource(kind, source)?.calibrated && metersOfSource(kind, source, meters)[0]

export function meterLabel(kind: MeterKind, id: number): string {
  // Voltage meter 10 looks for `powerVoltageId10`. Numbers without a text of their own are shown
  // as they are.
  const key = `${kind === 'voltage' ? 'powerVoltageId' : 'powerAmperageId'}${id}`
  return i18n.existsMessage(key) ? t(key) : String(id)
}

type VoltageMeter = BoardState['voltageMeterConfigs'][number]
type CurrentMeter = BoardState['currentMeterConfigs'][number]
type Battery = BoardState['batteryConfig']

/**
 * The limits of `vbatscale` are those that `voltageScale` keeps to, so a calibrated scale fits the
 * field.
 */
export const voltageMeterSettings: NumberSetting<keyof VoltageMeter>[] = [
  {
    field: 'vbatscale',
    label: 'powerVoltageScale',
    help: 'powerVoltageScaleHelp',
    range: [10, 255],
  },
  {
    field: 'vbatresdivval',
    label: 'powerVoltageDivider',
    help: 'powerVoltageDividerHelp',
    range: [1, 255],
  },
  {
    field: 'vbatresdivmultiplier',
    label: 'powerVoltageMultiplier',
    help: 'powerVoltageMultiplierHelp',
    range: [1, 255],
  },
]

/**
 * The scale may be negative, and `currentScale` keeps the sign. The offset is in milliamperes,
 * which `calibrate` divides by 1000 before it reckons in amperes.
 */
export const currentMeterSettings: NumberSetting<keyof CurrentMeter>[] = [
  {
    field: 'scale',
    label: 'powerAmperageScale',
    help: 'powerAmperageScaleHelp',
    range: [-16000, 16000],
  },
  {
    field: 'offset',
    label: 'powerAmperageOffset',
    help: 'powerAmperageOffsetHelp',
    unit: 'mA',
    range: [-32000, 32000],
  },
]

/**
 * Shared by the three cell voltages; the capacity has a unit of its own.
 */
const volts = { unit: 'V', step: 0.01 }

/** Each cell voltage keeps to its side of the warning. */
export const batterySettings = ({
  vbatmincellvoltage: min,
  vbatmaxcellvoltage: max,
  vbatwarningcellvoltage: warning,
}: Battery): NumberSetting<keyof Battery>[] => [
  {
    field: 'vbatmincellvoltage',
    label: 'powerBatteryMinimum',
    help: 'powerBatteryMinimumHelp',
    ...volts,
    range: [1, warning],
  },
  {
    field: 'vbatmaxcellvoltage',
    label: 'powerBatteryMaximum',
    help: 'powerBatteryMaximumHelp',
    ...volts,
    range: [warning, 5],
  },
  {
    field: 'vbatwarningcellvoltage',
    label: 'powerBatteryWarning',
    help: 'powerBatteryWarningHelp',
    ...volts,
    range: [min, max],
  },
  {
    field: 'capacity',
    label: 'powerBatteryCapacity',
    help: 'powerBatteryCapacityHelp',
    unit: 'mAh',
    range: [0, 20000],
  },
]
