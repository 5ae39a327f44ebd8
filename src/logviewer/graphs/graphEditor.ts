import { getDebugContext } from '@/logviewer/fields/debugFields'
import { fieldNameToFriendly } from '@/logviewer/fields/fieldNames'
import type { FlightLog } from '@/logviewer/model/flightLog'
import type { ValueRange } from '@/logviewer/model/statistics'
import type { GraphEntry, Pen } from '@/logviewer/stores/graphObjects'
import { fallbackRange } from './defaultCurves'
import { GraphConfig, paletteColour } from './graphConfig'
import type { Grapher } from './grapher'

/** A pen as the pilot edits it. */
export interface PenSetup extends ValueRange {
  /** Empty until a field is chosen. */
  name: string
  smoothing: number
  power: number
  color: string
  lineWidth: number
  /** The bounds move by tenths. */
  isPrecise: boolean
}

export interface GraphSetup {
  /** Its own for as long as the pilot edits. */
  id: number
  label: string
  height: number
  pens: PenSetup[]
}

/** The time in which a field's full range is looked for. */
export type RangeTime = 'all' | 'window' | 'marks'

export function rangeStep({ min, max }: ValueRange): number {
  const width = Math.abs(max - min)
  if (!Number.isFinite(width) || width >= 100) return 10
  return width >= 10 ? 1 : 0.1
}

const liesOn = (value: number, step: number) => {
  const steps = value / step
  return Math.abs(steps - Math.round(steps)) <= Number.EPSILON * Math.max(1, Math.abs(steps))
}

/** Whether a range has bounds between its steps. */
export const isPreciseRange = (range: ValueRange): boolean =>
  [range.min, range.max].every(Number.isFinite) &&
  ![range.min, range.max].every((bound) => liesOn(bound, rangeStep(range)))

/** Takes bounds over as far as they are numbers. */
export function setRange(pen: PenSetup, { min, max }: ValueRange) {
  if (Number.isFinite(min)) pen.min = min
  if (Number.isFinite(max)) pen.max = max
}

export function scaleRange(pen: PenSetup, factor: number) {
  const centre = (pen.min + pen.max) / 2
  const half = ((pen.max - pen.min) / 2) * factor
  setRange(pen, { min: centre - half, max: centre + half })
}

export function centreRange(pen: PenSetup) {
  const height = Math.max(Math.abs(pen.min), Math.abs(pen.max))
  setRange(pen, { min: -height, max: height })
}

/** Gives some pens the range that covers them all. */
export function shareRange(pens: readonly PenSetup[]) {
  const min = Math.min(...pens.map((pen) => pen.min))
  const max = Math.max(...pens.map((pen) => pen.max))
  for (const pen of pens) setRange(pen, { min, max })
}

/** The graphs as they are stored. What a pen has now becomes its default, too. */
export const toGraphs = (graphs: readonly GraphSetup[]): GraphEntry[] =>
  graphs.map(({ label, height, pens }) => ({
    label,
    height,
    fields: pens
      .filter(({ name }) => name)
      .map(({ name, smoothing, power, min, max, color, lineWidth }) => ({
        name,
        smoothing,
        curve: { power, MinMax: { min, max } },
        default: { smoothing, power, MinMax: { min, max } },
        color,
        lineWidth,
      })),
  }))

/** Each field's name, and before the first of a family the name for all. */
function listFields(log: FlightLog, config: GraphConfig): string[] {
  const hidden = /^(time|loopIteration|setpoint\[[0-3]\])$/
  const names: string[] = []
  let family: string | undefined
  for (const name of log.getMainFieldNames().filter((name) => !hidden.test(name))) {
    const [, base] = /^(.+)\[\d+\]$/.exec(name) ?? []
    if (base && base !== family) names.push(`${base}[all]`)
    family = base
    names.push(name)
  }
  const used = config.getGraphs().flatMap(({ fields }) => fields.map(({ name }) => name))
  return [...new Set([...names, ...used])]
}

const toSetup = ({ name, smoothing = 0, curve, lineWidth }: Pen, color: string): PenSetup => {
  const range = curve?.MinMax ?? fallbackRange
  const power = curve?.power ?? 1
  const isPrecise = isPreciseRange(range)
  return { name, smoothing, power, ...range, color, lineWidth: lineWidth || 1, isPrecise }
}

export type GraphEditor = ReturnType<typeof createGraphEditor>

let lastId = 0

/** What the graph set-up knows of the open log. */
export function createGraphEditor(
  log: FlightLog,
  config: GraphConfig,
  getGrapher: () => Grapher | undefined,
) {
  const context = getDebugContext(log.getSysConfig())
  const friendlyName = (name: string) => fieldNameToFriendly(name, context)
  const defaultsOf = (name: string, color: string) => {
    const [pen = { name }] = config.extendFields(log, { name })
    return toSetup(pen, color)
  }

  function getFullRange(name: string, time: RangeTime): ValueRange {
    if (time === 'all') return GraphConfig.getMinMaxForFieldDuringAllTimeInterval(log, name)
    const grapher = getGrapher()
    if (!grapher) throw new Error('No grapher to read the time window from')
    return time === 'window'
      ? GraphConfig.getMinMaxForFieldDuringWindowTimeInterval(log, grapher, name)
      : GraphConfig.getMinMaxForFieldDuringMarkedInterval(log, grapher, name)
  }

  return {
    friendlyName,
    getFullRange,
    fields: listFields(log, config).map((name) => ({ label: friendlyName(name), value: name })),
    examples: GraphConfig.getExampleGraphConfigs(log),

    /** Makes a stored graph editable; its pens are expanded to the fields that the log has. */
    setUp: ({ label, height, fields }: GraphEntry): GraphSetup => ({
      id: ++lastId,
      label,
      height: height || 1,
      pens: fields
        .flatMap((pen) => config.extendFields(log, pen))
        .map((pen, place) =>
          toSetup(pen, typeof pen.color === 'string' ? pen.color : paletteColour(place)),
        ),
    }),

    /** A pen whose field is still to be chosen. */
    newPen: ({ pens }: GraphSetup): PenSetup => toSetup({ name: '' }, paletteColour(pens.length)),

    /** Gives a pen another field. A family puts one pen for each of its fields in its place. */
    chooseField({ pens }: GraphSetup, pen: PenSetup, name: string) {
      const place = pens.indexOf(pen)
      const members = config.extendFields(log, { name })
      if (members.length > 1) {
        const family = members.map((member, i) => toSetup(member, paletteColour(place + i)))
        pens.splice(place, 1, ...family)
      } else Object.assign(pen, { ...defaultsOf(name, pen.color), lineWidth: pen.lineWidth })
    },

    resetRange: (pen: PenSetup) => setRange(pen, defaultsOf(pen.name, pen.color)),

    resetBound: (pen: PenSetup, bound: keyof ValueRange) =>
      (pen[bound] = defaultsOf(pen.name, pen.color)[bound]),
  }
}
