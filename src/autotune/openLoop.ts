import { degrees, type TransferFunction } from './transferFunction'

/** What the controller and the craft do together when nothing is fed back. */
export interface OpenLoop {
  /** A plain ratio; NaN where the chirp says too little. */
  magnitude: Float64Array
  /** Degrees, without jumps; NaN where the magnitude is. */
  phase: Float64Array
  /** The first bin that was looked at. */
  startIndex: number
}

export interface LoopSummary {
  bandwidthHz: number
  resonantPeakDb: number
  maxAchievablePhaseMarginDeg: number
  openLoopCrossoverHz: number
  phaseMarginDeg: number
  /** Where the open loop keeps the wanted margin. */
  targetCrossoverHz: number
  /** The factor that moves the crossover there. */
  gainToTarget: number
  lowFreqErrorDb: number
  noiseFloorHz: number
  /** From 0 to 1. */
  meanCoherence: number
  loopDelayMs: number
  targetPhaseMarginDeg: number
}

/** From this coherence on a bin says something of the open loop. */
export const openLoopCoherence = 0.5
/** The same of the closed loop, which is the measured one. */
export const closedLoopCoherence = 0.3

export function closedToOpenLoop({
  frequencies,
  coherence,
  hReal,
  hImag,
}: TransferFunction): OpenLoop {
  const magnitude = new Float64Array(frequencies.length).fill(NaN)
  const phase = new Float64Array(frequencies.length).fill(NaN)
  const startIndex = Math.max(
    0,
    frequencies.findIndex((hz, b) => b > 0 && hz >= 2),
  )
  let offset = 0
  let previous = NaN
  for (let b = startIndex; b < frequencies.length; b++) {
    if (!((coherence[b] ?? 0) >= openLoopCoherence)) continue
    const t = hReal[b] ?? 0
    const a = hImag[b] ?? 0
    const divisor = (1 - t) ** 2 + a ** 2
    if (!(divisor > 1e-12)) continue
    const re = (t - t * t - a * a) / divisor
    const im = a / divisor
    const raw = degrees(im, re)
    if (raw - previous > 180) offset -= 360
    else if (raw - previous < -180) offset += 360
    previous = raw
    magnitude[b] = Math.hypot(re, im)
    phase[b] = raw + offset
  }
  return { magnitude, phase, startIndex }
}

const between = (from = NaN, to = NaN, part: number) => from + part * (to - from)

/** Gives what another curve has where this one falls through a level. */
type Fall = (values: Float64Array) => number

/** The places where a curve falls through a level between two bins that count. */
function findFalls(
  curve: Float64Array,
  level: number,
  coherence: Float64Array,
  { from, gate }: { from: number; gate: number },
): Fall[] {
  const falls: Fall[] = []
  for (let b = from; b < curve.length; b++) {
    const before = curve[b - 1] ?? NaN
    const behind = curve[b] ?? NaN
    if (!((coherence[b - 1] ?? 0) >= gate && (coherence[b] ?? 0) >= gate)) continue
    if (before > level && behind <= level) {
      const part = (level - before) / (behind - before)
      falls.push((values) => between(values[b - 1], values[b], part))
    }
  }
  return falls
}

/**
 * How many degrees of a phase are whole turns. One noisy bin at the start is enough to add one to all
 * behind it. Where a craft's loop crosses, it has some -90 degrees and what its delays take.
 */
const wholeTurns = (phase = NaN) => 360 * Math.round((phase + 90) / 360) || 0

