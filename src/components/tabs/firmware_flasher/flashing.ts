import { DeviceHandler } from '@/connection/deviceHandler'
import type { DeviceRecord } from '@/connection/transport'
import { isSameBoard } from '@/flasher/boardDetector'
import { boardNameIn } from '@/flasher/configText'
import { insertConfig } from '@/flasher/customDefaults'
import { dfuFlasher } from '@/flasher/dfu/dfuFlasher'
import { flashEspBinary } from '@/flasher/espFlasher'
import { flashOverUart } from '@/flasher/flashOverUart'
import type { FlashOutcome, FlashReport } from '@/flasher/flashReport'
import type { Firmware } from '@/flasher/firmwareFile'
import type { ParsedHex } from '@/flasher/hexImage'
import { rebootToBootloader } from '@/flasher/rebootToBootloader'
import { confirmDevice } from '@/msp/session/otherWindows'
import { EVENT_CATEGORIES, withAnalytics } from '@/shell/analytics'
import { useConnectionStore } from '@/shell/connection'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { paced } from '@/shell/progress'
import { getSessionData, setSessionData } from '@/shell/sessionData'
import { keepPage } from '@/shell/utilities'
import { backUpFirst, obstacles } from './backUpFirst'
import type { AttachedBoard } from './backUpFirst'
import { ask, isBusy } from './flasherState'
import type { FlasherState } from './flasherState'
import { clearBoardConfig, clearBufferedFirmware, saveFirmware } from './loadFirmware'

/** What happens behind the flash button. */

const logHead = '[FIRMWARE_FLASHER]'
const { devicePicker, dfuProtocol } = DeviceHandler

export const isSerialPort = (path: string) =>
  DeviceHandler.currentSerialPorts.some((port) => port.path === path)

/**
 * The one frame of everything that works on a chip: nothing else can be started meanwhile, a failure
 * is always told, where the pilot sees it, and at the end all can be used again. It outlives the tab.
 */
async function run(
  state: FlasherState,
  work: (report: FlashReport) => Promise<FlashOutcome>,
): Promise<FlashOutcome | undefined> {
  const connection = useConnectionStore()
  if (isBusy(state) || connection.connectLock) return undefined
  state.isRunning = true
  connection.flashingInProgress = true
  state.runMessage = { text: '', type: 'NEUTRAL' }
  state.activeFlasherStep = 'flash'
  // Half a firmware does not start.
  addEventListener('beforeunload', keepPage)
  let isTold = false
  const report: FlashReport = {
    flashingMessage(text, type) {
      isTold ||= type === 'INVALID'
      // Until then, the board holds what the pilot has set.
      if (state.backup && (type === 'ERASING' || type === 'FLASHING')) state.backup.isFlashed = true
      state.runMessage = { text: text ?? state.runMessage.text, type }
      // Whoever looks back at the screen finds there how it has ended.
      const isResult = type === 'VALID' || type === 'INVALID' || type === 'ACTION'
      if (isResult) state.lastFlashResult = state.runMessage
    },
    flashProgress: paced((percent) => {
      if (Number.isFinite(percent)) state.flashProgressValue = Math.min(100, Math.max(0, percent))
      // The firmware is in place. What follows does not keep the pilot here.
      if (state.flashProgressValue === 100) connection.flashingInProgress = false
    }),
  }
  let outcome: FlashOutcome = 'failed'
  try {
    outcome = await work(report)
  } catch (error) {
    console.error(logHead, 'Flashing failed:', error)
  }
  if (outcome === 'failed' && !isTold) {
    report.flashingMessage(t('stm32ProgrammingFailed'), 'INVALID')
  }
  state.question?.answer(false)
  state.flashProgressValue = 0
  state.isRunning = false
  connection.flashingInProgress = false
  removeEventListener('beforeunload', keepPage)
  return outcome
}

const reportUse = (action: string, filename: string) =>
  withAnalytics((client) => client.sendEvent(EVENT_CATEGORIES.FLASHING, action, { filename }))

