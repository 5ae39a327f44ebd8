import type { GraphEntry, Pen } from '@/logviewer/stores/graphObjects'
import { clampValue } from '@/logviewer/model/utilities'
import { escapeHtml } from '@/shell/utilities'

/**
 * What wheel and middle button do to the pens on show. Each edit gives the notice for it, or nothing
 * when there was nothing to do.
 */

type Edit = (
  graphs: readonly GraphEntry[],
  graphIndex: number,
  penIndex: number | null,
  upwards: boolean,
) => string | undefined

function findPens(graphs: readonly GraphEntry[], graphIndex: number, penIndex: number | null) {
  const pens = graphs[graphIndex]?.fields ?? []
  return penIndex === null ? pens : pens.slice(penIndex, penIndex + 1)
}

const powerOf = ({ curve }: Pen) => curve?.power ?? 1

/** How far the smoothing moves from a value, in microseconds. */
const smoothingStep = (value: number) =>
  value < 10_000 ? 1000 : value < 100_000 ? 10_000 : 100_000

/** The next round value above, or below. */
export function stepSmoothing(value: number, upwards: boolean): number {
  const size = smoothingStep(upwards ? value : value - 1)
  const next = upwards
    ? Math.floor(value / size) * size + size
    : Math.ceil(value / size) * size - size
  return clampValue(next, 0, 1_000_000)
}

/** An edit of every pen concerned, which keeps what it was before for a restore. */
const wheelEdit =
  (
    title: (upwards: boolean) => string,
    edit: (pen: Pen, upwards: boolean) => void,
    describe: (pen: Pen) => string = () => '',
  ): Edit =>
  (graphs, graphIndex, penIndex, upwards) => {
    const pens = findPens(graphs, graphIndex, penIndex)
    if (pens.length === 0) return undefined
    const lines = pens.map((pen) => {
      pen.default ??= { smoothing: pen.smoothing ?? 0, power: powerOf(pen) }
      edit(pen, upwards)
      return `${escapeHtml(pen.friendlyName ?? pen.name)}${describe(pen)}<br>`
    })
    return title(upwards) + lines.join('')
  }

export const zoomPenRange = wheelEdit(
  (upwards) => `<h4></h4>${upwards ? 'Zoom out:' : 'Zoom in:'}<br>`,
  (pen, upwards) => {
    const { min = 0, max = 0 } = pen.curve?.MinMax ?? {}
    const middle = (min + max) / 2
    const half = ((max - min) / 2) * (upwards ? 1.05 : 1 / 1.05)
    pen.curve = { ...pen.curve, MinMax: { min: middle - half, max: middle + half } }
  },
)

export const stepPenExpo = wheelEdit(
  () => '<h4>Expo</h4>',
  (pen, upwards) => {
    // In whole steps, or twenty of them would not end at 1.
    const power = Math.round((powerOf(pen) + (upwards ? -0.05 : 0.05)) * 100) / 100
    pen.curve = { ...pen.curve, power: clampValue(power, 0.05, 1) }
  },
  (pen) => ` ${(powerOf(pen) * 100).toFixed(2)}%`,
)

export const stepPenSmoothing = wheelEdit(
  () => '<h4>Smoothing</h4>',
  (pen, upwards) => {
    pen.smoothing = stepSmoothing(pen.smoothing ?? 0, !upwards)
  },
  ({ smoothing = 0 }) => ` ${(smoothing / 100).toFixed(2)}%`,
)

/** Brings smoothing and expo back; the range stays. */
export function restorePenDefaults(
  graphs: readonly GraphEntry[],
  graphIndex: number,
  penIndex: number | null,
): string | undefined {
  const pens = findPens(graphs, graphIndex, penIndex).filter((pen) => pen.default)
  if (pens.length === 0) return undefined
  for (const pen of pens) {
    pen.smoothing = pen.default?.smoothing
    pen.curve = { ...pen.curve, power: pen.default?.power }
  }
  return `<h4>Restored defaults for ${penIndex === null ? 'all pens' : 'single pen'}</h4>`
}
