import { markRaw } from 'vue'
import { hasCustomDefaultsArea } from '@/flasher/customDefaults'
import { sanitizeConfigText } from '@/flasher/configText'
import { fileExtension, readFirmware } from '@/flasher/firmwareFile'
import type { BuiltTarget } from '@/flasher/firmwareFile'
import { EVENT_CATEGORIES, withAnalytics } from '@/shell/analytics'
import { useDialog } from '@/shell/dialogs/useDialog'
import { fileAccess, unlessClosed } from '@/shell/files'
import { saveFile } from '@/shell/files/saveFile'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { buildRequest, hasOptions } from './buildOptions'
import { abandonBuild, createCloudBuild, requestCloudBuild } from './cloudBuild'
import { isBusy } from './flasherState'
import type { FlasherState } from './flasherState'

/** How firmware comes into the flasher, from a file or from the build service. */

const pickerId = 'firmware-file'
const firmwareTypes = ['hex', 'uf2', 'bin']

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

/**
 * Without a configuration of the pilot's own, a board starts with its defaults, and never with those
 * of another board. A file is for the chosen one.
 */
export function setDefaultConfig(state: FlasherState): void {
  if (state.configFilename) return
  const target = state.firmware?.target ?? state.targetDetail
  const lines = sanitizeConfigText([target?.configuration ?? []].flat().join('\n'))
  state.config = lines?.join('\n') || null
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
  target?: BuiltTarget,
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
    state.message = { text, type: 'INVALID' }
    return false
  }
  state.firmware = markRaw({ ...firmware, target })
  setDefaultConfig(state)
  showLoadedFirmware(state)
  return true
}

function showLoadedFirmware(state: FlasherState) {
  const { firmware, targetDetail } = state
  if (!firmware) return
  const { name: filename, size: bytes, target } = firmware
  state.lastFlashResult = null
  const text = target ? 'firmwareFlasherFirmwareOnlineLoaded' : 'firmwareFlasherFirmwareLocalLoaded'
  state.message = { text: t(text, { filename, bytes: bytes.toLocaleString() }), type: 'NEUTRAL' }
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

/** A configuration on its own waits for the firmware that it goes into, which may be on its way. */
function loadLocalConfig(
  state: FlasherState,
  name: string,
  text: string,
  isForBuild: boolean,
): void {
  clearBoardConfig(state)
  if (!isForBuild) state.firmware = null
  const lines = sanitizeConfigText(text)
  if (!lines) {
    // Without the defaults of its board, what was built meanwhile would not know its pins.
    setDefaultConfig(state)
    state.message = { text: t('firmwareFlasherConfigCorrupted'), type: 'INVALID' }
    writeAppLog(i18n.getMessage('firmwareFlasherConfigCorruptedLogMessage'))
    return
  }
  setBoardConfig(state, lines, name)
  if (isForBuild) state.activeFlasherStep = 'flash'
  if (state.firmware) return
  const { isAwaited } = state.cloudBuild
  const next = isAwaited ? 'firmwareFlasherButtonDownloading' : 'firmwareFlasherLoadedConfig'
  state.message = { text: t(next), type: 'NEUTRAL' }
}

/** Nothing is built from options that are not there: without a radio protocol, nobody flies. */
export const canLoadOnline = (state: FlasherState) =>
  state.targetDetail !== null &&
  (!hasOptions(state) || state.build.lists === 'loaded') &&
  !state.cloudBuild.isAwaited &&
  !isBusy(state)

/** Whoever forgets the OSD finds out in his goggles, on the field. */
async function confirmOsdProtocol(state: FlasherState): Promise<boolean> {
  const isChosen = state.build.selectedProtocols.osd !== ''
  if (isChosen || !hasOptions(state) || state.targetDetail?.release.startsWith('4.3.')) return true
  return useDialog().showYesNo(
    t('firmwareFlasherOSDProtocolNotSelected'),
    i18n.getMessage('firmwareFlasherOSDProtocolNotSelectedDescription'),
    {
      yesText: t('firmwareFlasherOSDProtocolNotSelectedContinue'),
      noText: t('firmwareFlasherOSDProtocolSelect'),
    },
  )
}

/** Has the build service make the chosen firmware, and loads it. */
export async function handleLoadRemoteFile(state: FlasherState): Promise<void> {
  if (!canLoadOnline(state) || !(await confirmOsdProtocol(state))) return
  const { targetDetail } = state
  // A board may have been plugged in and flashed during the question.
  if (!canLoadOnline(state) || !targetDetail) return
  state.firmware = null
  state.activeFlasherStep = 'flash'
  state.message = { text: t('firmwareFlasherButtonDownloading'), type: 'NEUTRAL' }
  state.cloudBuild = createCloudBuild(targetDetail)
  const { build, cloudBuild } = state
  try {
    const request = buildRequest(build, targetDetail)
    const built = await requestCloudBuild(cloudBuild, targetDetail, request)
    if (!cloudBuild.isAwaited) return
    if ('data' in built) processFile(state, built.data, built.file, built.target)
    else state.message = built
  } finally {
    cloudBuild.isAwaited = false
  }
}

/** Has the pilot choose a firmware file, or a configuration for the firmware he loads next. */
export async function handleLoadFile(state: FlasherState): Promise<void> {
  if (isBusy(state)) return
  state.isLoading = true
  const isForBuild = state.cloudBuild.isAwaited
  try {
    const types = firmwareTypes.map((type) => `.${type}`)
    const description = t('fileSystemPickerFirmwareFiles')
    const file = await unlessClosed(fileAccess.pickOpenFile(description, types, pickerId))
    if (!file) return
    const { name } = file
    const type = fileExtension(name)
    if (!firmwareTypes.includes(type)) {
      return loadLocalConfig(state, name, await fileAccess.readFile(file), isForBuild)
    }
    const data =
      type === 'hex'
        ? await fileAccess.readFile(file)
        : new Uint8Array(await (await fileAccess.readFileAsBlob(file)).arrayBuffer())
    if (!processFile(state, data, name)) return
    // What is being built must not take its place later.
    abandonBuild(state.cloudBuild)
    state.cloudBuild = createCloudBuild()
  } catch (error) {
    console.error('Error reading file:', error)
    state.message = { text: t('firmwareFlasherFileNotRead'), type: 'INVALID' }
  } finally {
    state.isLoading = false
  }
}

/** Keeps the loaded firmware as a file. Gives whether the pilot has it now. */
export async function saveFirmware({ firmware }: FlasherState): Promise<boolean> {
  if (!firmware) return false
  const { name, type } = firmware
  const content = () => (type === 'HEX' ? firmware.text : new Uint8Array(firmware.bytes))
  return (await saveFile({ name, type, pickerId, content })) !== undefined
}
