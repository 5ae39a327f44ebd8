/** A file that the pilot has chosen: its name, and what its platform needs to reach it. */
export type PickedFile = AndroidFile | DesktopFile | BrowserFile | DownloadFile | ChosenFile

/** A file that is being written piece by piece. */
export type ChunkWriter = string | DesktopWriter | BrowserWriter | Download

export interface AndroidFile {
  name: string
  /** The plugin's id of the file; it is the writer too. */
  _fileHandle: string
}

export interface DesktopFile {
  name: string
  _desktopPath: string
}
export interface DesktopWriter {
  _desktopPath: string
  _appending: boolean
}

export interface BrowserFile {
  name: string
  _fileHandle: FileSystemFileHandle
}
export type BrowserWriter = WritableStreamDefaultWriter<FileData>

/** Saved without a picker: its chunks wait here for the download. */
export interface DownloadFile {
  name: string
  _download: Download
}
export interface Download {
  name: string
  chunks: (Blob | Uint8Array<ArrayBuffer>)[]
}

/** Opened through a file input. */
export interface ChosenFile {
  name: string
  _blob: File
}

/** A file that grows for as long as the pilot likes. */
export interface LogFile {
  /** The text is in the file then, whatever becomes of the page. Only a download waits for its end. */
  add(text: string): Promise<void>
  close(): Promise<void>
  /** Each `add` copies the whole file. */
  isCostly?: boolean
}

export type FileData = string | Blob | ArrayBuffer | ArrayBufferView

/** What a picker offers. */
export interface Offer {
  description: string
  /** As `normalizeExtensions` gives them. */
  extensions: string[]
  /** Under this id the folder is remembered. */
  pickerId?: string
}

/** One road to the pilot's files. Each is handed only the records that it has made itself. */
export abstract class FilePlatform {
  abstract pickSaveFile(suggestedName: string, offer: Offer): Promise<PickedFile | undefined>
  abstract pickOpenFile(offer: Offer): Promise<PickedFile | undefined>
  abstract readFileAsBlob(file: PickedFile): Promise<Blob>
  abstract openFile(file: PickedFile): Promise<ChunkWriter>
  abstract writeChunck(writer: ChunkWriter, chunk: FileData): Promise<void>
  abstract closeFile(writer: ChunkWriter): Promise<void>

  async openLog(file: PickedFile): Promise<LogFile> {
    const writer = await this.openFile(file)
    return {
      add: (text) => this.writeChunck(writer, text),
      close: () => this.closeFile(writer),
    }
  }

  async readFile(file: PickedFile): Promise<string> {
    return (await this.readFileAsBlob(file)).text()
  }

  async writeFile(file: PickedFile, data: FileData): Promise<void> {
    const writer = await this.openFile(file)
    await this.writeChunck(writer, data)
    await this.closeFile(writer)
  }
}

/** What the browser's own pickers fail with when the pilot closes them. */
export const abortFailure = () => new DOMException('The user aborted a request.', 'AbortError')

/** What the pilot has picked. Nothing when he closed the picker: he has changed his mind. */
export async function unlessClosed<T>(picking: Promise<T>): Promise<T | undefined> {
  try {
    return await picking
  } catch (error) {
    if (error instanceof Error && error.name === 'AbortError') return undefined
    throw error
  }
}

export async function toBytes(data: FileData): Promise<Uint8Array> {
  if (typeof data === 'string') return new TextEncoder().encode(data)
  if (ArrayBuffer.isView(data)) return new Uint8Array(data.buffer, data.byteOffset, data.byteLength)
  return new Uint8Array(data instanceof Blob ? await data.arrayBuffer() : data)
}
