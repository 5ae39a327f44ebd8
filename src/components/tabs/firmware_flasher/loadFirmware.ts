import { markRaw } from 'vue'
import type { TargetRecord } from '@/account/buildApi'
import { hasCustomDefaultsArea } from '@/flasher/customDefaults'
import { sanitizeConfigText } from '@/flasher/configText'
import { fileExtension, readFirmware } from '@/flasher/firmwareFile'
import { EVENT_CATEGORIES, withAnalytics } from '@/shell/analytics'
import { fileAccess } from '@/shell/files'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { flashingMessage } from './flasherState'
import type { FlasherState } from './flasherState'

/** How firmware comes into the flasher, from a file or from the build service. */

const pickerId = 'firmware-file'
const firmwareTypes = ['hex', 'uf2', 'bin']

const isAbort = (error: unknown) => error instanceof Error && error.name === 'AbortError'

export function setBoardConfig(
  state: FlasherState,
  lines: readonly string[],
  fileName: string | null = null,
): void {
  state.config = lines.join('\n')
  state.configFilename = fileName
}

export function clearBoardConfig(state: FlasherState): void {
  state.config = null
  state.configFilename = null
}

export function clearBufferedFirmware(state: FlasherState): void {
  clearBoardConfig(state)
  state.firmware = null
}

/** Whether the loaded firmware takes a configuration. */
export const firmwareAcceptsConfig = ({ firmware }: FlasherState) =>
  firmware?.type === 'HEX' && hasCustomDefaultsArea(firmware.image)

/**
 * Takes firmware over in place of any other; gives whether it could be used. What was built online
 * comes with the board that it was built for.
 */
export function processFile(
  state: FlasherState,
  data: string | Uint8Array,
  name: string,
  target?: TargetRecord,
): boolean {
  state.firmware = null
  const firmware = readFirmware(name, data)
  if (typeof firmware === 'string') {
    const text = {
      empty: target
        ? t('firmwareFlasherFailedToLoadOnlineFirmware')
        : t('firmwareFlasherFailedToLoadFile', { name }),
      damaged: t('firmwareFlasherHexCorrupted'),
      'unknown type': t('firmwareFlasherInvalidFileFormat'),
    }[firmware]
    flashingMessage(state, text, 'INVALID')
    return false
  }
  state.firmware = markRaw({ ...firmware, target })
  showLoadedFirmware(state)
  return true
}

function showLoadedFirmware(state: FlasherState) {
  const { firmware, targetDetail } = state
  if (!firmware) return
  const { name: filename, size: bytes, target } = firmware
  state.lastFlashResult = null
  const text = target ? 'firmwareFlasherFirmwareOnlineLoaded' : 'firmwareFlasherFirmwareLocalLoaded'
  flashingMessage(state, t(text, { filename, bytes: bytes.toLocaleString() }), 'NEUTRAL')
  state.activeFlasherStep = 'flash'
  withAnalytics((client) =>
    client.sendEvent(EVENT_CATEGORIES.FLASHING, 'FirmwareLoaded', {
      firmwareSize: bytes,
      firmwareName: filename,
      firmwareSource: target ? 'http' : 'file',
      selectedTarget: targetDetail?.target,
      selectedRelease: targetDetail?.release,
    }),
  )
}

/** A configuration on its own waits for the firmware that it goes into. */
function loadLocalConfig(state: FlasherState, name: string, text: string): void {
  clearBufferedFirmware(state)
  const lines = sanitizeConfigText(text)
  if (!lines) {
    flashingMessage(state, t('firmwareFlasherConfigCorrupted'), 'INVALID')
    writeAppLog(i18n.getMessage('firmwareFlasherConfigCorruptedLogMessage'))
    return
  }
  setBoardConfig(state, lines, name)
  flashingMessage(state, t('firmwareFlasherLoadedConfig'), 'NEUTRAL')
}

/** Has the pilot choose a firmware file, or a configuration for the firmware he loads next. */
export async function handleLoadFile(state: FlasherState): Promise<void> {
  if (state.isLoading || state.isRunning) return
  state.isLoading = true
  try {
    const types = firmwareTypes.map((type) => `.${type}`)
    const file = await fileAccess.pickOpenFile(t('fileSystemPickerFirmwareFiles'), types, pickerId)
    if (!file) return
    const { name } = file
    const type = fileExtension(name)
    if (!firmwareTypes.includes(type)) {
      loadLocalConfig(state, name, await fileAccess.readFile(file))
    } else if (type === 'hex') {
      processFile(state, await fileAccess.readFile(file), name)
    } else {
      const blob = await fileAccess.readFileAsBlob(file)
      processFile(state, new Uint8Array(await blob.arrayBuffer()), name)
    }
  } catch (error) {
    if (isAbort(error)) return
    console.error('Error reading file:', error)
    flashingMessage(state, t('firmwareFlasherFileNotRead'), 'INVALID')
  } finally {
    state.isLoading = false
  }
}

/** Keeps the loaded firmware as a file. Gives whether the pilot has it now. */
export async function saveFirmware({ firmware }: FlasherState): Promise<boolean> {
  if (!firmware) return false
  const { name, type } = firmware
  try {
    const description = t('fileSystemPickerFiles', { typeof: type })
    const extension = `.${type.toLowerCase()}`
    const file = await fileAccess.pickSaveFile(name, description, extension, pickerId)
    if (!file) return false
    await fileAccess.writeFile(
      file,
      type === 'HEX' ? firmware.text : new Uint8Array(firmware.bytes),
    )
    return true
  } catch (error) {
    if (!isAbort(error)) console.error('The firmware could not be saved:', error)
    return false
  }
}
