/*
 * Drives an export through a fake worker, whose handlers the test calls itself, to check that an
 * answer and both kinds of failure reach the right callback and end the worker.
 */
import { expect, it, vi } from 'vitest'
import { runExportWorker } from './exportWorker'

const startWorker = () => {
  const worker = { postMessage: vi.fn(), terminate: vi.fn() } as unknown as Worker
  const [done, failed] = [vi.fn(), vi.fn()]
  runExportWorker(worker, { frames: [] }, done, failed)
  return { worker, done, failed }
}

it('ends the worker after its answer or its failure', async () => {
  const good = startWorker()
  expect(good.worker.postMessage).toHaveBeenCalledWith({ frames: [] }, [])
  // The handlers are in place as soon as the export has started, but the callbacks run later
  // through promises, hence the waiting below.
  good.worker.onmessage?.({ data: 'text' } as MessageEvent)
  await vi.waitFor(() => expect(good.done).toHaveBeenCalledExactlyOnceWith('text'))
  expect(good.worker.terminate).toHaveBeenCalled()

  for (const event of ['onerror', 'onmessageerror'] as const) {
    const bad = startWorker()
    bad.worker[event]?.({ type: 'error' } as ErrorEvent & MessageEvent)
    await vi.waitFor(() => expect(bad.failed).toHaveBeenCalledExactlyOnceWith({ type: 'error' }))
    expect(bad.worker.terminate).toHaveBeenCalled()
  }
})
