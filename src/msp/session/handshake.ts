import { DeviceHandler } from '@/connection/deviceHandler'
import { serial } from '@/connection/serial'
import { getConnectionLifecycle, hasEnded, useConnectionStore } from '@/shell/connection'
import type { BoardLink } from '@/shell/connection'
import { useDialogStore } from '@/shell/dialogs/store'
import { useDialog } from '@/shell/dialogs/useDialog'
import { setExpertMode } from '@/shell/expertMode'
import { i18n, t } from '@/shell/i18n'
import type { TextKey, TextKeyWith } from '@/shell/i18n'
import type { ValuesOf } from '@/shell/i18n/texts'
import { writeAppLog } from '@/shell/log/store'
import { getConfig } from '@/shell/settings'
import { addTimeout, removeTimeout } from '@/shell/timers'
import { vm } from '@/shell/vm'
import { bitCheck } from '../board/bits'
import {
  closeDeadLink,
  closeLink,
  disconnect,
  failConnection,
  logHead,
  tellNoConnection,
} from './boardLink'
import { offerBoard, offerCommandLine } from './boardReady'
import { fetchBuildOptions, reportBoard } from './boardServices'
import { hasSensor } from '../board/boardParts'
import { MspCode, mspCodeName } from '../protocol/codes'
import { process_data } from '../messages/dispatch'
import { isMspCancelledError, MspCrcError } from '../protocol/errors'
import {
  CONFIGURATION_PROBLEM_FLAGS,
  CONFIGURATION_STATES,
  RESET_TYPES,
  TARGET_CAPABILITIES_FLAGS,
} from '../board/firmwareTables'
import { useFlightControllerStore } from '../board/flightController'
import {
  areMotorsLocked,
  forgetResets,
  hasRestarted,
  noteRestart,
  unsavedSettings,
} from '../board/memory'
import { MSP } from '../protocol/MSP'
import { areMotorsForgotten, learnStop } from './motorSafety'
import { dropStaleLink, reinitializeConnection, scheduleRebootReconnect } from './reboot'
import { mspHelper } from '../messages/sharedMspHelper'
import { MspTextType } from '../protocol/textField'
import { API_VERSION_1_45, API_VERSION_1_46, MIN_API_VERSION } from '../board/versions'
import { setVirtualConfig } from './virtualFC'

/** How the application gets to know the board at the other end. */

const lifecycle = getConnectionLifecycle()

const tell = <K extends TextKey>(key: K, ...values: ValuesOf<K>) =>
  writeAppLog(i18n.getMessage(key, ...values), { quiet: true })

interface Question {
  /** Which text is wanted. */
  argument?: MspTextType
  /** The board can be used without the answer. */
  isOptional?: boolean
  /** In place of the plain request. */
  request?: () => Promise<unknown>
}

/**
 * Asks until an answer comes whole. It never comes back once the link has ended, and neither does whoever
 * waits for it.
 */
async function ask(
  link: BoardLink,
  code: number,
  { argument, isOptional = false, request }: Question = {},
): Promise<void> {
  let replyIsComing = false
  const plainRequest = () =>
    MSP.promise(code, mspHelper.crunch(code, argument), {
      notifyTimeout: false,
      replyIsComing,
      // A board that has just been plugged in may still be starting.
      patient: !isOptional,
    })
  while (!hasEnded(link)) {
    try {
      await (request ?? plainRequest)()
      if (!hasEnded(link)) return
    } catch (error) {
      // A tab change sweeps all requests away, this one too; its answer still comes.
      replyIsComing = isMspCancelledError(error) && error.reason === 'cleanup'
      if (replyIsComing || error instanceof MspCrcError) continue
      if (isMspCancelledError(error)) break
      console.warn(`Failed to request ${mspCodeName(code)}:`, error)
      if (isOptional) return
    }
  }
  return new Promise(() => {})
}

