type Done = (text: string) => void
type Failed = (reason: Event) => void

/** Has a worker answer one request, and ends it. */
export function runExportWorker(
  worker: Worker,
  request: unknown,
  onDone: Done,
  onError: Failed = () => {},
) {
  const fail = (event: Event) => {
    worker.terminate()
    onError(event)
  }
  worker.onmessage = ({ data }: MessageEvent<string>) => {
    worker.terminate()
    onDone(data)
  }
  worker.onerror = fail
  worker.onmessageerror = fail
  worker.postMessage(request)
}

/** The worker's side: writes the text of a file. */
export function answerExport<Request>(write: (request: Request) => string) {
  onmessage = ({ data }: MessageEvent<Request>) => postMessage(write(data))
}

export interface Exporter {
  /** Writes the file's text beside the page, which goes on meanwhile. */
  dump(onDone: Done, onError?: Failed): void
}

/** Neither the request nor the worker is made before the export is asked for. */
export const createExporter = (
  startWorker: () => Worker,
  makeRequest: () => unknown,
): Exporter => ({
  dump: (onDone, onError) => runExportWorker(startWorker(), makeRequest(), onDone, onError),
})

/** A worker that answers one request after the other, for texts too long to be made at once. */
export function openTextWorker(worker: Worker) {
  return {
    ask: (request: unknown, transfer: Transferable[] = []) =>
      new Promise<string>((resolve, reject) => {
        const fail = (event: Event) =>
          reject(new Error(event instanceof ErrorEvent ? event.message : 'The worker has failed'))
        worker.onmessage = ({ data }: MessageEvent<string>) => resolve(data)
        worker.onerror = fail
        worker.onmessageerror = fail
        worker.postMessage(request, transfer)
      }),
    end: () => worker.terminate(),
  }
}
