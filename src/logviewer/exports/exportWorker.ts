export type Done = (text: string) => void
export type Failed = (reason: Event) => void

const ask = (worker: Worker, request: unknown, transfer: Transferable[] = []) =>
  new Promise<string>((resolve, reject: Failed) => {
    worker.onmessage = ({ data }: MessageEvent<string>) => resolve(data)
    worker.onerror = reject
    worker.onmessageerror = reject
    worker.postMessage(request, transfer)
  })

/** Has a worker answer one request, and ends it. */
export function runExportWorker(
  worker: Worker,
  request: unknown,
  onDone: Done,
  onError: Failed = () => {},
) {
  void ask(worker, request)
    .finally(() => worker.terminate())
    .then(onDone, onError)
}

/** The worker's side: writes the text of a file. */
export function answerExport<Request>(write: (request: Request) => string) {
  onmessage = ({ data }: MessageEvent<Request>) => postMessage(write(data))
}

/** A worker that answers one request after the other, for texts too long to be made at once. */
export const openTextWorker = (worker: Worker) => ({
  ask: (request: unknown, transfer: Transferable[]) =>
    ask(worker, request, transfer).catch(({ message }: Partial<ErrorEvent>) => {
      throw new Error(message || 'The worker has failed')
    }),
  end: () => worker.terminate(),
})
