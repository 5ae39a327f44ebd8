/*
 * Picks, reads and writes files by their path, through commands of the desktop shell. A pick
 * starts in the folder last used with the same `pickerId` and, once a path is chosen, stores that
 * path's folder in the settings for the next time. Writing goes through a small writer object,
 * whose flag tells whether a chunk replaces the content or is added to it; `closeFile` has to
 * follow, as it handles a file that got no chunk.
 */
import { desktopBridge } from '../platform'
import { getConfig, setConfig } from '../settings'
import {
  abortFailure,
  type DesktopFile,
  type DesktopWriter,
  type FileData,
  FilePlatform,
  type Offer,
  toBytes,
} from './filePlatform'
import {
  extensionOf,
  joinFolderAndName,
  nameWithExtension,
  pathBaseName,
  pathDirName,
} from './names'
import { dialogFilters, mimeForExtension } from './types'

type Filters = ReturnType<typeof dialogFilters>

/** The shell's commands for dialogs and files: what each takes and gives. */
interface FileCommands {
  file_save_dialog: [{ defaultPath: string; filters: Filters }, string | null]
  file_open_dialog: [{ defaultPath: string | undefined; filters: Filters }, string | null]
  file_read: [{ path: string }, Uint8Array<ArrayBuffer>]
  /** Creates the file when there is none. */
  file_write: [{ path: string; data: Uint8Array; append: boolean }, void]
}

async function command<C extends keyof FileCommands>(name: C, values: FileCommands[C][0]) {
  const bridge = desktopBridge()
  if (!bridge) throw new Error('The desktop shell is not available')
  return bridge.invoke<FileCommands[C][1]>(name, values)
}

const rememberedFolders = () =>
  getConfig<'fileSystemLastDir', Record<string, string>>('fileSystemLastDir', {}).fileSystemLastDir

const getRememberedFolder = (pickerId?: string) =>
  pickerId === undefined ? undefined : rememberedFolders()[pickerId]

function rememberFolder(pickerId: string | undefined, path: string) {
  const folder = pathDirName(path)
  // Without an id there is no key to store under, and a path without a folder must not overwrite a
  // remembered one.
  if (pickerId === undefined || folder === '') return
  // The old entries are spread in first, so the folders of other pickers are kept and only this
  // one is replaced.
  setConfig({ fileSystemLastDir: { ...rememberedFolders(), [pickerId]: folder } })
}

function picked(path: string | null, pickerId?: string): DesktopFile {
  // A dialog left without a path rejects the pick, rather than giving undefined, and does so
  // before the remembered folder is touched.
  if (!path) throw abortFailure()
  rememberFolder(pickerId, path)
  return { name: pathBaseName(path), _desktopPath: path }
}

export class DesktopFiles extends FilePlatform {
  async pickSaveFile(suggestedName: string, { description, extensions, pickerId }: Offer) {
    const name = nameWithExtension(suggestedName, extensions)
    const path = await command('file_save_dialog', {
      defaultPath: joinFolderAndName(getRememberedFolder(pickerId), name),
      filters: dialogFilters(description, extensions, false),
    })
    return picked(path, pickerId)
  }

  async pickOpenFile({ description, extensions, pickerId }: Offer) {
    const path = await command('file_open_dialog', {
      defaultPath: getRememberedFolder(pickerId),
      filters: dialogFilters(description, extensions),
    })
    return picked(path, pickerId)
  }

  async readFileAsBlob({ name, _desktopPath }: DesktopFile) {
    const bytes = await command('file_read', { path: _desktopPath })
    return new Blob([bytes], { type: mimeForExtension(extensionOf(name)) })
  }

  async openFile({ _desktopPath }: DesktopFile): Promise<DesktopWriter> {
    // Nothing is written yet: the file keeps its content until the first chunk or the closing.
    return { _desktopPath, _appending: false }
  }

  async writeChunck(writer: DesktopWriter, chunk: FileData) {
    // The first chunk replaces what the file held before.
    await command('file_write', {
      path: writer._desktopPath,
      data: await toBytes(chunk),
      append: writer._appending,
    })
    // Set only after the write has succeeded, so a failed first chunk can be sent again and still
    // replaces. Each chunk must be awaited before the next, since two started together at the
    // beginning would both replace.
    writer._appending = true
  }

  async closeFile(writer: DesktopWriter) {
    // With no chunk written the flag is still false, so this one empty write replaces the old
    // content, or creates the file.
    if (!writer._appending) await this.writeChunck(writer, '')
  }
}
