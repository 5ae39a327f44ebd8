import { onScopeDispose, reactive } from 'vue'
import { defaultFileName } from '@/msp/board/defaultFileName'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import { isMspCancelledError } from '@/msp/protocol/errors'
import { useConnectionStore } from '@/shell/connection'
import { fileAccess, type PickedFile, unlessClosed } from '@/shell/files'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { notifyPilot } from '@/shell/notifications'
import { paced } from '@/shell/progress'
import { read } from '../shared/saveRoad'

/** The file could not be written; the board is not to blame. */
class FileError extends Error {}

const toFile = async <T>(task: T | Promise<T>): Promise<T> => {
  try {
    return await task
  } catch (error) {
    throw new FileError(error instanceof Error ? error.message : String(error), { cause: error })
  }
}

export function tellError(error: unknown): void {
  const errorMessage = error instanceof Error ? error.message : String(error)
  const text = `<strong class="message-negative">${i18n.getMessage('error', { errorMessage })}</strong>`
  const reason = error instanceof FileError ? `${i18n.getMessage('dataflashFileWriteFailed')} ` : ''
  writeAppLog(reason + text, { failure: true })
}

function report(start: number, received: number, compressed: number | undefined) {
  const seconds = (performance.now() - start) / 1000
  const speed = (received / 1024 / seconds).toFixed(2)
  console.log(`Received ${received} bytes in ${seconds.toFixed(2)}s (${speed}kB / s)`)
  if (compressed) {
    console.log(`Compressed: ${compressed} bytes, factor ${(received / compressed).toFixed(2)}`)
  }
}

/** Copies the used part of the board's flash into a file of the pilot's. */
export function useFlashDownload() {
  const state = reactive({ saveOpen: false, saveDone: false, saveProgress: 0 })
  let isCancelled = false
  /** Another board may be there by now. */
  let isGone = false
  onScopeDispose(() => (isGone = isCancelled = true))

  /** Gives how many bytes are in the file. */
  async function copy(file: PickedFile, expected: number): Promise<number> {
    const start = performance.now()
    let received = 0
    let compressed: number | undefined = 0
    const tellProgress = paced((percent) => (state.saveProgress = percent))
    const writer = await toFile(fileAccess.openFile(file))
    const connection = useConnectionStore()
    // A slow link has room for nothing else.
    connection.pauseLiveData()
    try {
      for await (const { bytes, compressedSize } of mspHelper.readFlash(expected)) {
        await toFile(fileAccess.writeChunck(writer, bytes))
        received += bytes.length
        compressed =
          compressed === undefined || !compressedSize ? undefined : compressed + compressedSize
        tellProgress(Math.min(100, (received / expected) * 100))
        if (isCancelled) break
      }
    } catch (error) {
      // What has arrived is a log, too. Why there is no more of it is what the pilot must know.
      await fileAccess.closeFile(writer).catch(console.warn)
      throw error
    } finally {
      connection.resumeLiveData()
    }
    await toFile(fileAccess.closeFile(writer))
    report(start, received, compressed)
    return received
  }

  /**
   * Once the whole flash is in a file, gives whether that is certain to stay. With `erases`, the whole is
   * also what the board has recorded meanwhile.
   */
  async function save(erases: boolean): Promise<{ isCertain: boolean } | undefined> {
    const usedSize = () => useFlightControllerStore().dataflash.usedSize
    if (!useConnectionStore().connectedTo || usedSize() === 0) return undefined
    try {
      await read([MspCode.MSP_DATAFLASH_SUMMARY])
      const expected = usedSize()
      if (!expected) return undefined
      const name = defaultFileName('BLACKBOX_LOG', 'BBL')
      const description = t('fileSystemPickerFiles', { typeof: 'BBL' })
      const file = await unlessClosed(
        fileAccess.pickSaveFile(name, description, '.BBL', 'blackbox-dump-file'),
      )
      if (!file || isGone) return undefined
      isCancelled = false
      Object.assign(state, { saveOpen: true, saveDone: false, saveProgress: 0 })
      const received = await copy(file, expected)
      if (erases && !isCancelled) await read([MspCode.MSP_DATAFLASH_SUMMARY])
      if (isCancelled) {
        state.saveOpen = false
        return undefined
      }
      if (received < usedSize()) {
        const isWhole = received >= expected
        tellEnd(isWhole ? 'dataflashGrownWarning' : 'dataflashSaveIncompleteWarning')
        return undefined
      }
      notifyPilot(t('flashDownloadDoneNotification'))
      state.saveDone = true
      // The browser may still fail to store a download.
      return { isCertain: !('_download' in file) }
    } catch (error) {
      if (isMspCancelledError(error)) {
        // The link was lost, and the pilot must not take a torso for his log.
        if (state.saveOpen) tellEnd('dataflashSaveIncompleteWarning')
        return undefined
      }
      state.saveOpen = false
      console.error('Error saving blackbox file:', error)
      tellError(error)
      return undefined
    }
  }

  function tellEnd(text: 'dataflashSaveIncompleteWarning' | 'dataflashGrownWarning') {
    state.saveOpen = false
    writeAppLog(i18n.getMessage(text), { failure: true })
  }

  return {
    state,
    save,
    /** Ends behind the block that is being read. */
    flashSaveCancel: () => (isCancelled = true),
    dismissSavingDialog: () => (state.saveOpen = false),
  }
}
