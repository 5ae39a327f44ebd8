/*
 * Turns a curve over frequency into CSV text and reads such text back into points. The exporter
 * starts a worker that answers with the writer's text, and both sides share one request type.
 * Writer and reader agree on the head line and on a single line break at the end.
 */
import { runExportWorker, type Done, type Failed } from '@/logviewer/exports/exportWorker'
import type { FrequencySpectrum, PowerDensity } from './spectrumData'

export interface SpectrumCsvOptions {
  columnDelimiter: string
}

export interface SpectrumExportRequest {
  fftOutput: ArrayLike<number>
  blackBoxRate: number
  opts: SpectrumCsvOptions
}

export interface Point {
  x: number
  y: number
}

/** Level or magnitude over frequency in hertz. */
export const toPoints = ({
  fftOutput,
  blackBoxRate,
}: Pick<SpectrumExportRequest, 'fftOutput' | 'blackBoxRate'>): Point[] =>
  Array.from(fftOutput, (y, bin) => ({ x: bin * ((0.5 * blackBoxRate) / fftOutput.length), y }))

/** Two columns under the heads x and y. */
export function writeSpectrumCsv(request: SpectrumExportRequest): string {
  const { columnDelimiter } = request.opts
  const lines = toPoints(request).map(({ x, y }) => x + columnDelimiter + y)
  // The empty last item ends the text with a line break; the reader drops the empty line that this
  // leaves.
  return [`x${columnDelimiter}y`, ...lines, ''].join('\n')
}

/** Curves of such a file; numbers that cannot be read are NaN. */
export function readSpectrumCsv(text: string): Point[] {
  const [heads = [], ...lines] = text.split('\n').map((line) => line.split(','))
  if (lines.at(-1)?.join() === '') lines.pop()
  // Trimming lets a carriage return after the y pass. An empty text has one empty head and fails
  // here.
  if (heads.map((name) => name.trim()).join() !== 'x,y')
    throw new SyntaxError('Wrong curves CSV data format')
  return lines.map(([x, y], line) => {
    if (x === undefined || y === undefined)
      throw new SyntaxError(`Line ${line + 2} has no second number`)
    return { x: Number.parseFloat(x), y: Number.parseFloat(y) }
  })
}

export const createSpectrumExporter = (
  { fftOutput, blackBoxRate }: FrequencySpectrum | PowerDensity,
  opts: Partial<SpectrumCsvOptions> = {},
) => ({
  /** Writes the file's text beside the page, which goes on meanwhile. */
  dump(onDone: Done, onError?: Failed) {
    const worker = new Worker(new URL('./spectrum-export-worker.ts', import.meta.url), {
      type: 'module',
    })
    const request: SpectrumExportRequest = {
      fftOutput,
      blackBoxRate,
      opts: { columnDelimiter: ',', ...opts },
    }
    runExportWorker(worker, request, onDone, onError)
  },
})
