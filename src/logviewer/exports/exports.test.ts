import { expect, it, vi } from 'vitest'
import { FlightLog } from '@/logviewer/model/flightLog'
import { quadFields } from '../../../test/logs/craft'
import { writeLog } from '../../../test/logs/generator'
import { runExportWorker } from './exportWorker'
import { collectLogFrames } from './logFrames'

const startWorker = () => {
  const worker = { postMessage: vi.fn(), terminate: vi.fn() } as unknown as Worker
  const [done, failed] = [vi.fn(), vi.fn()]
  runExportWorker(worker, { frames: [] }, done, failed)
  return { worker, done, failed }
}

it('ends the worker after its answer or its failure', () => {
  const good = startWorker()
  expect(good.worker.postMessage).toHaveBeenCalledWith({ frames: [] })
  good.worker.onmessage?.({ data: 'text' } as MessageEvent)
  expect(good.done).toHaveBeenCalledExactlyOnceWith('text')
  expect(good.worker.terminate).toHaveBeenCalled()

  for (const event of ['onerror', 'onmessageerror'] as const) {
    const bad = startWorker()
    bad.worker[event]?.({ type: 'error' } as ErrorEvent & MessageEvent)
    expect(bad.failed).toHaveBeenCalledExactlyOnceWith({ type: 'error' })
    expect(bad.worker.terminate).toHaveBeenCalled()
  }
})

it('collects frames that outlast the reading', () => {
  const { bytes, rows } = writeLog({ seconds: 2, fields: quadFields.slice(0, 5) })
  const log = new FlightLog(bytes)
  log.openLog(0)
  const frames = collectLogFrames(log).flat()
  expect(frames.map((frame) => [...frame.subarray(0, 7)])).toEqual(
    // Zero has no sign in a log.
    rows.map((row) => row.slice(0, 7).map((value) => value + 0)),
  )
  const part = collectLogFrames(log, log.getMaxTime() - 1000).flat()
  expect(part.length).toBeLessThan(frames.length / 2)
  expect(part.at(-1)).toEqual(frames.at(-1))
})