export function summarizeLoop(
  transfer: TransferFunction,
  open: OpenLoop,
  targetPhaseMarginDeg: number,
): LoopSummary {
  const { frequencies, magnitude, coherence } = transfer
  const bins = Array.from(frequencies, (hz, b) => ({
    hz,
    db: magnitude[b] ?? NaN,
    phase: open.phase[b] ?? NaN,
    coherence: coherence[b] || 0,
  }))
  const mean = (values: number[]) =>
    values.length > 0 ? values.reduce((sum, value) => sum + value, 0) / values.length : 0
  const within = (from: number, to: number) => bins.filter(({ hz }) => hz >= from && hz <= to)

  const [bandwidth] = findFalls(magnitude, -3, coherence, { from: 1, gate: closedLoopCoherence })
  const inOpenLoop = { from: open.startIndex + 1, gate: openLoopCoherence }
  const [crossover] = findFalls(open.magnitude, 1, coherence, inOpenLoop)
  const turns = wholeTurns(crossover?.(open.phase) ?? open.phase.find((phase) => !isNaN(phase)))
  // Wind can push the phase through the level at low frequencies as well, where only a much lower
  // gain would cross. What the smallest change of the gain reaches is what the pilot wants.
  const change = (fall: Fall) => Math.abs(Math.log(fall(open.magnitude)))
  const [target] = findFalls(
    open.phase,
    targetPhaseMarginDeg - 180 + turns,
    coherence,
    inOpenLoop,
  ).sort((a, b) => change(a) - change(b))
  const targetMagnitude = target?.(open.magnitude) ?? NaN
  const reachable = targetMagnitude > 1e-9
  const phases = bins
    .slice(open.startIndex)
    .filter(({ coherence, phase }) => coherence >= openLoopCoherence && !isNaN(phase))

  return {
    bandwidthHz: bandwidth?.(frequencies) ?? NaN,
    resonantPeakDb: peakDb(magnitude, transfer),
    maxAchievablePhaseMarginDeg:
      phases.length > 0 ? 180 - turns + Math.max(...phases.map(({ phase }) => phase)) : NaN,
    openLoopCrossoverHz: crossover?.(frequencies) ?? NaN,
    phaseMarginDeg: 180 - turns + (crossover?.(open.phase) ?? NaN),
    targetCrossoverHz: reachable ? (target?.(frequencies) ?? NaN) : NaN,
    gainToTarget: reachable ? 1 / targetMagnitude : NaN,
    lowFreqErrorDb: mean(
      within(2, 10)
        .filter(({ coherence }) => coherence > closedLoopCoherence)
        .map(({ db }) => db),
    ),
    noiseFloorHz: findNoiseFloor(transfer),
    meanCoherence: mean(within(5, 100).map(({ coherence }) => coherence)),
    loopDelayMs: (-slope(phases.filter(({ hz }) => hz >= 20 && hz <= 140)) / 360) * 1000,
    targetPhaseMarginDeg,
  }
}

/** The highest point of a curve below 500 Hz, where the closed loop was measured well enough. */
export function peakDb(curve: Float64Array, { frequencies, coherence }: TransferFunction): number {
  return curve.reduce((highest, db, b) => {
    const hz = frequencies[b] ?? 0
    const counts = hz > 0 && hz < 500 && (coherence[b] ?? 0) >= closedLoopCoherence
    return counts && db > highest ? db : highest
  }, -Infinity)
}

/** Where the chirp sinks into the noise: the first incoherent bin above 20 Hz behind coherent ones. */
function findNoiseFloor({ frequencies, coherence }: TransferFunction): number {
  const first = coherence.findIndex((value, b) => b > 0 && value >= openLoopCoherence)
  if (first === -1) return NaN
  const end = coherence.findIndex(
    (value, b) => b > first && value < openLoopCoherence && (frequencies[b] ?? 0) > 20,
  )
  // -1, when it never sinks while the chirp lasts, is the last bin.
  return frequencies.at(end) ?? NaN
}

/** Degrees per Hz of the straight line through the points; NaN for fewer than five. */
function slope(points: { hz: number; phase: number }[]): number {
  const n = points.length
  if (n < 5) return NaN
  const sum = (value: (point: { hz: number; phase: number }) => number) =>
    points.reduce((total, point) => total + value(point), 0)
  const hz = sum((point) => point.hz)
  const divisor = n * sum((point) => point.hz ** 2) - hz ** 2
  if (Math.abs(divisor) < 1e-12) return NaN
  return (n * sum((point) => point.hz * point.phase) - hz * sum((point) => point.phase)) / divisor
}
