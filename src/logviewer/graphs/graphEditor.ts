import { markRaw } from 'vue'
import { getDebugContext } from '@/logviewer/fields/debugFields'
import { fieldNameToFriendly } from '@/logviewer/fields/fieldNames'
import type { FlightLog } from '@/logviewer/model/flightLog'
import type { ValueRange } from '@/logviewer/model/statistics'
import type { GraphEntry, Pen } from '@/logviewer/stores/graphObjects'
import { fallbackRange } from './defaultCurves'
import { GraphConfig, paletteColour } from './graphConfig'
import type { Grapher } from './grapher'

/** A stored pen, and its look in this log: that of a family, of one pen, or of nothing. */
interface StoredPen {
  pen: Pen
  look: string
}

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
  /** Where it comes from; a new one comes from nowhere. */
  origin?: StoredPen
}

export interface GraphSetup {
  /** Its own for as long as the pilot edits. */
  id: number
  label: string
  height: number
  pens: PenSetup[]
  stored: StoredPen[]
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

/** A pen as it is stored. What it has now becomes its default, too. */
const toPen = ({ name, smoothing, power, min, max, color, lineWidth }: PenSetup): Pen => ({
  name,
  smoothing,
  curve: { power, MinMax: { min, max } },
  default: { smoothing, power, MinMax: { min, max } },
  color,
  lineWidth,
})

/** What there is by now of a stored pen, or what is new. The place counts: it may give the colour. */
function look(pens: readonly PenSetup[], origin?: StoredPen) {
  const own = pens.filter((pen) => pen.name && pen.origin === origin)
  const fields = own.map(toPen)
  return { fields, text: JSON.stringify([own[0] && pens.indexOf(own[0]), fields]) }
}

/**
 * A graph as it is stored. Pens that stand for a family of fields, or for a field that only other logs
 * have, stay until the pilot changes what he sees of them.
 */
export const toGraph = ({ label, height, pens, stored }: GraphSetup): GraphEntry => ({
  label,
  height,
  fields: [...stored, undefined].flatMap((origin) => {
    const { fields, text } = look(pens, origin)
    return origin?.look === text && origin.pen.name !== fields[0]?.name ? origin.pen : fields
  }),
})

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

const toSetup = (
  { name, smoothing = 0, curve, lineWidth }: Pen,
  color: string,
  origin?: StoredPen,
): PenSetup => {
  const range = curve?.MinMax ?? fallbackRange
  const power = curve?.power ?? 1
  const isPrecise = isPreciseRange(range)
  return { name, smoothing, power, ...range, color, lineWidth: lineWidth || 1, isPrecise, origin }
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

    /**
     * Makes a graph editable; its pens are expanded to the fields that the log has. Of a new graph,
     * only these will be stored.
     */
    setUp({ label, height, fields }: GraphEntry, isStored: boolean): GraphSetup {
      const stored = fields.map((pen) => markRaw({ pen, look: '' }))
      const pens: PenSetup[] = []
      for (const origin of stored) {
        for (const pen of config.extendFields(log, origin.pen)) {
          const color = typeof pen.color === 'string' ? pen.color : paletteColour(pens.length)
          pens.push(toSetup(pen, color, origin))
        }
        if (isStored) origin.look = look(pens, origin).text
      }
      return { id: ++lastId, label, height: height || 1, pens, stored }
    },

    /** A pen whose field is still to be chosen. */
    newPen: ({ pens }: GraphSetup): PenSetup => toSetup({ name: '' }, paletteColour(pens.length)),

    /** Gives a pen another field. A family puts one pen for each of its fields in its place. */
    chooseField({ pens }: GraphSetup, pen: PenSetup, name: string) {
      const { color, lineWidth, origin } = pen
      const place = pens.indexOf(pen)
      const members = config.extendFields(log, { name })
      const family = members.map((member, i) => toSetup(member, paletteColour(place + i), origin))
      if (family.length > 1) pens.splice(place, 1, ...family)
      else Object.assign(pen, { ...defaultsOf(name, color), lineWidth, origin })
    },

    resetRange: (pen: PenSetup) => setRange(pen, defaultsOf(pen.name, pen.color)),

    resetBound: (pen: PenSetup, bound: keyof ValueRange) =>
      (pen[bound] = defaultsOf(pen.name, pen.color)[bound]),
  }
}