/** Flashes the loaded firmware, whatever kind it is. */
export async function flashFirmware(state: FlasherState, { onConnect = false } = {}) {
  // By its number, a backup stays with its own craft, which may have to be flashed again to start at all.
  const isOver = state.lastOutcome === 'success' && !state.backup?.board.deviceIdentifier
  const outcome = await run(state, async (progress) => {
    const { firmware, backup } = state
    state.flashOnConnect = false
    state.lastFlashResult = null
    state.lastOutcome = null
    if (isOver) state.backup = null
    if (!firmware) {
      progress.flashingMessage(t('firmwareFlasherFirmwareNotLoaded'), 'INVALID')
      return 'failed'
    }
    if (firmware.type === 'UF2') {
      reportUse('UF2 Flashing', firmware.name)
      const isSaved = await saveFirmware(state)
      const text = isSaved ? 'firmwareFlasherUF2SaveSuccess' : 'firmwareFlasherUF2SaveFailed'
      progress.flashProgress(100)
      progress.flashingMessage(t(text), isSaved ? 'VALID' : 'INVALID')
      return isSaved ? 'success' : 'failed'
    }
    // A board would wait in DFU mode for a browser that can't reach it there.
    const isOverUart = isSerialPort(devicePicker.selectedDevice) && state.noRebootSequence
    if (firmware.type === 'HEX' && !isOverUart && !DeviceHandler.showUsbOption) {
      progress.flashingMessage(t('networkOnlyBrowserNoUsb'), 'INVALID')
      return 'failed'
    }
    // Nothing selects the port of an ESP board by itself, unless it is plugged in just now.
    if (firmware.type === 'BIN' && !isSerialPort(devicePicker.selectedDevice)) {
      await DeviceHandler.requestDevicePermission('serial')
    }
    // Whatever is plugged in and selected during the questions is not meant.
    const { selectedDevice } = devicePicker
    if (!(await confirmDevice(selectedDevice))) return 'ended'
    const isRunningBoard = isSerialPort(selectedDevice) && !state.noRebootSequence && !onConnect
    const attached = isRunningBoard
      ? await backUpFirst(state, selectedDevice, progress, backup)
      : { path: selectedDevice }
    if (!attached) return 'failed'
    if (firmware.type === 'BIN') {
      reportUse('ESP32 Flashing', firmware.name)
      return flashEspBinary(attached.path, firmware.bytes, progress)
    }
    if (!(await confirmDevelopment(state))) return 'ended'
    const configured = withConfig(state, firmware)
    if (!configured) {
      progress.flashingMessage(t('firmwareFlasherConfigTooLarge'), 'INVALID')
      return 'failed'
    }
    const { pinsOf } = configured
    const builtFor = firmware.target?.target
    const isAsMeant = builtFor
      ? isSameBoard(pinsOf ?? builtFor, builtFor)
      : state.configFilename !== null
    // A running board says itself what it is, before it is flashed, unless it has gone meanwhile.
    const isCertain = isAsMeant || (isRunningBoard && isSerialPort(attached.path))
    if (pinsOf && !isCertain && !(await confirmDefaults(state, pinsOf))) return 'ended'
    return flashImage(state, firmware, configured, attached, progress)
  })
  if (outcome) state.lastOutcome = outcome
}

type HexFirmware = Extract<Firmware, { type: 'HEX' }>

interface Configured {
  image: ParsedHex
  /** The board that the configuration is for. */
  pinsOf?: string
}

/**
 * The image as it is flashed, with the configuration. What is loaded stays without: it may be flashed
 * again, for another board. A configuration that does not fit is forgotten, so that the pilot can go
 * without it.
 */
function withConfig(
  state: FlasherState,
  { image: plain, target }: HexFirmware,
): Configured | undefined {
  const { config, configFilename, targetDetail } = state
  if (!config) return { image: plain }
  const image = { ...plain, data: [...plain.data] }
  const pinsOf = configFilename ? boardNameIn(config) : (target ?? targetDetail)?.target
  try {
    if (insertConfig(image, config)) return { image, pinsOf }
    console.log(logHead, 'Firmware does not support custom defaults.')
    clearBoardConfig(state)
    // Newer firmware brings the defaults of its board along, but not the file of a pilot.
    if (configFilename) {
      const text = i18n.getMessage('firmwareFlasherConfigLeftOut', { file: configFilename })
      writeAppLog(text, { failure: true })
    }
    return { image: plain }
  } catch (error) {
    console.error(logHead, 'Flashing failed:', error)
    clearBoardConfig(state)
    return undefined
  }
}

/** The way into the chip follows from the selected device. */
async function flashImage(
  state: FlasherState,
  { name, image: plain, target }: HexFirmware,
  { image, pinsOf }: Configured,
  { path, deviceIdentifier }: AttachedBoard,
  progress: FlashReport,
): Promise<FlashOutcome> {
  let chip: DeviceRecord | undefined
  if (path.startsWith('usb')) chip = DeviceHandler.findDevice(path)
  else if (isSerialPort(path)) {
    reportUse('Flashing', name)
    if (state.noRebootSequence) {
      const baudRate = state.flashManualBaud ? state.flashManualBaudRate : 115_200
      return flashOverUart(path, baudRate, image, state.eraseChip, progress)
    }
    const options = {
      async confirmBoard(attached: string) {
        const isOther = (board?: string): board is string =>
          !isSameBoard(board || attached, attached)
        const builtFor = target?.target
        if (isOther(builtFor) && !(await confirmBoard(state, builtFor, attached))) return false
        // A file of the pilot suits any board, until the defaults of another one are put into it.
        if (!isOther(pinsOf) || pinsOf === builtFor) return true
        return confirmOtherDefaults(state, pinsOf, attached, () => (image = plain))
      },
      requestDfuPermission: () => requestDfuPermission(state),
      deviceIdentifier,
    }
    const device = await rebootToBootloader(path, devicePicker.selectedBauds, options, progress)
    state.question?.answer(false)
    if (device === 'declined') return 'ended'
    if (!device || typeof device === 'string') {
      const text = device ? obstacles[device] : 'stm32RebootingToBootloaderFailed'
      if (device !== 'not found') writeAppLog(t('stm32RebootingToBootloaderFailed'))
      progress.flashingMessage(t(text), 'INVALID')
      return 'failed'
    }
    chip = device
  } else {
    console.log(logHead, 'No valid port detected, asking for permissions')
    chip = await dfuProtocol.requestNewDevice()
  }
  if (!chip) {
    progress.flashingMessage(t('firmwareFlasherNoValidPort'), 'INVALID')
    return 'failed'
  }
  reportUse('DFU Flashing', name)
  return dfuFlasher.connect(chip, image, { ...progress, erase_chip: state.eraseChip })
}

