import {
  type BrowserFile,
  type BrowserWriter,
  type FileData,
  FilePlatform,
  type LogFile,
  type Offer,
  toBytes,
} from './filePlatform'
import { pickerAcceptTypes } from './types'

type Mode = 'read' | 'readwrite'
interface PickerOptions {
  types: ReturnType<typeof pickerAcceptTypes>
  id: string | undefined
  suggestedName?: string
}

declare global {
  interface Window {
    showSaveFilePicker(options: PickerOptions): Promise<FileSystemFileHandle>
    showOpenFilePicker(options: PickerOptions): Promise<FileSystemFileHandle[]>
  }
  interface FileSystemHandle {
    queryPermission(wanted: { mode: Mode }): Promise<PermissionState>
    requestPermission(wanted: { mode: Mode }): Promise<PermissionState>
  }
}

/** Whether the pilot lets us use his file; asks him when he has not said so yet. */
export async function verifyPermission(file: BrowserFile, readWrite: boolean): Promise<true> {
  const mode = readWrite ? 'readwrite' : 'read'
  if ((await file._fileHandle.queryPermission({ mode })) === 'granted') {
    console.log('The user has %s permissions for the file: %s', mode, file.name)
    return true
  }
  if ((await file._fileHandle.requestPermission({ mode })) === 'granted') {
    console.log('Request %s permissions for the file: %s', mode, file.name)
    return true
  }
  console.error('The user has no permission for file: ', file.name)
  throw new Error(`The user has no ${mode} permission for file: ${file.name}`)
}

async function picked(handle: FileSystemFileHandle | undefined, readWrite: boolean) {
  if (!handle) return undefined
  const file = { name: handle.name, _fileHandle: handle }
  await verifyPermission(file, readWrite)
  return file
}

// One write takes the browser about a millisecond, however small it is.
const blockSize = 2 ** 20

/** A stream that hands its chunks to the file in large blocks. */
function inBlocks(file: FileSystemWritableFileStream): WritableStream<FileData> {
  const block = new Uint8Array(blockSize)
  let filled = 0
  async function flush() {
    await file.write(block.subarray(0, filled))
    filled = 0
  }
  return new WritableStream({
    async write(chunk) {
      let rest = await toBytes(chunk)
      while (rest.length > 0) {
        const fitting = rest.subarray(0, blockSize - filled)
        block.set(fitting, filled)
        filled += fitting.length
        rest = rest.subarray(fitting.length)
        if (filled === blockSize) await flush()
      }
    },
    async close() {
      await flush()
      // Only now does the file change; until then it keeps its old content.
      await file.close()
    },
  })
}

export class BrowserFiles extends FilePlatform {
  async pickSaveFile(suggestedName: string, { description, extensions, pickerId }: Offer) {
    const types = pickerAcceptTypes(description, extensions)
    return picked(await window.showSaveFilePicker({ suggestedName, types, id: pickerId }), true)
  }

  async pickOpenFile({ description, extensions, pickerId }: Offer) {
    const types = pickerAcceptTypes(description, extensions)
    const [handle] = await window.showOpenFilePicker({ types, id: pickerId })
    return picked(handle, false)
  }

  readFileAsBlob({ _fileHandle }: BrowserFile) {
    return _fileHandle.getFile()
  }

  async openFile({ _fileHandle }: BrowserFile) {
    return inBlocks(await _fileHandle.createWritable()).getWriter()
  }

  writeChunck(writer: BrowserWriter, chunk: FileData) {
    return writer.write(chunk)
  }

  closeFile(writer: BrowserWriter) {
    return writer.close()
  }

  /** A file that is left open keeps its old content, so each text is written by an opening of its own. */
  override async openLog({ _fileHandle: file }: BrowserFile): Promise<LogFile> {
    let keepExistingData = false
    return {
      isCostly: true,
      async add(data) {
        const position = keepExistingData ? (await file.getFile()).size : 0
        const stream = await file.createWritable({ keepExistingData })
        await stream.write({ type: 'write', position, data })
        await stream.close()
        keepExistingData = true
      },
      close: () => Promise.resolve(),
    }
  }
}
