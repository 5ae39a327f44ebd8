/*
 * Holds what readLogFile puts together from messages against what a LogIndex reads straight from
 * the same bytes. Before each test the worker module is loaded anew into this global scope, where
 * it leaves its onmessage handler. WorkerHere hands requests to that handler and brings the
 * answers back as clones.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { expectErrors } from '../../../test/console'
import { joined } from '../../../test/logs/generator'
import { endOfLog, frame, smallLog } from '../../../test/logs/smallLog'
import { emptyDirectory, extendDirectory, splitDirectory } from './chunkDirectory'
import { readLogFile } from './logFile'
import { LogIndex } from './logIndex'

/** Runs the worker's code here, but lets only through what a message between them would carry. */
class WorkerHere {
  onmessage?: (event: { data: unknown }) => void
  terminate = vi.fn()

  postMessage(request: unknown) {
    // Set anew for each request, so answers go to the worker that asked last. This holds only
    // while one worker reads at a time. Cloning with the same options also detaches a transferred
    // buffer, as a real message does.
    vi.stubGlobal('postMessage', (answer: unknown, options: StructuredSerializeOptions) =>
      this.onmessage?.({ data: structuredClone(answer, options) }),
    )
    void globalThis.onmessage?.call(window, new MessageEvent('message', { data: request }))
  }
}

beforeEach(async () => {
  // A module cannot assign to a global that does not exist, so onmessage must be there before the
  // import.
  vi.stubGlobal('onmessage', undefined)
  vi.stubGlobal('window', globalThis)
  vi.stubGlobal('Worker', WorkerHere)
  // They share this one thread, and the way back from it.
  vi.stubGlobal('navigator', { hardwareConcurrency: 1 })
  // A cached module would not run again, and the next test would find no handler.
  vi.resetModules()
  await import('./log-file-worker')
})
afterEach(() => vi.unstubAllGlobals())

const fields = {
  I: ['loopIteration', 'time', 'gyroADC[0]', 'gyroADC[1]', 'gyroADC[2]', 'motor[0]'],
  S: ['flightModeFlags'],
  H: ['GPS_home[0]', 'GPS_home[1]'],
  G: ['time', 'GPS_speed'],
}
const flight = smallLog(fields, [
  frame('H', 1, 2),
  frame('S', 3),
  ...Array.from({ length: 40 }, (_, i) => [
    ...frame('I', i, 1000 * i, i, -i, 5, 1500 + i),
    ...frame('G', 1000 * i, i),
  ]),
  endOfLog,
])
const empty = smallLog(fields, [endOfLog])

// Below 2 ** 25 bytes, or with a single log, the first worker reads the logs itself. Only the case
// behind 32 MB leaves its two flights to a later worker, which must shift their offsets by where
// each begins.
it.each([
  { what: 'one flight', bytes: flight },
  { what: 'one flight behind a damaged begin', bytes: joined([Uint8Array.of(1, 2, 3), flight]) },
  { what: 'several flights', bytes: joined([flight, empty, flight, flight.subarray(0, 300)]) },
  {
    what: 'several flights behind 32 MB',
    bytes: joined([new Uint8Array(2 ** 25), flight, flight]),
  },
  { what: 'no flight', bytes: Uint8Array.of(1, 2, 3) },
])('finds in a file with $what the same as without workers', async ({ what, bytes }) => {
  if (what === 'several flights') expectErrors(/^Error parsing header of log #4/)
  const file = new File([new Uint8Array(bytes)], 'flight.bbl')
  const read = await readLogFile(file, new AbortController().signal, () => {})
  const expected = new LogIndex(bytes)
  expect(Buffer.compare(read.bytes, bytes)).toBe(0)
  expect(read.index.getBeginOffsets()).toEqual(expected.getBeginOffsets())
  expect(read.index.getIntraframeDirectories()).toEqual(expected.getIntraframeDirectories())
  // A message loses what is no value of the record itself.
  const homesIn = (index: LogIndex) =>
    index.getIntraframeDirectories().map(({ stats }) => stats?.frame.H?.field)
  expect(homesIn(read.index)).toEqual(homesIn(expected))
})

it('tells that a file has changed since it was chosen', async () => {
  const file = new File(['a'], 'flight.bbl')
  // The request is passed on uncloned, so the worker calls this very method. With an empty file it
  // would not call it at all.
  file.slice = () => {
    throw new DOMException('No permission', 'NotReadableError')
  }
  const reading = readLogFile(file, new AbortController().signal, () => {})
  await expect(reading).rejects.toThrow('It has changed meanwhile')
})

it('puts the directory of a long log together again', () => {
  // Reads afresh at each call, because extendDirectory changes its first argument in place.
  const read = () => new LogIndex(flight).getIntraframeDirectory(0) ?? emptyDirectory()
  const [first = emptyDirectory(), ...others] = splitDirectory(read(), 3)
  expect(others).toHaveLength(3)
  for (const part of others) extendDirectory(first, part)
  expect(first).toEqual(read())
})
