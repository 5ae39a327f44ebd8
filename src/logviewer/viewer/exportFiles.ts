/*
 * Writes a log as CSV or GPX, or a spectrum as CSV, into a file that the pilot picks. Each export
 * passes through one function that admits a single export at a time and clears the shared state
 * when it ends, however it ends. A log's frames are gathered into blocks of numbers, a worker
 * turns each block into text, and that text is appended before the next block is asked for. This
 * keeps the order of the frames and never needs the whole text in memory.
 */
import { openTextWorker } from '@/logviewer/exports/exportWorker'
import { csvHead, gpxEnd, gpxFields, gpxHead, type FrameBlock } from '@/logviewer/exports/logTexts'
import type { FlightLog } from '@/logviewer/model/flightLog'
import { readWholeLog } from '@/logviewer/model/wholeLog'
import { findAnalyser } from '@/logviewer/spectrum/analyserController'
import { useAppStore } from '@/logviewer/stores/app'
import { tellFailure } from '@/logviewer/stores/failures'
import { fileAccess, unlessClosed } from '@/shell/files'
import { showNotice } from './notice'

type Kind = 'csv' | 'gpx'
type Append = (text: string) => Promise<unknown>

/** The log's name with another ending. */
export const exportFileName = (logFileName: string, extension: Kind) =>
  `${(logFileName || 'log').replace(/\.[^./\\]+$/, '')}.${extension}`

/** The export that runs. There is one at a time. */
let running: AbortController | undefined
export const cancelExport = () => running?.abort()

/** Has a text written piece by piece into a file of the pilot's, and tells him how that ended. */
export async function saveExportFile(
  kind: Kind,
  suggestedName: string,
  write: (append: Append) => Promise<unknown>,
): Promise<void> {
  // No wait lies between this check and the new controller below, so two calls cannot both get
  // past it.
  if (running) return showNotice('Another export is still running')
  const app = useAppStore()
  const { signal } = (running = new AbortController())
  app.exporting = { kind, percent: 0 }
  try {
    await pickAndWrite(kind, suggestedName, write, signal)
  } finally {
    // Cleared also after a closed dialog or a failure, as otherwise each later export would be
    // turned away.
    running = undefined
    app.exporting = undefined
  }
}

async function pickAndWrite(
  kind: Kind,
  suggestedName: string,
  write: (append: Append) => Promise<unknown>,
  signal: AbortSignal,
) {
  const what = kind.toUpperCase()
  const tell = (text: string, error: unknown) => {
    console.error(text, error)
    tellFailure(`${text}\n${error instanceof Error ? error.message : String(error)}`)
  }
  const picking = fileAccess.pickSaveFile(
    suggestedName,
    `${what} file`,
    `.${kind}`,
    'blackbox-export-file',
  )
  // A failed dialog is told here and then yields undefined, the same as a closed one, which ends
  // the export in silence.
  const file = await unlessClosed(picking).catch((error: unknown) =>
    tell(`Failed to open save dialog for ${what} export:`, error),
  )
  if (!file) return
  const start = performance.now()
  try {
    const writer = await fileAccess.openFile(file)
    await write((text) => fileAccess.writeChunck(writer, text))
    // Not closed after a failure: what is there would pass for a whole file.
    await fileAccess.closeFile(writer)
    console.debug(`${what} export finished in ${(performance.now() - start) / 1000} secs`)
    showNotice(`${suggestedName} is saved`)
  } catch (error) {
    // A cancelled export arrives as a thrown error too. The signal tells the two apart, so that
    // the pilot's own wish is not reported as a failure.
    if (signal.aborted) showNotice(`${what} export cancelled`)
    else tell(`Failed to export ${what} file:`, error)
  }
}

/** So many numbers are turned into text at a time. */
const blockSize = 2 ** 20

/** Says how far the export has come, as long as the pilot wants it. */
function tellProgress(log: FlightLog, time = 0) {
  // Throws inside the block reader, which ends the loop in writeFrames, stops its worker and leads
  // to the notice in pickAndWrite.
  running?.signal.throwIfAborted()
  const app = useAppStore()
  // In a log from 2000000 to 12000000, a frame at 7000000 gives 0.5, shown as 50 %.
  const share = (time - log.getMinTime()) / (log.getMaxTime() - log.getMinTime())
  if (app.exporting) app.exporting = { ...app.exporting, percent: Math.floor(100 * share) }
}

