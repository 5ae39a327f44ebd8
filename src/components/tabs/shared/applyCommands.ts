import { onBeforeUnmount, reactive } from 'vue'
import { boardNameIn } from '@/flasher/configText'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { noteChange } from '@/msp/board/memory'
import { isInterrupted, isSilent, useCliBatch } from '@/msp/cli/cliBatch'
import type { BatchError } from '@/msp/cli/cliBatch'
import {
  askWhetherRestarted,
  isConnectionClosedError,
  isMspCliSupported,
  MSP_CLI_MIN_FIRMWARE,
  resetsBoard,
  sendCliCommand,
} from '@/msp/cli/cliCommands'
import { MspCode } from '@/msp/protocol/codes'
import { CliClosedError } from '@/msp/protocol/commandLine'
import { MSP } from '@/msp/protocol/MSP'
import { saveAndRebootViaCli, scheduleRebootReconnect } from '@/msp/session/reboot'
import { useConnectionStore } from '@/shell/connection'
import { useDialog } from '@/shell/dialogs/useDialog'
import { errorText } from '@/shell/errorText'
import { eventBus } from '@/shell/eventBus'
import { i18n, t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { withSaveFailureMessage } from './saveFailure'
import { read, useSaveRunner } from './saveRoad'

/** Tells why something cannot be done. The text may hold HTML. */
export const warn = (text: string) =>
  useDialog().openInfo(t('warningTitle'), text, undefined, { confirmText: t('close') })

/** Whether the board hears commands between MSP frames; says why not. */
function ensureMspCliAvailable(): boolean {
  if (useConnectionStore().virtualMode) {
    warn(i18n.getMessage('presetsVirtualModeCliUnsupported'))
    return false
  }
  if (isMspCliSupported()) return true
  const current = useFlightControllerStore().config.flightControllerVersion || '?'
  warn(i18n.getMessage('mspCliFirmwareTooOld', { required: MSP_CLI_MIN_FIRMWARE, current }))
  return false
}

/** A dump names the board whose pins are in it. Asks the pilot when that is not his. */
async function isForThisBoard(lines: readonly string[]): Promise<boolean> {
  const { boardName } = useFlightControllerStore().config
  const named = resetsBoard(lines) && boardNameIn(lines.join('\n'))
  if (!named || !boardName || named.toUpperCase() === boardName.toUpperCase()) return true
  const text = i18n.getMessage('commandsForOtherBoard', [named, boardName])
  return useDialog().showYesNo(t('warningTitle'), text, {
    yesText: t('presetsWarningDialogYesButton'),
    noText: t('cancel'),
  })
}

/** The board forgets the commands as it restarts. */
async function leaveWithoutSaving() {
  try {
    await sendCliCommand('exit')
  } catch (error) {
    if (!isConnectionClosedError(error)) console.error('Failed to send exit:', error)
  }
  scheduleRebootReconnect()
}
/** The same when something has come between, with the text that says what. */
async function leaveAfterFailure(text: TextKeyWith): Promise<never> {
  await leaveWithoutSaving()
  throw withSaveFailureMessage(new Error(text), i18n.getMessage(text))
}
/** The same for a page that closes. */
const leaveAtOnce = (say: (bytes: Uint8Array<ArrayBuffer>) => void) =>
  say(MSP.encode_message_cli('exit'))

/** Within the others, these would have the board keep a part of them, or forget it. */
const endsCommands = (line: string) => /^\s*(save|exit|reboot)\b/i.test(line)

/** An adjustment may do so at once, by where the radio's switch stands. */
const selectsProfile = (line: string) => /^\s*(\w*profile|defaults|adjrange)\b/i.test(line)

/** The profiles that get the settings now. A switch of the radio can change them at any moment. */
async function profilesInUse(): Promise<string> {
  await read([MspCode.MSP_STATUS_EX])
  const { profile, rateProfile, batteryProfile } = useFlightControllerStore().config
  return [profile, rateProfile, batteryProfile].join()
}

async function saveAndReboot() {
  const { ok, refused, error } = await saveAndRebootViaCli()
  if (ok) return
  if (!refused) throw error
  await leaveWithoutSaving()
  throw withSaveFailureMessage(error, i18n.getMessage('commandsSaveRefused', errorText(error)))
}

interface ApplyOptions {
  /** Tells the pilot that all commands were kept; by default, that his settings were restored. */
  done?: TextKeyWith
  commandTimeoutMs?: number
}

/**
 * Sends many commands to the board and has it keep them, after which it restarts. Until all is done,
 * no other tab opens: its next save would keep the half. `dialogs` is what `CliBatchDialogs` is bound
 * to.
 */
export function useApplyCommands() {
  const batch = useCliBatch()
  const { isSaving, runSave } = useSaveRunner()
  let isGone = false
  onBeforeUnmount(() => {
    isGone = true
    batch.cancel()
    dialogs.onDecide(false)
  })

  const dialogs = reactive({
    /** In percent, while the commands run. */
    progress: undefined as number | undefined,
    refused: [] as BatchError[],
    /** The pilot's word on what becomes of the rest. */
    onDecide: (() => {}) as (saves: boolean) => void,
  })
  async function isSavedAnyway(refused: BatchError[]) {
    dialogs.refused = refused
    const saves = await new Promise<boolean>((decide) => (dialogs.onDecide = decide))
    dialogs.refused = []
    return saves
  }

  /** To be asked anew after every wait: the tab may have gone with its board. */
  const boardHears = () => !isGone && ensureMspCliAvailable()

  /** Only a lost link ends the tab while it applies commands. */
  function demandLink() {
    if (isGone || !useConnectionStore().connectionValid) throw new CliClosedError(false)
  }

  /** Gives whether the board has taken and kept every command. */
  async function apply(
    lines: readonly string[],
    { done = 'userBackupRestoreSuccess', commandTimeoutMs }: ApplyOptions = {},
  ): Promise<boolean> {
    let isWhole = false
    const confirm = async () => (await isForThisBoard(lines)) && !isGone
    const task = async () => {
      const commands = lines.filter((line) => !endsCommands(line))
      // Commands that select one themselves know where they go.
      const profiles = commands.some(selectsProfile) ? undefined : await profilesInUse()
      dialogs.progress = 0
      // From the first command on, nothing but the whole must ever be stored.
      noteChange('mixed')
      eventBus.$on('page-end', leaveAtOnce)
      try {
        const { errors } = await batch.runBatch(commands, {
          commandTimeoutMs,
          isOver: isSilent,
          onProgress: ({ index, total }) => (dialogs.progress = Math.round((index / total) * 100)),
        })
        dialogs.progress = undefined
        let isCutShort = await isInterrupted(errors)
        demandLink()
        if (profiles && errors.every((error) => error.isAnswered)) {
          const now = await profilesInUse().catch(console.warn)
          demandLink()
          if (now && now !== profiles) return await leaveAfterFailure('commandsProfileChanged')
          isCutShort = !now
        }
        if (errors.length > 0 && !isCutShort) {
          const isWanted = await isSavedAnyway(errors)
          demandLink()
          if (!isWanted) return await leaveWithoutSaving()
          // The pilot may have taken his time.
          isCutShort = (await askWhetherRestarted()) === true
        }
        if (isCutShort) return await leaveAfterFailure('commandsNotAnswered')
        await saveAndReboot()
        isWhole = errors.length === 0
        writeAppLog(
          isWhole ? i18n.getMessage(done) : i18n.getMessage('commandsSavedInPart', errors.length),
        )
      } finally {
        dialogs.progress = undefined
        eventBus.$off('page-end', leaveAtOnce)
      }
    }
    await runSave(task, { confirm })
    return isWhole
  }

  return { boardHears, apply, dialogs, isSaving }
}
