/*
 * Saves and opens files with a plain link and a file input. Picking a place to save asks the pilot
 * nothing: it makes a record with an empty chunk list. Writes add to that list, and closing joins
 * it into one blob that the browser downloads. The writer is the record's own `Download` object,
 * so the content stays in memory until `closeFile`, and a page that goes away earlier leaves no
 * file.
 */
import {
  abortFailure,
  type ChosenFile,
  type Download,
  type DownloadFile,
  type FileData,
  FilePlatform,
  type Offer,
  toBytes,
} from './filePlatform'
import { extensionOf, nameWithExtension } from './names'
import { inputAccept, mimeForDownload } from './types'

function downloadData(name: string, data: Blob) {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(data)
  link.download = name
  link.hidden = true
  document.body.append(link)
  link.click()
  link.remove()
  // Some browsers fetch the address only after the click, or after a question to the pilot.
  setTimeout(() => URL.revokeObjectURL(link.href), 30_000)
}

/**
 * `cancel` fails with the same `AbortError` as the browser's own pickers, so `unlessClosed`
 * handles both alike. The input leaves the page however the choice ends.
 */
async function pickFileWithInput(extensions: string[]): Promise<File | undefined> {
  const input = document.createElement('input')
  input.type = 'file'
  input.hidden = true
  input.accept = inputAccept(extensions)
  document.body.append(input)
  try {
    return await new Promise((resolve, reject) => {
      input.addEventListener('change', () => resolve(input.files?.[0]))
      input.addEventListener('cancel', () => reject(abortFailure()))
      input.click()
    })
  } finally {
    input.remove()
  }
}

/** Pages without file pickers: saving is a download, opening goes through a file input. */
export class DownloadFiles extends FilePlatform {
  async pickSaveFile(suggestedName: string, { extensions }: Offer): Promise<DownloadFile> {
    const name = nameWithExtension(suggestedName, extensions)
    return { name, _download: { name, chunks: [] } }
  }

  async pickOpenFile({ extensions }: Offer): Promise<ChosenFile | undefined> {
    const file = await pickFileWithInput(extensions)
    return file && { name: file.name, _blob: file }
  }

  async readFileAsBlob({ _blob }: ChosenFile) {
    return _blob
  }

  async openFile({ _download }: DownloadFile) {
    // Starts the file over: chunks of an earlier write that was never closed would otherwise come
    // first in the download.
    _download.chunks = []
    return _download
  }

  async writeChunck({ chunks }: Download, chunk: FileData) {
    // Bytes are copied: the caller may fill the same buffer again.
    chunks.push(chunk instanceof Blob ? chunk : (await toBytes(chunk)).slice())
  }

  async closeFile(download: Download) {
    const type = mimeForDownload(extensionOf(download.name))
    downloadData(download.name, new Blob(download.chunks, { type }))
    download.chunks = []
  }
}