async function learnFirmware(link: BoardLink): Promise<void> {
  const board = useFlightControllerStore()
  const wanted = () => lifecycle.wantedBoard?.deviceIdentifier
  // Motors may still turn, and who comes in place of the board that is wanted may be of the same make.
  if (areMotorsForgotten() || wanted()) {
    await ask(link, MspCode.MSP_UID)
    if (areMotorsForgotten()) await learnStop()
    if (hasEnded(link)) return
    const { deviceIdentifier } = board.config
    // Who does not tell is taken for the right one.
    if (wanted() && deviceIdentifier && deviceIdentifier !== wanted()) return leaveStranger()
  }

  await ask(link, MspCode.MSP_API_VERSION)
  MSP.onEcho = null
  tell('apiVersionReceived', board.config.apiVersion)
  // It was none, so the link leads to something else.
  if (!board.isApiVersionSupported('0.0.1')) return failConnection()
  if (!board.isApiVersionSupported(MIN_API_VERSION)) {
    return offerNothingElse('firmwareUpgradeRequired')
  }
  await ask(link, MspCode.MSP_FC_VARIANT)
  const { flightControllerIdentifier } = board.config
  if (flightControllerIdentifier !== 'DRVL') return offerNothingElse('firmwareTypeNotSupported')

  await ask(link, MspCode.MSP_FC_VERSION)
  tell('fcInfoReceived', [flightControllerIdentifier, board.config.flightControllerVersion])
  await ask(link, MspCode.MSP_BUILD_INFO)
  tell('buildInfoReceived', board.config.buildInfo)
  return learnBoard(link)
}

async function learnBoard(link: BoardLink): Promise<void> {
  const board = useFlightControllerStore()
  const { config, isApiVersionSupported } = board
  await ask(link, MspCode.MSP_BOARD_INFO)
  tell('boardInfoReceived', [config.hardwareName, config.boardVersion])
  if (needsCustomDefaults() && (await applyCustomDefaults(link))) return
  await ask(link, MspCode.MSP_STATUS, { isOptional: true })
  reportProblems()
  await ask(link, MspCode.MSP_UID)
  vm.CONNECTION.timestamp = Date.now()
  lifecycle.boardIdentified(config.deviceIdentifier)
  tell('uniqueDeviceIdReceived', config.deviceIdentifier)

  const askForText = (argument: MspTextType) =>
    ask(link, MspCode.MSP2_GET_TEXT, { argument, isOptional: true })
  if (isApiVersionSupported(API_VERSION_1_45)) {
    await askForText(MspTextType.BUILDKEY)
    tell('buildKey', config.buildKey)
    await fetchBuildOptions(config)
    await askForText(MspTextType.CRAFT_NAME)
    tell('craftNameReceived', config.craftName)
    await askForText(MspTextType.PILOT_NAME)
  } else {
    await ask(link, MspCode.MSP_NAME, { isOptional: true })
    tell('craftNameReceived', config.name)
  }

  // Before it is told anew not to arm, it knows that only if it has not restarted.
  if (unsavedSettings() !== undefined || areMotorsLocked()) {
    await ask(link, MspCode.MSP_STATUS_EX, { isOptional: true })
    noticeRestart()
  }
  // Nobody shall be hurt by a craft that is being set up.
  const request = mspHelper.disableArming
  await ask(link, MspCode.MSP_SET_ARMING_DISABLED, { isOptional: true, request })
  reportBoard(config)
  await ask(link, MspCode.MSP_SET_RTC)
  await offerBoard()
}

/** A board that has restarted goes by the settings that it had stored. */
function noticeRestart() {
  const isRestarted = hasRestarted()
  if (isRestarted === undefined) forgetResets()
  if (isRestarted ?? lifecycle.isRebootWindowOpen) noteRestart()
}

function leaveStranger() {
  console.log(logHead, 'Another board has come: the wait goes on')
  lifecycle.strangerCame()
  void closeLink()
}

/**
 * The link was lost while the pilot was in the command line: a board on its battery is still there, and deaf
 * to messages. It leaves as it does with the tab: by a restart, without saving.
 */
function leaveCommandLine() {
  MSP.onEcho = null
  MSP.disconnect_cleanup()
  // A line that waits for its end may be a "save".
  const emptied = '\x7f'.repeat(300)
  void serial.send(new TextEncoder().encode(`${emptied}exit\r`))
  writeAppLog(i18n.getMessage('cliLeftOpen'), { failure: true })
  scheduleRebootReconnect()
}

