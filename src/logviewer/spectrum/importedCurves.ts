/*
 * Holds up to six named curves together with the bounds that enclose them. Curves from files and
 * from direct callers both enter through addCurve, and each change of the list ends in one private
 * method that swaps the array, recomputes the bounds and then notifies the owner. The list is
 * replaced and not altered in place, so an array handed out earlier keeps its contents.
 */
import { readSpectrumCsv, type Point } from './spectrumCsv'

const maxCurves = 6

interface Bounds {
  minX: number
  maxX: number
  minY: number
  maxY: number
}

export interface ComparisonCurve {
  name: string
  points: readonly Point[]
  range: Bounds
}

/** Wider than any curve, the wrong way round. */
const noBounds = (): Bounds => ({
  minX: Number.MAX_VALUE,
  maxX: -Number.MAX_VALUE,
  minY: Number.MAX_VALUE,
  maxY: -Number.MAX_VALUE,
})

/**
 * One bad coordinate is enough to leave out the whole point.
 */
export const isDrawable = ({ x, y }: Point) => Number.isFinite(x) && Number.isFinite(y)

function widen(bounds: Bounds, { minX, maxX, minY, maxY }: Bounds): Bounds {
  return {
    minX: Math.min(bounds.minX, minX),
    maxX: Math.max(bounds.maxX, maxX),
    minY: Math.min(bounds.minY, minY),
    maxY: Math.max(bounds.maxY, maxY),
  }
}

/**
 * Without a drawable point this stays at the inverted bounds, which change nothing when others are
 * widened by them.
 */
const findBounds = (points: readonly Point[]): Bounds =>
  points
    .filter(isDrawable)
    .reduce((bounds, { x, y }) => widen(bounds, { minX: x, maxX: x, minY: y, maxY: y }), noBounds())

const toCurve = (points: readonly Point[], name: string): ComparisonCurve => ({
  name,
  points,
  range: findBounds(points),
})

/** Curves that lie over a spectrum for comparison, from files or from other fields of the log. */
export class ImportedCurves {
  /** Over all curves. */
  bounds = noBounds()
  private curves: ComparisonCurve[] = []

  constructor(private readonly onChange: () => void) {}

  getCurves(): readonly ComparisonCurve[] {
    return this.curves
  }

  isFull(): boolean {
    return this.curves.length === maxCurves
  }

  isEmpty(): boolean {
    return this.curves.length === 0
  }

  isNewCurve(name: string): boolean {
    return !this.curves.some((curve) => curve.name === name)
  }

  /** Takes as many files as there is room for; each is shown as soon as it was read. */
  importCurvesFromCSV(files: Iterable<File>) {
    // Files beyond the free places are dropped without a message. The room is counted before
    // reading starts, so addCurve checks it again for each file.
    const taken = [...files].slice(0, maxCurves - this.curves.length)
    return Promise.all(taken.map((file) => this.importFile(file)))
  }

  /**
   * Handles its own failures, so one bad file neither rejects the shared promise nor holds up the
   * others.
   */
  private async importFile(file: File) {
    let text: string
    try {
      text = await file.text()
    } catch (error) {
      console.warn(`${file.name} cannot be read:`, error)
      return
    }
    try {
      this.addCurve(readSpectrumCsv(text), file.name.split('.', 1).join())
    } catch (error) {
      alert(`Curves data import error: ${error instanceof Error ? error.message : String(error)}`)
    }
  }

  addCurve(points: readonly Point[], name: string) {
    // Does not look for a curve of the same name; isNewCurve lets the caller ask first.
    if (!this.isFull()) this.change([...this.curves, toCurve(points, name)])
  }

  /** Gives the curve of this name, where there is one, other points. */
  renewCurve(points: readonly Point[], name: string) {
    this.spliceCurve(name, toCurve(points, name))
  }

  removeCurve(name: string) {
    this.spliceCurve(name)
  }

  /**
   * Without a successor the curve is removed; with one it is replaced in its place, so the colour,
   * which goes by index, stays the same. An unknown name triggers no notification.
   */
  private spliceCurve(name: string, ...successor: ComparisonCurve[]) {
    const place = this.curves.findIndex((curve) => curve.name === name)
    if (place >= 0) this.change(this.curves.toSpliced(place, 1, ...successor))
  }

  removeAllCurves() {
    this.change([])
  }

  private change(curves: ComparisonCurve[]) {
    this.curves = curves
    // Starting again from the inverted bounds lets them shrink when a curve goes. This must
    // precede onChange, whose listener may read them.
    this.bounds = curves.reduce((bounds, { range }) => widen(bounds, range), noBounds())
    this.onChange()
  }
}
