/*
 * Builds two fixed lists of workspaces from small factories. A style function chooses smoothing,
 * range and power by field name, makeGraphs turns it into a graph builder, and that builder makes
 * one pen for each name. It all runs once, when the module loads, so a graph kept in a constant is
 * one object shared by several workspaces, and a change made to it in place would show in each of
 * them.
 */
import { paletteColour } from '@/logviewer/graphs/graphConfig'
import { numbered } from '@/logviewer/model/frame'
import type { GraphEntry, Pen } from '@/logviewer/stores/graphObjects'
import type { Workspace, WorkspaceList } from '@/logviewer/stores/workspace'

interface PenStyle {
  power?: number
  /** In microseconds. */
  smoothing: number
  /** A number for as much on both sides of 0; the field's own range when absent. */
  range?: number | readonly [min: number, max: number]
}

/** How the pens of a set are drawn, by their field. */
type Styles = (name: string) => PenStyle

const motors = numbered('motor', 4)
const gyroAndSetpoint = (axis: number) => [`gyroADC[${axis}]`, `rcCommands[${axis}]`]
/**
 * One field for each letter, in the order of the letters: terms(2, 'PIF') gives axisP[2], axisI[2]
 * and axisF[2].
 */
const terms = (axis: number, letters = 'PIDF') =>
  Array.from(letters, (letter) => `axis${letter}[${axis}]`)

/**
 * The place in the list of names picks the colour, so reordering the names of a graph recolours
 * its pens.
 */
function makePen(name: string, place: number, style: PenStyle, isWatched: boolean): Pen {
  const { power = 1, smoothing, range } = style
  // The number 50 becomes -50 to 50, while a pair such as 0 to 100 is taken as it is. Without a
  // range both bounds stay undefined. The next line compares with undefined because 0 is a valid
  // bound.
  const [min, max] = typeof range === 'number' ? [-range, range] : (range ?? [])
  const MinMax = min === undefined || max === undefined ? undefined : { min, max }
  return {
    name,
    smoothing,
    curve: { power, MinMax },
    default: { smoothing, power, MinMax },
    color: paletteColour(place),
    lineWidth: isWatched ? 2 : 1,
  }
}

/**
 * The style is spread after the range of the graph, so a range from the style wins. In a graph of
 * range 50, gyroADC[0] has none in its style and gets -50 to 50, while a motor would keep 0 to
 * 100. A style must leave the key out when it has no range, since an undefined one would also
 * override that of the graph.
 */
const makeGraphs =
  (styles: Styles) =>
  (
    label: string,
    names: string[],
    range?: PenStyle['range'],
    watched: string[] = [],
  ): GraphEntry => ({
    label,
    height: 1,
    fields: names.map((name, place) =>
      makePen(name, place, { range, ...styles(name) }, watched.includes(name)),
    ),
  })

const workspace = (title: string, ...graphConfig: GraphEntry[]): Workspace => ({
  title,
  graphConfig,
})

// The first set: ranges that fit most flights, so that two of them can be compared.
const graph = makeGraphs((name) => {
  if (name.startsWith('motor')) return { smoothing: 2000, range: [0, 100] }
  // The next two names differ by one letter but have different scales: 0 to 100 here, 1000 to 2000
  // for rcCommand[3].
  if (name === 'rcCommands[3]') return { smoothing: 0, range: [0, 100] }
  if (name === 'rcCommand[3]') return { smoothing: 0, range: [1000, 2000] }
  // A name with a digit from 0 to 3 gets -804 to 804, the other debug fields a pair of zeros,
  // which still counts as a range.
  if (name.startsWith('debug')) return { smoothing: 0, range: /[0-3]/.test(name) ? 804 : [0, 0] }
  if (name.startsWith('gyroUnfilt')) return { smoothing: 3000, range: 1000 }
  return { smoothing: /^(gyroADC|axis[PD])/.test(name) ? 2000 : 0 }
})
const motorGraph = graph('Motors', [...motors, 'rcCommands[3]'])
const debugGraph = graph('Debug', numbered('debug', 8))
/**
 * Six pens, two for each axis, of which the pair of the watched axis is drawn with width 2 instead
 * of 1.
 */
const allGyros = (label: string, range: number, watchedAxis: number) =>
  graph(label, [0, 1, 2].flatMap(gyroAndSetpoint), range, gyroAndSetpoint(watchedAxis))

/**
 * The order counts: replaceWorkspaces shows slot 1 unless told otherwise, which is 'Roll Std' here
 * and 'Overview' in the other set. Before replacing all workspaces, the stored list is compared
 * with both sets as JSON, so a list stored before a change to its set counts as the pilot's own.
 */
