/*
 * Turns the frame at the playhead into the texts of the value table, statistics table, legend and
 * status line, and writes them to the stores. refreshFieldTables is the entry point and does the
 * work only for the parts that are in view. Statistics are the slow part: the first request starts
 * a reading of the whole log in the background, shows an empty table meanwhile and fills it when
 * the reading ends. Later calls format the kept numbers again.
 */
import { getDebugContext } from '@/logviewer/fields/debugFields'
import { fieldNameToFriendly } from '@/logviewer/fields/fieldNames'
import { decodeFieldToFriendly } from '@/logviewer/fields/fieldPresenter'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { getFrameValue, type Frame } from '@/logviewer/model/frame'
import { formatLogTime } from '@/logviewer/model/utilities'
import { useAppStore } from '@/logviewer/stores/app'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useGraphStore } from '@/logviewer/stores/graph'
import type { Pen } from '@/logviewer/stores/graphObjects'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { computeFieldStats, type FieldStatistics } from './fieldStats'

/** A value as the log holds it. */
export function formatRawValue(value: number | null | undefined): string | number {
  if (value == null) return '(absent)'
  // Whole numbers stay numbers, others become text: 3 gives 3, and 3.14159 gives '3.14'.
  return Number.isInteger(value) ? value : value.toFixed(2)
}

const nameOf = (log: FlightLog, field: string) =>
  fieldNameToFriendly(field, getDebugContext(log.getSysConfig()))

const listValues = (log: FlightLog, frame: Frame) =>
  log.getMainFieldNames().map((field, index) => {
    // The position of a name in the list is also the position of its value in the frame.
    const value = getFrameValue(frame, index)
    return {
      name: nameOf(log, field),
      raw: formatRawValue(value),
      decoded: decodeFieldToFriendly(log, field, value),
    }
  })

function listStatistics(log: FlightLog, statistics: readonly FieldStatistics[]) {
  const both = (field: string, value: number) =>
    `${decodeFieldToFriendly(log, field, value)} (${formatRawValue(value)})`
  return statistics.map(({ name, min, max, mean }) => ({
    name: nameOf(log, name),
    min: both(name, min),
    max: both(name, max),
    mean: both(name, mean),
  }))
}

/** By log; empty while they are computed, for which the whole log is read. */
const measured = new WeakMap<FlightLog, FieldStatistics[]>()

async function measure(log: FlightLog) {
  // Set before the first await, so that refreshes during the reading find an entry and do not
  // start another one.
  measured.set(log, [])
  try {
    measured.set(log, await computeFieldStats(log))
    // Another log may be open by now, and its table must not be overwritten with these numbers.
    if (useBlackboxLogStore().flightLog === log) showStatistics(log)
  } catch (error) {
    console.error('No statistics:', error)
  }
}

/** Written anew each time, since the pilot may have chosen other units. */
function showStatistics(log: FlightLog) {
  // Not awaited: measure has stored its empty list by the time it returns, so the next line finds
  // one.
  if (!measured.has(log)) void measure(log)
  useBlackboxLogStore().fieldStats = listStatistics(log, measured.get(log) ?? [])
}

/** How a pen is set, as short as the legend has room for. */
const describePen = ({ curve, smoothing = 0 }: Pen) =>
  `Z100 E${((curve?.power ?? 1) * 100).toFixed(0)} S${(smoothing / 100).toFixed(0)}`

function listLegendValues(log: FlightLog, frame: Frame) {
  const { legendUnits } = useSettingsStore().userSettings
  const pens =
    useGraphStore()
      .activeGraphConfig?.getGraphs()
      .flatMap(({ fields }) => fields) ?? []
  // Keyed by field name, so of two pens for the same field the later one stays.
  return Object.fromEntries(
    pens.map((pen) => {
      const value = getFrameValue(frame, log.getMainFieldIndexByName(pen.name))
      const plain = value == null || Number.isInteger(value) ? value : value.toFixed(2)
      const shown = legendUnits ? decodeFieldToFriendly(log, pen.name, value) : plain
      return [pen.name, { value: shown ?? '', settings: describePen(pen) }]
    }),
  )
}

/**
 * Takes microseconds: 20000 gives 'Marker Offset 00:00.020ms 50Hz', the rate being that of a
 * period as long as the offset.
 */
function describeMarker(sinceMarker: number): string {
  const text = `Marker Offset ${formatLogTime(sinceMarker / 1000, true)}ms`
  // The marker itself is no period.
  return sinceMarker === 0 ? text : `${text} ${(1_000_000 / sinceMarker).toFixed(0)}Hz`
}

/** Writes what tables, legend and status texts say of the playhead. */
export function refreshFieldTables() {
  const log = useBlackboxLogStore()
  const graph = useGraphStore()
  const app = useAppStore()
  const { flightLog, currentBlackboxTime: time } = log
  const frame = flightLog?.getSmoothedFrameAtTime(time)
  // Without a log or a frame at this time, the texts written earlier stay.
  if (!flightLog || !frame) return
  if (graph.hasTableOverlay) {
    log.fieldValues = listValues(flightLog, frame)
    showStatistics(flightLog)
  }
  const flags = getFrameValue(frame, flightLog.getMainFieldIndexByName('flightModeFlags'))
  app.statusFlightMode = decodeFieldToFriendly(flightLog, 'flightModeFlags', flags)
  // Counted from the start of the log, and divided because formatLogTime takes milliseconds.
  app.graphTimeDisplay = formatLogTime((time - flightLog.getMinTime()) / 1000, true)
  if (graph.hasMarker) app.statusMarkerOffset = describeMarker(time - graph.markerTime)
  if (graph.legendVisible) graph.legendValues = listLegendValues(flightLog, frame)
}
