import { hasDesktopFileAccess, isAndroidShell } from '../platform'
import { AndroidFiles } from './android'
import { BrowserFiles, verifyPermission } from './browser'
import { DesktopFiles } from './desktop'
import { DownloadFiles } from './download'
import {
  type ChunkWriter,
  type FileData,
  type FilePlatform,
  type LogFile,
  type PickedFile,
  unlessClosed,
} from './filePlatform'
import { normalizeExtensions } from './types'

export { type ChunkWriter, type FileData, type LogFile, type PickedFile, unlessClosed }

const android = new AndroidFiles()
const desktop = new DesktopFiles()
const browser = new BrowserFiles()
const download = new DownloadFiles()

function platformWith(picker: 'showSaveFilePicker' | 'showOpenFilePicker'): FilePlatform {
  if (isAndroidShell()) return android
  if (hasDesktopFileAccess()) return desktop
  return picker in window ? browser : download
}

/** The platform that a file or writer comes from. */
function platformOf(record: PickedFile | ChunkWriter): FilePlatform {
  if (typeof record === 'string' || isAndroidShell()) return android
  if ('_desktopPath' in record) return desktop
  return '_download' in record || '_blob' in record || 'chunks' in record ? download : browser
}

function offer(description: string, extensions: string | readonly string[], pickerId?: string) {
  if (pickerId !== undefined && !/^[\w-]{1,32}$/.test(pickerId)) {
    throw new TypeError(
      `Invalid pickerId "${pickerId}": must be 1-32 ASCII letters, digits, "_" or "-".`,
    )
  }
  return { description, extensions: normalizeExtensions(extensions), pickerId }
}

/**
 * Opens and saves the pilot's files, wherever the application runs. A pilot who closes a picker
 * gives no file, or a failure named "AbortError"; `unlessClosed` makes no file of both. Who has a
 * whole file to save uses `saveFile`.
 */
export const fileAccess = {
  async pickSaveFile(
    suggestedName: string,
    description: string,
    extensions: string | readonly string[],
    pickerId?: string,
  ): Promise<PickedFile | undefined> {
    const wanted = offer(description, extensions, pickerId)
    try {
      return await platformWith('showSaveFilePicker').pickSaveFile(suggestedName, wanted)
    } catch (error) {
      // Browsers show their picker within five seconds after a click, and what is saved may take longer.
      if (!(error instanceof DOMException) || error.name !== 'SecurityError') throw error
      return download.pickSaveFile(suggestedName, wanted)
    }
  },

  async pickOpenFile(
    description: string,
    extensions: string | readonly string[],
    pickerId?: string,
  ): Promise<PickedFile | undefined> {
    const wanted = offer(description, extensions, pickerId)
    return platformWith('showOpenFilePicker').pickOpenFile(wanted)
  },

  /** Gives the pilot a text without asking him where to put it, unless his platform has to. */
  async downloadText(name: string, text: string): Promise<void> {
    const platform = platformWith('showSaveFilePicker')
    const way = platform === browser ? download : platform
    const file = await unlessClosed(way.pickSaveFile(name, offer('', '.txt')))
    if (file) await way.writeFile(file, text)
  },

  verifyPermission,

  readFile: (file: PickedFile) => platformOf(file).readFile(file),
  readFileAsBlob: (file: PickedFile) => platformOf(file).readFileAsBlob(file),
  writeFile: (file: PickedFile, data: FileData) => platformOf(file).writeFile(file, data),

  /**
   * Begins to write a file piece by piece, from its start. Await each `writeChunck` before the next,
   * and end with one `closeFile`. Bytes are much quicker than many small blobs.
   */
  openFile: (file: PickedFile) => platformOf(file).openFile(file),
  writeChunck: (writer: ChunkWriter, chunk: FileData) =>
    platformOf(writer).writeChunck(writer, chunk),
  closeFile: (writer: ChunkWriter) => platformOf(writer).closeFile(writer),

  /** For what comes slowly, and must not be lost with the page. Replaces what the file held. */
  openLog: (file: PickedFile) => platformOf(file).openLog(file),
}