/** For a board that cannot be set up any other way. */
function offerNothingElse(warning: TextKeyWith) {
  offerCommandLine()
  useDialog().openInfo(t('warningTitle'), i18n.getMessage(warning), undefined, {
    confirmText: t('close'),
  })
}

/** A board that has been flashed but not set up for its hardware does not fly. */
function needsCustomDefaults(): boolean {
  const { config, isApiVersionSupported } = useFlightControllerStore()
  const { SUPPORTS_CUSTOM_DEFAULTS, HAS_CUSTOM_DEFAULTS } = TARGET_CAPABILITIES_FLAGS
  return (
    !isApiVersionSupported(API_VERSION_1_46) &&
    bitCheck(config.targetCapabilities, SUPPORTS_CUSTOM_DEFAULTS) &&
    bitCheck(config.targetCapabilities, HAS_CUSTOM_DEFAULTS) &&
    config.configurationState === CONFIGURATION_STATES.DEFAULTS_BARE
  )
}

/** Gives whether the pilot wants them; the board restarts then. */
async function applyCustomDefaults(link: BoardLink): Promise<boolean> {
  removeTimeout('connecting')
  const isWanted = await useDialog().showYesNo(
    t('noticeTitle'),
    i18n.getMessage('resetToCustomDefaultsDialog'),
    { yesText: t('resetToCustomDefaultsAccept'), noText: t('cancel') },
  )
  if (hasEnded(link)) return true
  if (!isWanted) {
    startTimer()
    return false
  }
  const code = MspCode.MSP_RESET_CONF
  const request = () => mspHelper.command(code, [RESET_TYPES.CUSTOM_DEFAULTS])
  await ask(link, code, { isOptional: true, request })
  // It has not told its number yet, under which its motors could be locked until somebody restarts it.
  reinitializeConnection()
  return true
}

function reportProblems() {
  const { configurationProblems, activeSensors } = useFlightControllerStore().config
  const possible = ['MOTOR_PROTOCOL_DISABLED', 'ACC_NEEDS_CALIBRATION'] as const
  const problems = possible
    .filter((name) => bitCheck(configurationProblems, CONFIGURATION_PROBLEM_FLAGS[name]))
    .filter((name) => name !== 'ACC_NEEDS_CALIBRATION' || hasSensor(activeSensors, 'acc'))
    .map((name) => ({ description: i18n.getMessage(`reportProblemsDialog${name}`) }))
  if (problems.length === 0) return
  const { open, close } = useDialogStore()
  open('ReportProblemsDialog', { problems }, { close })
}

/** Bounds the whole. A board that restarts is asked again soon, as long as it says nothing at all. */
function startTimer() {
  const isRestarting = lifecycle.isRebootWindowOpen
  const start = Date.now()
  const expire = () => {
    if (!isRestarting) {
      void disconnect().then(() => tellNoConnection('noConfigurationReceived'))
    } else if ((MSP.last_received_timestamp ?? 0) > start) {
      startTimer()
    } else {
      console.log(logHead, 'Handshake stalled during reboot reconnect — dropping link to retry')
      dropStaleLink()
    }
  }
  addTimeout('connecting', expire, isRestarting ? 3000 : 10_000)
}

/** The transport has opened. */
export function startHandshake(): void {
  const connection = useConnectionStore()
  const board = useFlightControllerStore()
  const { link } = connection
  lifecycle.linkOpened()
  removeTimeout('connectAttempt')
  setExpertMode(Boolean(getConfig('expertMode').expertMode), { persist: false })
  if (connection.virtualMode) {
    connection.virtualApiVersion = DeviceHandler.devicePicker.virtualMspVersion
    setVirtualConfig(connection.virtualApiVersion)
    void learnBoard(link)
    return
  }
  const opened = i18n.getMessage('serialPortOpened', connection.connectedTo || '')
  writeAppLog(opened, { quiet: true, spoken: true })
  board.resetState()
  MSP.listen(process_data)
  MSP.onTimeout = closeDeadLink
  // Once is enough: who does not leave then is no flight controller.
  if (!lifecycle.isRebootWindowOpen) MSP.onEcho = leaveCommandLine
  startTimer()
  void learnFirmware(link)
}