const day = 86_400_000
const warningKey = 'lastDevelopmentWarningTimestamp'

/** Nobody flies unfinished firmware without knowing; once a day is enough. */
async function confirmDevelopment(state: FlasherState): Promise<boolean> {
  if (state.firmware?.target?.releaseType !== 'Unstable') return true
  const last = Number(getSessionData(warningKey)[warningKey]) || 0
  if (Date.now() - last <= day) return true
  const accepted = await ask(state, {
    title: t('warningTitle'),
    text: i18n.getMessage('unstableFirmwareAcknowledgementDialog'),
    acknowledgement: i18n.getMessage('developmentFirmwareAcknowledgement'),
    yes: t('unstableFirmwareAcknowledgementFlash'),
    no: t('cancel'),
  })
  if (accepted) setSessionData({ [warningKey]: Date.now() })
  return accepted
}

const confirmBoard = (state: FlasherState, selected_board: string, verified_board: string) =>
  ask(state, {
    title: t('warningTitle'),
    text: i18n.getMessage('firmwareFlasherVerifyBoard', { selected_board, verified_board }),
    yes: t('firmwareFlasherButtonContinue'),
    no: t('firmwareFlasherButtonAbort'),
  })

const confirmDefaults = (state: FlasherState, board: string) =>
  ask(state, {
    title: t('warningTitle'),
    text: i18n.getMessage('firmwareFlasherConfirmDefaults', { board }),
    yes: t('firmwareFlasherButtonContinue'),
    no: t('firmwareFlasherButtonAbort'),
  })

const confirmOtherDefaults = (
  state: FlasherState,
  board: string,
  attached: string,
  leaveOut: () => void,
) =>
  ask(state, {
    title: t('warningTitle'),
    text: i18n.getMessage('firmwareFlasherOtherDefaults', { board, attached }),
    better: { label: t('firmwareFlasherWithoutDefaults'), choose: leaveOut },
    yes: t('firmwareFlasherWithDefaults'),
    no: t('firmwareFlasherButtonAbort'),
  })

/** Browsers let a page ask for a device only in answer to a click. */
async function requestDfuPermission(state: FlasherState) {
  const wanted = await ask(state, {
    title: t('stm32UsbDfuNotFound'),
    text: i18n.getMessage('stm32DfuPermissionRequired'),
    yes: t('portsSelectPermissionDFU'),
    no: t('dialogClose'),
  })
  return wanted ? dfuProtocol.requestNewDevice() : undefined
}

/** Has a board in DFU mode start the firmware that it holds. */
export async function handleExitDfu(state: FlasherState): Promise<void> {
  await run(state, async (progress) => {
    progress.flashingMessage(t('firmwareFlasherExitDfu'), 'NEUTRAL')
    const device = await dfuProtocol.requestPermission()
    if (!device) return 'ended'
    // A device that stays where it is can be seen to do so.
    if ((await dfuFlasher.exitDfu(device, progress)) === 'failed') return 'ended'
    // As long as the run goes on, its departure takes no firmware along.
    for (let waited = 0; waited < 2000 && DeviceHandler.findDevice(device.path); waited += 50) {
      await pause(50)
    }
    return 'success'
  })
}

/** A device in DFU mode has been plugged in and selected. */
export function onDeviceAdded(state: FlasherState): void {
  if (state.flashOnConnect && state.firmware) void flashFirmware(state, { onConnect: true })
}

/**
 * The selected device is gone, and the firmware with it: the next board may be another one. After a
 * failure the pilot wants to flash the same again, and with "flash on connect" whatever comes. What is
 * being built is for the board that he has chosen.
 */
export function onDeviceRemoved(state: FlasherState, path: string): void {
  const hasFailed = state.lastOutcome !== null && state.lastOutcome !== 'success'
  const isNeeded = hasFailed || state.flashOnConnect || state.cloudBuild.isAwaited
  const isExpected = useConnectionStore().flashingInProgress
  if (!path.startsWith('usb') || isExpected || isNeeded) return
  clearBufferedFirmware(state)
  state.message = null
}
