import { getDebugContext } from '@/logviewer/fields/debugFields'
import { fieldNameToFriendly } from '@/logviewer/fields/fieldNames'
import type { FlightLog } from '@/logviewer/model/flightLog'
import type { ValueRange } from '@/logviewer/model/statistics'
import type { GraphEntry, Pen } from '@/logviewer/stores/graphObjects'
import {
  fallbackRange,
  getDefaultCurveForField,
  getDefaultSmoothingForField,
  toDisplayRange,
} from './defaultCurves'
import { isRecord, listOf } from '@/shell/unknown'
import { getExampleGraphConfigs } from './exampleGraphs'
import type { Grapher } from './grapher'

export const palette = [
  { color: '#fb8072', name: 'Red' },
  { color: '#8dd3c7', name: 'Cyan' },
  { color: '#ffffb3', name: 'Yellow' },
  { color: '#bebada', name: 'Purple' },
  { color: '#80b1d3', name: 'Blue' },
  { color: '#fdb462', name: 'Orange' },
  { color: '#b3de69', name: 'Green' },
  { color: '#fccde5', name: 'Pink' },
  { color: '#d9d9d9', name: 'Grey' },
  { color: '#bc80bd', name: 'Dark Purple' },
  { color: '#ccebc5', name: 'Light Green' },
  { color: '#ffed6f', name: 'Dark Yellow' },
] as const

/** The colour of a pen by its place. */
export const paletteColour = (place: number): string =>
  palette[place % palette.length]?.color ?? palette[0].color

const isPen = (pen: unknown): pen is Pen => isRecord(pen) && typeof pen.name === 'string'

/** Whether a page can draw so many graphs and pens: a stranger's file may hold any number. */
export const isDrawable = (graphs: unknown[]): boolean =>
  graphs.length <= 100 &&
  graphs.flatMap((graph) => (isRecord(graph) ? listOf(graph.fields) : [])).length <= 1000

/** The graphs in what a preference or a workspace file holds, which may be anything. */
export const readGraphs = (stored: unknown): GraphEntry[] =>
  listOf(stored)
    .filter(isRecord)
    .map((graph) => ({
      ...graph,
      label: typeof graph.label === 'string' ? graph.label : '',
      height: Number(graph.height) || 1,
      fields: listOf(graph.fields).filter(isPen),
    }))

/** Gives a pen the curve and the smoothing of its field, where it has none of its own. */
export function fillPenDefaults(log: FlightLog, pen: Pen, replaceCurve = false): Pen {
  const own = replaceCurve ? undefined : pen.curve
  // Some default ranges take seconds to find, so they are asked for only where one is missing.
  const range = own?.MinMax ?? getDefaultCurveForField(log, pen.name).MinMax
  return {
    ...pen,
    curve: { power: 1, ...own, MinMax: { ...range } },
    smoothing: pen.smoothing ?? getDefaultSmoothingForField(log, pen.name),
  }
}

/** The log's fields that "prefix[all]" stands for; nothing when the name is no such pattern. */
function findFamily(log: FlightLog, pattern: string): string[] | undefined {
  const [, prefix] = /^(.+)\[all\]$/.exec(pattern) ?? []
  if (prefix === undefined) return undefined
  return log
    .getMainFieldNames()
    .filter((name) => name.startsWith(prefix) && /^\[\d+\]$/.test(name.slice(prefix.length)))
}

/** A field's range in display units over what `range` was found in. */
const shownRange = (log: FlightLog, name: string, range: ValueRange | undefined): ValueRange =>
  range ? toDisplayRange(log, name, range) : { ...fallbackRange }

/**
 * The graphs that are drawn, fitted to the open log, and what the pilot does with their pens: hide
 * them, choose one for the analyser, point at one.
 */
export class GraphConfig {
  static readonly PALETTE = palette
  static readonly getExampleGraphConfigs = getExampleGraphConfigs
  static readonly getDefaultCurveForField = getDefaultCurveForField
  static readonly getDefaultSmoothingForField = getDefaultSmoothingForField

  /** The display name of the pen whose spectrum is shown. */
  selectedFieldName: string | null = null
  selectedGraphIndex = 0
  selectedFieldIndex = 0
  /** The pen that the pilot points at in the legend. */
  highlightGraphIndex: number | null = null
  highlightFieldIndex: number | null = null

