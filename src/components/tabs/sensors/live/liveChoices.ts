import { getConfig, setConfig } from '@/shell/settings'

/** What the pilot watches, how often it is read, and how it is drawn; remembered. */

export const liveKinds = ['gyro', 'accel', 'mag', 'altitude', 'sonar', 'pitot', 'debug'] as const
export type LiveKind = (typeof liveKinds)[number]

const setting = 'sensors_tab'

const defaults = () => ({
  /** Which kinds are shown, in the order of `liveKinds`. */
  checkboxes: liveKinds.map(() => false),
  /** Milliseconds between two readings. */
  globalRate: 50,
  rates: { gyro: 50, accel: 50, mag: 50, altitude: 100, sonar: 100, pitot: 100, debug: 500 },
  /** Where the axis ends. */
  scales: { gyro: 2000, accel: 2, mag: 2000, pitot: 100 },
  /** The same for the debug values; with 0 the axis follows them. */
  debugScales: Array<number>(8).fill(0),
  /** How many debug values the board has. */
  debugColumns: 4,
})
export type LiveChoices = ReturnType<typeof defaults>

const isNumber = (value: unknown): value is number => typeof value === 'number' && value > 0

/** The record's own fields, with the stored number in place of each that is one. */
function withStored<Field extends string>(record: Record<Field, number>, stored: unknown) {
  const values = Object(stored) as Partial<Record<Field, unknown>>
  for (const field of Object.keys(record) as Field[]) {
    const value = values[field]
    if (isNumber(value)) record[field] = value
  }
  return Object.values(values).filter(isNumber)
}

export function readLiveChoices(): LiveChoices {
  const choices = defaults()
  const stored = Object(getConfig(setting)[setting]) as Partial<Record<keyof LiveChoices, unknown>>
  if (Array.isArray(stored.checkboxes)) {
    const boxes = stored.checkboxes.map(Boolean)
    // Stored before there was a pitot tube in the list.
    if (boxes.length === 6) boxes.splice(5, 0, false)
    choices.checkboxes = liveKinds.map((_, i) => boxes[i] ?? false)
  }
  const rates = withStored(choices.rates, stored.rates)
  if (isNumber(stored.globalRate)) choices.globalRate = stored.globalRate
  else if (rates.length > 0) choices.globalRate = Math.min(...rates)
  withStored(choices.scales, stored.scales)
  if (Array.isArray(stored.debugScales)) {
    const scales: unknown[] = stored.debugScales
    choices.debugScales = choices.debugScales.map((_, i) => (isNumber(scales[i]) ? scales[i] : 0))
  }
  if (isNumber(stored.debugColumns)) choices.debugColumns = stored.debugColumns
  return choices
}

export const storeLiveChoices = (choices: LiveChoices) => setConfig({ [setting]: choices })

/** Shows what was chosen and is there; if nothing is left of that, all there is. */
export function availableCheckboxes(
  chosen: readonly boolean[],
  available: Readonly<Record<LiveKind, boolean>>,
): boolean[] {
  const kept = liveKinds.map((kind, i) => available[kind] && chosen[i] === true)
  return kept.includes(true) ? kept : liveKinds.map((kind) => available[kind])
}