/** The log's frames in blocks, with the columns at these places; -1 gives 0. */
async function* readBlocks(log: FlightLog, columns: readonly number[]): AsyncGenerator<FrameBlock> {
  const width = columns.length
  // Rounded down to whole frames, so that the fill count meets the limit exactly at the end of a
  // frame: 30 columns give 34952 frames, or 1048560 numbers. At least one frame always fits.
  const perBlock = Math.max(1, Math.floor(blockSize / width)) * width
  let values = new Float64Array(perBlock)
  let filled = 0
  for await (const { frames } of readWholeLog(log)) {
    for (const frame of frames) {
      // A field that the log lacks becomes 0, while a value missing from a single frame becomes
      // NaN.
      for (const column of columns) values[filled++] = column < 0 ? 0 : (frame[column] ?? NaN)
      if (filled < perBlock) continue
      tellProgress(log, frame[1])
      yield { values, width }
      // A new array each time, because the buffer of the block just yielded is handed on to the
      // worker.
      values = new Float64Array(perBlock)
      filled = 0
    }
  }
  // The last block is mostly not full. The copy holds only its filled part, so no zeros pass for
  // frames.
  if (filled > 0) yield { values: values.slice(0, filled), width }
}

async function writeFrames(
  worker: Worker,
  log: FlightLog,
  columns: readonly number[],
  append: Append,
  more: object = {},
) {
  const { ask, end } = openTextWorker(worker)
  try {
    for await (const block of readBlocks(log, columns)) {
      // The answer is awaited before the next block is read, so a slow disk or worker holds back
      // the reading as well.
      await append(await ask({ ...block, ...more }, [block.values.buffer]))
    }
  } finally {
    end()
  }
}

export const exportCsvFile = (log: FlightLog, logFileName: string) =>
  saveExportFile('csv', exportFileName(logFileName, 'csv'), async (append) => {
    const fieldNames = log.getMainFieldNames()
    await append(csvHead({ ...log.getSysConfig() }, fieldNames))
    const worker = new Worker(new URL('../exports/csv-export-worker.ts', import.meta.url), {
      type: 'module',
    })
    // The places 0, 1, 2 and so on, in the order of the names in the head, keep columns and titles
    // together.
    await writeFrames(worker, log, [...fieldNames.keys()], append)
  })

export const exportGpxFile = (log: FlightLog, logFileName: string) =>
  saveExportFile('gpx', exportFileName(logFileName, 'gpx'), async (append) => {
    const fieldNames = log.getMainFieldNames()
    const columns = gpxFields.map((name) => fieldNames.indexOf(name))
    // The first three fields are needed for a track. Without them the file gets only its head and
    // its end, and the log's start date does not matter.
    const hasTrack = !columns.slice(0, 3).includes(-1)
    const began = Date.parse(String(log.getSysConfig()['Log start datetime']))
    if (hasTrack && isNaN(began)) throw new Error('The log does not say when it began')
    await append(gpxHead)
    const worker = new Worker(new URL('../exports/gpx-export-worker.ts', import.meta.url), {
      type: 'module',
    })
    // Log times are divided by 1000 to give milliseconds. If the log begins at 5000000, this is
    // the start date less 5000, and adding 5000 for the first frame gives the start date again.
    const clockStart = began - log.getMinTime() / 1000
    if (hasTrack) await writeFrames(worker, log, columns, append, { clockStart })
    await append(gpxEnd)
  })

export async function exportSpectrumCsv(): Promise<void> {
  const analyser = findAnalyser()
  const name = analyser?.getExportedFileName()
  if (!analyser || !name) {
    return console.warn('The export is not supported for this spectrum type')
  }
  await saveExportFile('csv', `${name}.csv`, async (append) => {
    // Turns the two callbacks into a promise. The rejection matters: without it a failed worker
    // would leave this export running, and no other could start.
    const text = await new Promise<string>((resolve, reject) =>
      analyser.exportSpectrumToCSV(resolve, {}, () => reject(new Error('The worker has failed'))),
    )
    await append(text)
  })
}