  private readonly listeners = new Set<(config: GraphConfig) => void>()
  private readonly hidden = new Set<string>()
  private redraws = true

  constructor(private graphs: GraphEntry[] = []) {}

  /** Brings a stored list of graphs up to date; false when nothing was stored that can be drawn. */
  static load(stored: unknown): GraphEntry[] | false {
    if (!Array.isArray(stored) || !isDrawable(stored)) return false
    return readGraphs(stored).map((graph) => ({
      ...graph,
      fields: graph.fields.map((pen) => ({
        ...pen,
        name: pen.name.replace(/^gyroData/, 'gyroADC'),
      })),
    }))
  }

  static getMinMaxForFieldDuringAllTimeInterval(log: FlightLog, name: string): ValueRange {
    return shownRange(log, name, log.getMinMaxForFieldDuringAllTime(name))
  }

  static getMinMaxForFieldDuringWindowTimeInterval(
    log: FlightLog,
    grapher: Pick<Grapher, 'getWindowCenterTime' | 'getWindowWidthTime'>,
    name: string,
  ): ValueRange {
    const centre = grapher.getWindowCenterTime()
    const half = grapher.getWindowWidthTime() / 2
    const range = log.getMinMaxForFieldDuringTimeInterval(name, centre - half, centre + half)
    return shownRange(log, name, range)
  }

  static getMinMaxForFieldDuringMarkedInterval(
    log: FlightLog,
    grapher: Pick<Grapher, 'getMarkedInTime' | 'getMarkedOutTime'>,
    name: string,
  ): ValueRange {
    const start = grapher.getMarkedInTime() ?? log.getMinTime()
    const end = grapher.getMarkedOutTime() ?? log.getMaxTime()
    return shownRange(log, name, log.getMinMaxForFieldDuringTimeInterval(name, start, end))
  }

  getGraphs(): GraphEntry[] {
    return this.graphs
  }

  setGraphs(graphs: GraphEntry[]) {
    this.graphs = graphs
    this.hidden.clear()
    if (this.redraws) for (const listener of this.listeners) listener(this)
  }

  /** Whether the listeners hear of new graphs. */
  setRedrawChart(redraws: boolean) {
    this.redraws = redraws
  }

  /** Gives what takes the listener back. */
  addListener(listener: (config: GraphConfig) => void): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  /** The fields of a log that the name of a pen stands for. */
  findFields(log: FlightLog, name: string): string[] {
    const isKnown = log.getMainFieldIndexByName(name) !== undefined
    return findFamily(log, name) ?? (isKnown ? [name] : [])
  }

  /** The pens that a stored one stands for in a log: none when the log lacks its field. */
  extendFields(log: FlightLog, pen: Pen): Pen[] {
    const family = findFamily(log, pen.name)
    const context = getDebugContext(log.getSysConfig())
    return this.findFields(log, pen.name).map((name, place) => {
      const friendlyName = fieldNameToFriendly(name, context)
      if (!family) return fillPenDefaults(log, { ...pen, friendlyName })
      const color = pen.color === -1 ? paletteColour(place) : undefined
      return fillPenDefaults(log, { ...pen, name, friendlyName, color }, true)
    })
  }

  /** Shows a stored list of graphs as far as a log has their fields. */
  adaptGraphs(log: FlightLog, stored: unknown) {
    this.setGraphs(
      readGraphs(stored).map((graph) => ({
        ...graph,
        fields: graph.fields
          .flatMap((pen) => this.extendFields(log, pen))
          .map((pen, place) => ({
            ...pen,
            color: typeof pen.color === 'string' ? pen.color : paletteColour(place),
          })),
      })),
    )
  }

  toggleGraphField(graphIndex: number, fieldIndex: number) {
    const pen = `${graphIndex}:${fieldIndex}`
    if (!this.hidden.delete(pen)) this.hidden.add(pen)
  }

  isGraphFieldHidden(graphIndex: number, fieldIndex: number): boolean {
    return this.hidden.has(`${graphIndex}:${fieldIndex}`)
  }
}