const marrowick: WorkspaceList = [
  workspace(
    'All Zoom',
    graph('GyroVSet Roll 50', gyroAndSetpoint(0), 50),
    graph('PIDs Roll 10', terms(0), 10),
    graph('GyroVSet Pitch 50', gyroAndSetpoint(1), 50),
    graph('PIDs pitch 10', terms(1), 10),
    graph('Gyro v Set Yaw 50', gyroAndSetpoint(2), 50),
    graph('PID Yaw 10', terms(2, 'PIF'), 10),
    { ...motorGraph, label: 'Motors + Throttle' },
  ),
  workspace(
    'Roll Std',
    motorGraph,
    allGyros('GyroVSet 1000', 1000, 0),
    graph('PIDs Roll 50', terms(0), 50),
  ),
  workspace(
    'Pitch Std',
    motorGraph,
    allGyros('GyroVSet 1000', 1000, 1),
    graph('PIDs Pitch 50', terms(1), 50),
  ),
  workspace(
    'Yaw Std',
    motorGraph,
    allGyros('GyroVSet 1000', 1000, 2),
    graph('PIDs Yaw 50', ['axisP[2]', 'axisI[2]', 'axisF[1]'], 100),
  ),
  workspace(
    'Roll Zoom',
    graph('Motors', [...motors, 'rcCommands[3]', 'rcCommand[3]']),
    allGyros('GyroVSet 500', 500, 0),
    graph('PIDs Roll 20', terms(0), 20),
  ),
  workspace(
    'Pitch 200%',
    motorGraph,
    allGyros('GyroVSet 500', 500, 1),
    graph('PIDs Pitch 20', terms(1), 20),
  ),
  workspace(
    'Yaw 300%',
    motorGraph,
    allGyros('GyroVSet 500', 500, 2),
    graph('PIDs Yaw 20', terms(2, 'PIF'), 20),
  ),
  workspace('Scratch', debugGraph),
  workspace(
    'Scratch2',
    motorGraph,
    graph('Unfiltered Gyros', numbered('gyroUnfilt', 3)),
    debugGraph,
  ),
  workspace(
    'All Std',
    graph('GyroVSet Roll', gyroAndSetpoint(0), 1000),
    graph('PIDs Roll 50', terms(0), 50),
    graph('GyroVSet Pitch 1000', gyroAndSetpoint(1), 1000),
    graph('PIDs pitch 50', terms(1), 50),
    graph('GyroVSet Yaw 1000', gyroAndSetpoint(2), 1000),
    graph('PID Yaw 1000%', terms(2, 'PIF'), 50),
    motorGraph,
  ),
]

// The second set: every field over its own range, small values drawn larger.
const wide = makeGraphs((name) => {
  // Motors keep the default power of 1; the other fields get 0.3.
  if (name.startsWith('motor')) return { smoothing: 5000 }
  return { smoothing: name.startsWith('rcCommands') ? 0 : 3000, power: 0.3 }
})
/** For the look at single steps of the sticks: straight lines, smoothed more. */
const step = (smoothing = 5000) => makeGraphs(() => ({ smoothing }))
const wideMotors = wide('Motors', motors)
/**
 * Three graphs for one axis: its terms with gyro and setpoint, its sum against the gyro, and the
 * shared motors. Leaving out the smoothing passes undefined on, so that step falls back to 5000.
 */
const steps = (axis: number, label: string, smoothing?: number) => [
  step(smoothing)(label, [...terms(axis, 'PID'), ...gyroAndSetpoint(axis)]),
  step(smoothing)('Custom graph', [`axisSum[${axis}]`, `gyroADC[${axis}]`]),
  wideMotors,
]

const kettlewing: WorkspaceList = [
  workspace(
    'Kiss Step',
    ...['Roll', 'Pitch', 'Yaw'].map((label, axis) => step()(label, gyroAndSetpoint(axis))),
  ),
  workspace(
    'Overview',
    wide('Raw Gyro', ['gyroUnfilt[all]']),
    wide('Gyros', numbered('gyroADC', 3)),
    wide('P Term', numbered('axisP', 3)),
    wide('D Term', numbered('axisD', 2)),
    wide('PIDsums', numbered('axisSum', 3)),
    wide('eRPM', []),
    wideMotors,
  ),
  workspace('Roll', wide('Custom graph', ['rcCommands[0]', 'gyroADC[0]', ...terms(0)])),
  workspace(
    'Pitch',
    wide('Error + P/D Pitch', ['rcCommands[1]', 'gyroADC[1]', ...terms(1)]),
    wideMotors,
  ),
  workspace(
    'Yaw',
    wide('Custom graph', ['rcCommands[2]', 'gyroADC[2]', ...terms(2, 'PIF')]),
    wide('Motors', ['motor[all]']),
  ),
  workspace('GyroSetpoint', wide('Roll', gyroAndSetpoint(0)), wide('Pitch', gyroAndSetpoint(1))),
  workspace(
    'Debug Plots',
    wide('Gyro + PID roll', ['debug[0]']),
    wide('Debug', ['debug[1]']),
    wide('Yaw', ['debug[2]']),
    wide('Motors', ['motor[all]']),
  ),
  workspace('Kiss Yaw', ...steps(2, 'Gyro + PID roll')),
  workspace('Kiss Pitch', ...steps(1, 'Gyro + PID Pitch')),
  workspace('Kiss Roll', ...steps(0, 'Gyro + PID roll', 2000)),
]

/** Ten workspaces each; the first set is there when the pilot has none of his own. */
export const builtInWorkspaces = { marrowick, kettlewing }
