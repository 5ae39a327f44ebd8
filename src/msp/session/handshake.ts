import { DeviceHandler } from '@/connection/deviceHandler'
import { serial } from '@/connection/serial'
import { getConnectionLifecycle, useConnectionStore } from '@/shell/connection'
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
  identifyBoard,
  lastLink,
  logHead,
  startLink,
  tellNoConnection,
} from './boardLink'
import type { BoardLink } from './boardLink'
import { offerBoard, offerCommandLine } from './boardReady'
import { fetchBuildOptions, reportBoard } from './boardServices'
import { hasSensor } from '../board/boardTests'
import { MspCode, mspCodeName } from '../protocol/codes'
import { process_data } from '../messages/dispatch'
import { isMspCancelledError, MspCrcError, MspTimeoutError } from '../protocol/errors'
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
import type { BoardConfig } from '../board/state'
import { MspTextType } from '../protocol/textField'
import { API_VERSION_1_45, API_VERSION_1_46, MIN_API_VERSION } from '../board/versions'
import { setVirtualConfig } from './virtualFC'

/** How the application gets to know the board at the other end. */

const lifecycle = getConnectionLifecycle()

interface Step {
  code: number
  /** Which text is wanted. */
  argument?: MspTextType
  /** In place of the plain request. */
  ask?: () => Promise<unknown>
  /** What follows from the answer. After `false`, nothing more is asked. */
  then?: (config: BoardConfig) => unknown
  from?: string
  before?: string
  /** Whether the answer is needed at all. */
  when?: () => boolean
  /** The board can be used without the answer. */
  optional?: true
}

const tell = <K extends TextKey>(key: K, ...values: ValuesOf<K>) =>
  writeAppLog(i18n.getMessage(key, ...values), { quiet: true })

/**
 * Asked first when motors may still turn, and of a board that comes while another one is awaited: they
 * may be of the same make.
 */
const whoIsBack: Step = {
  code: MspCode.MSP_UID,
  async then(config) {
    if (areMotorsForgotten()) await learnStop()
    return leaveStranger(config)
  },
}

const whatFirmware: Step[] = [
  { code: MspCode.MSP_API_VERSION, then: checkApiVersion },
  {
    code: MspCode.MSP_FC_VARIANT,
    then: ({ flightControllerIdentifier }) =>
      flightControllerIdentifier === 'DRVL' || warnOfFirmware('firmwareTypeNotSupported'),
  },
  {
    code: MspCode.MSP_FC_VERSION,
    then: ({ flightControllerIdentifier, flightControllerVersion }) =>
      tell('fcInfoReceived', [flightControllerIdentifier, flightControllerVersion]),
  },
  {
    code: MspCode.MSP_BUILD_INFO,
    then: ({ buildInfo }) => tell('buildInfoReceived', buildInfo),
  },
]

const whichBoard: Step[] = [
  {
    code: MspCode.MSP_BOARD_INFO,
    then(config) {
      tell('boardInfoReceived', [config.hardwareName, config.boardVersion])
      return offerCustomDefaults(config)
    },
  },
  { code: MspCode.MSP_STATUS, then: reportProblems, optional: true },
  {
    code: MspCode.MSP_UID,
    then({ deviceIdentifier }) {
      vm.CONNECTION.timestamp = Date.now()
      identifyBoard(deviceIdentifier)
      tell('uniqueDeviceIdReceived', deviceIdentifier)
    },
  },
  {
    code: MspCode.MSP2_GET_TEXT,
    argument: MspTextType.BUILDKEY,
    then(config) {
      tell('buildKey', config.buildKey)
      return fetchBuildOptions(config)
    },
    from: API_VERSION_1_45,
    optional: true,
  },
  {
    code: MspCode.MSP2_GET_TEXT,
    argument: MspTextType.CRAFT_NAME,
    then: ({ craftName }) => tell('craftNameReceived', craftName),
    from: API_VERSION_1_45,
    optional: true,
  },
  {
    code: MspCode.MSP_NAME,
    then: ({ name }) => tell('craftNameReceived', name),
    before: API_VERSION_1_45,
    optional: true,
  },
  {
    code: MspCode.MSP2_GET_TEXT,
    argument: MspTextType.PILOT_NAME,
    from: API_VERSION_1_45,
    optional: true,
  },
  // Before it is told anew not to arm, it knows that only if it has not restarted.
  {
    code: MspCode.MSP_STATUS_EX,
    when: () => unsavedSettings() !== undefined || areMotorsLocked(),
    then: noticeRestart,
    optional: true,
  },
  // Nobody shall be hurt by a craft that is being set up.
  { code: MspCode.MSP_SET_ARMING_DISABLED, ask: mspHelper.disableArming, then: reportBoard },
  { code: MspCode.MSP_SET_RTC, then: offerBoard },
]

/** A board that has restarted goes by the settings that it had stored. */
function noticeRestart() {
  const isRestarted = hasRestarted()
  if (isRestarted === undefined) forgetResets()
  if (isRestarted ?? lifecycle.isRebootWindowOpen) noteRestart()
}

