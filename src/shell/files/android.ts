/*
 * Picks, reads and writes files through the Android shell's plugin. A request passes from
 * `AndroidFiles` to the bridge and on to `call`, which looks the plugin up anew each time. Files
 * are known here by the id that a pick returned, and their content crosses as a string: text as it
 * is, bytes as hex. Writing in pieces starts with `openFile`, which empties the file and gives the
 * id that the later chunks and the closing need.
 */
import { bytesToHex, hexToBytes } from '../bytes'
import { nativePlugin } from '../platform'
import { type AndroidFile, type FileData, FilePlatform, type Offer, toBytes } from './filePlatform'
import { extensionOf } from './names'
import { mimeForExtension } from './types'

type Cancellable<T> = T & { cancelled?: boolean }
type Choice = Cancellable<{ fileId: string; name: string }>
type Directory = { directoryUri: string; name: string }
type Encoding = 'utf8' | 'hex'
type Write = { fileId: string; data: string; encoding: Encoding }

/** The methods of the shell's own plugin: what each takes and gives. */
interface PluginCalls {
  openFile: [{ mimeType: string; extensions: string[] }, Choice]
  saveFile: [{ fileName: string; mimeType: string; extensions: string[] }, Choice]
  pickDirectory: [object, Cancellable<Directory>]
  getPersistedDirectories: [object, { directories?: Directory[] }]
  releaseDirectory: [{ directoryUri: string }, void]
  readFile: [{ fileId: string }, { data: string }]
  readFileAsBlob: [{ fileId: string }, { data: string }]
  writeFile: [Write, void]
  writeChunk: [Write, void]
  closeFile: [{ fileId: string }, void]
}
type Plugin = {
  [M in keyof PluginCalls]: (request: PluginCalls[M][0]) => Promise<PluginCalls[M][1]>
}

/**
 * `operation` only names the call in the log; `readFileAsHex` passes its own name because the
 * plugin's method is called otherwise. A missing plugin is thrown inside the `try`, so it is
 * logged like a failed call.
 */
async function call<M extends keyof PluginCalls>(
  method: M,
  request: PluginCalls[M][0],
  operation: string = method,
): Promise<PluginCalls[M][1]> {
  try {
    const plugin = nativePlugin('DravolinexFile') as Plugin | undefined
    if (!plugin) throw new Error('Native DravolinexFile plugin is not available')
    // Without this `await` a rejected promise would leave the function past the `catch`, unlogged.
    return await plugin[method](request)
  } catch (error) {
    console.error(`[AndroidFileBridge] ${operation} error:`, error)
    throw error
  }
}

/**
 * Turns a cancelled choice into undefined and strips the flag from any other. Failures are not
 * cancellations: they still reject.
 */
const unlessCancelled = <T>({ cancelled, ...chosen }: Cancellable<T>) =>
  cancelled ? undefined : chosen

/** The Android shell's files, which it knows by an id. */
export const AndroidFileBridge = {
  openFile: async (mimeType: string, extensions: string[]) =>
    unlessCancelled(await call('openFile', { mimeType, extensions })),
  saveFile: async (fileName: string, mimeType: string, extensions: string[]) =>
    unlessCancelled(await call('saveFile', { fileName, mimeType, extensions })),
  pickDirectory: async () => unlessCancelled(await call('pickDirectory', {})),
  getPersistedDirectories: async () =>
    (await call('getPersistedDirectories', {})).directories ?? [],
  releaseDirectory: (directoryUri: string) => call('releaseDirectory', { directoryUri }),
  readFile: async (fileId: string) => (await call('readFile', { fileId })).data,
  readFileAsHex: async (fileId: string) =>
    (await call('readFileAsBlob', { fileId }, 'readFileAsHex')).data,
  writeFile: (fileId: string, data: string, encoding: Encoding = 'utf8') =>
    call('writeFile', { fileId, data, encoding }),
  writeChunk: (fileId: string, data: string, encoding: Encoding = 'utf8') =>
    call('writeChunk', { fileId, data, encoding }),
  closeFile: (fileId: string) => call('closeFile', { fileId }),
}

/**
 * Undefined passes through, so a caller of either pick gets undefined when the pilot cancels, and
 * no exception.
 */
const picked = (pick?: { fileId: string; name: string }): AndroidFile | undefined =>
  pick && { name: pick.name, _fileHandle: pick.fileId }

export class AndroidFiles extends FilePlatform {
  async pickSaveFile(suggestedName: string, { extensions }: Offer) {
    // The first extension alone decides the MIME type; the plugin is given the whole list besides.
    const mimeType = mimeForExtension(extensions[0])
    return picked(await AndroidFileBridge.saveFile(suggestedName, mimeType, extensions))
  }

  async pickOpenFile({ extensions }: Offer) {
    return picked(await AndroidFileBridge.openFile(mimeForExtension(extensions[0]), extensions))
  }

  override readFile(file: AndroidFile) {
    return AndroidFileBridge.readFile(file._fileHandle)
  }

  async readFileAsBlob({ name, _fileHandle }: AndroidFile) {
    // Hex takes two characters for each byte, so a file of 1000 bytes arrives as a string of 2000.
    // The whole file is held in memory in both forms.
    const bytes = hexToBytes(await AndroidFileBridge.readFileAsHex(_fileHandle))
    return new Blob([bytes], { type: mimeForExtension(extensionOf(name)) })
  }

  override async writeFile({ _fileHandle }: AndroidFile, data: FileData) {
    // The encoding has to match the data: text relies on the default, `utf8`, while bytes must be
    // announced as `hex`, or their digits would be taken for the text itself.
    if (typeof data === 'string') await AndroidFileBridge.writeFile(_fileHandle, data)
    else await AndroidFileBridge.writeFile(_fileHandle, bytesToHex(await toBytes(data)), 'hex')
  }

  async openFile({ _fileHandle }: AndroidFile) {
    // Chunks are appended, so what the file held before must go first.
    await AndroidFileBridge.writeFile(_fileHandle, '')
    return _fileHandle
  }

  async writeChunck(fileId: string, chunk: FileData) {
    // Text chunks take the way through bytes and hex as well, unlike in `writeFile`.
    await AndroidFileBridge.writeChunk(fileId, bytesToHex(await toBytes(chunk)), 'hex')
  }

  closeFile(fileId: string) {
    return AndroidFileBridge.closeFile(fileId)
  }
}