function leaveStranger({ deviceIdentifier }: BoardConfig) {
  const { rebootTarget } = lifecycle
  // Who does not tell is taken for the right one.
  if (!rebootTarget?.deviceIdentifier || !deviceIdentifier) return true
  if (deviceIdentifier === rebootTarget.deviceIdentifier) return true
  console.log(logHead, 'Another board has come: the wait goes on')
  rebootTarget.others.push(lastLink().selectedDevice)
  lifecycle.reconnectStarted()
  void closeLink()
  return false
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

function checkApiVersion({ apiVersion }: BoardConfig) {
  MSP.onEcho = null
  const { isApiVersionSupported } = useFlightControllerStore()
  tell('apiVersionReceived', apiVersion)
  // It was none, so the link leads to something else.
  if (!isApiVersionSupported('0.0.1')) failConnection()
  else return isApiVersionSupported(MIN_API_VERSION) || warnOfFirmware('firmwareUpgradeRequired')
}

function warnOfFirmware(warning: TextKeyWith): false {
  offerCommandLine()
  useDialog().openInfo(t('warningTitle'), i18n.getMessage(warning), undefined, {
    confirmText: t('close'),
  })
  return false
}

/** A board that has been flashed but not set up for its hardware does not fly. */
async function offerCustomDefaults({ targetCapabilities, configurationState }: BoardConfig) {
  const { SUPPORTS_CUSTOM_DEFAULTS, HAS_CUSTOM_DEFAULTS } = TARGET_CAPABILITIES_FLAGS
  if (
    useFlightControllerStore().isApiVersionSupported(API_VERSION_1_46) ||
    !bitCheck(targetCapabilities, SUPPORTS_CUSTOM_DEFAULTS) ||
    !bitCheck(targetCapabilities, HAS_CUSTOM_DEFAULTS) ||
    configurationState !== CONFIGURATION_STATES.DEFAULTS_BARE
  ) {
    return
  }
  removeTimeout('connecting')
  const accepted = await useDialog().showYesNo(
    t('noticeTitle'),
    i18n.getMessage('resetToCustomDefaultsDialog'),
    { yesText: t('resetToCustomDefaultsAccept'), noText: t('cancel') },
  )
  if (!accepted) return startTimer()
  await mspHelper.command(MspCode.MSP_RESET_CONF, [RESET_TYPES.CUSTOM_DEFAULTS]).catch(console.warn)
  // It has not told its number yet, under which its motors could be locked until somebody restarts it.
  if (!lastLink().ended) reinitializeConnection()
  return false
}

function reportProblems({ configurationProblems, activeSensors }: BoardConfig) {
  const possible = ['MOTOR_PROTOCOL_DISABLED', 'ACC_NEEDS_CALIBRATION'] as const
  const problems = possible
    .filter((name) => bitCheck(configurationProblems, CONFIGURATION_PROBLEM_FLAGS[name]))
    .filter((name) => name !== 'ACC_NEEDS_CALIBRATION' || hasSensor(activeSensors, 'acc'))
    .map((name) => ({ description: i18n.getMessage(`reportProblemsDialog${name}`) }))
  if (problems.length === 0) return
  const { open, close } = useDialogStore()
  open('ReportProblemsDialog', { problems }, { close })
}

/** Asks until an answer comes whole. Gives whether the next step may follow. */
async function take({ code, argument, ask, optional }: Step, link: Readonly<BoardLink>) {
  let replyIsComing = false
  const request = () =>
    MSP.promise(code, mspHelper.crunch(code, argument), {
      notifyTimeout: false,
      replyIsComing,
      // A board that has just been plugged in may still be starting.
      patient: !optional,
    })
  while (!link.ended) {
    try {
      await (ask ?? request)()
      return true
    } catch (error) {
      // A tab change sweeps all requests away, this one too; its answer still comes.
      replyIsComing = isMspCancelledError(error) && error.reason === 'cleanup'
      if (replyIsComing || error instanceof MspCrcError) continue
      if (isMspCancelledError(error)) return false
      console.warn(`Failed to request ${mspCodeName(code)}:`, error)
      // A board that refuses has answered.
      return optional === true || !(error instanceof MspTimeoutError)
    }
  }
  return false
}

/** Ends quietly when the link does, or when its board stops answering: then the timer has its turn. */
async function walk(steps: Step[], link: Readonly<BoardLink>) {
  const board = useFlightControllerStore()
  for (const step of steps) {
    if (step.from && !board.isApiVersionSupported(step.from)) continue
    if (step.when?.() === false) continue
    if (step.before && board.isApiVersionSupported(step.before)) continue
    if (!(await take(step, link)) || link.ended) return
    if ((await step.then?.(board.config)) === false || link.ended) return
  }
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
      lifecycle.reconnectStarted()
      dropStaleLink()
    }
  }
  addTimeout('connecting', expire, isRestarting ? 3000 : 10_000)
}

/** The transport has opened. */
export function startHandshake(): void {
  const connection = useConnectionStore()
  const board = useFlightControllerStore()
  const link = startLink()
  setExpertMode(Boolean(getConfig('expertMode').expertMode), { persist: false })
  if (connection.virtualMode) {
    connection.virtualApiVersion = DeviceHandler.devicePicker.virtualMspVersion
    setVirtualConfig(connection.virtualApiVersion)
    void walk(whichBoard, link)
    return
  }
  lifecycle.setPhase('HANDSHAKING')
  const opened = i18n.getMessage('serialPortOpened', connection.connectedTo || '')
  writeAppLog(opened, { quiet: true, spoken: true })
  board.resetState()
  MSP.listen(process_data)
  MSP.onTimeout = closeDeadLink
  // Once is enough: who does not leave then is no flight controller.
  if (!lifecycle.isRebootWindowOpen) MSP.onEcho = leaveCommandLine
  startTimer()
  const matters = areMotorsForgotten() || lifecycle.rebootTarget?.deviceIdentifier
  const first = matters ? [whoIsBack] : []
  void walk([...first, ...whatFirmware, ...whichBoard], link)
}
