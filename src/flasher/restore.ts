import { useFlightControllerStore } from '@/msp/board/flightController'
import { noteChange } from '@/msp/board/memory'
import { isInterrupted, isSilent, runBatch } from '@/msp/cli/cliBatch'
import {
  isMspCliSupported,
  MSP_CLI_MIN_FIRMWARE,
  ontoDefaults,
  saveViaCli,
  sendCliCommand,
} from '@/msp/cli/cliCommands'
import type { SaveResult } from '@/msp/cli/cliCommands'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { demandBoard } from './boardDetector'
import { LinkFailure, withMspLink } from './ownLink'

/** Gives a flashed board its settings back. */

/** Gives how many commands have failed. */
async function replay(lines: readonly string[], isOpen: () => boolean): Promise<number> {
  const end = lines.findIndex((line) => line.trim().toLowerCase() === 'save')
  const { errors } = await runBatch(end < 0 ? lines : lines.slice(0, end), {
    isOver: (errors) => !isOpen() || isSilent(errors),
    onError({ command, errors }) {
      // A lost link is no matter of this command.
      const values = { command, error: errors.join('; ') }
      if (isOpen()) writeAppLog(i18n.getMessage('firmwareFlasherRestoreCommandFailed', values))
    },
  })
  if (!isOpen()) throw new LinkFailure('lost')
  if (await isInterrupted(errors)) throw new LinkFailure('silent')
  return errors.length
}

/**
 * Gives how many commands were skipped; throws what the pilot should read when nothing is restored. The
 * settings go to the board of this number only; without one, the attached board is taken for theirs.
 */
export async function restore(
  path: string,
  baudRate: number,
  settings: string,
  deviceIdentifier?: string,
): Promise<number> {
  let saving: Promise<SaveResult> | undefined
  let skipped = 0
  try {
    await withMspLink(path, baudRate, async (isOpen) => {
      await demandBoard(deviceIdentifier)
      await MSP.promise(MspCode.MSP_FC_VERSION)
      if (!isMspCliSupported()) {
        const current = useFlightControllerStore().config.flightControllerVersion || 'unknown'
        const versions = { required: MSP_CLI_MIN_FIRMWARE, current }
        writeAppLog(i18n.getMessage('mspCliFirmwareTooOld', versions))
        throw new Error(t('mspCliFirmwareTooOld', versions))
      }
      // By this order it shows later whether the board has restarted.
      await mspHelper.disableArming()
      noteChange('mixed')
      try {
        skipped = await replay(ontoDefaults(settings.split(/\r?\n/)), isOpen)
        writeAppLog(t('buttonSaving'))
        saving = saveViaCli()
        const { ok, error } = await saving
        if (!ok) throw error
      } catch (error) {
        // It restarts with what it had before.
        if (isOpen()) await sendCliCommand('exit').catch(console.warn)
        throw error
      }
    })
  } catch (error) {
    // The board restarts once it has saved.
    const isLost = error instanceof LinkFailure && error.reason === 'lost'
    if (isLost && (await saving)?.ok) return skipped
    if (!(error instanceof LinkFailure)) throw error
    console.error('The settings could not be restored:', error)
    let text = t('firmwareFlasherRestoreConnectionFailed')
    if (error.reason === 'not opened') text = t('firmwareFlasherRestorePortHeld')
    throw new Error(text, { cause: error })
  }
  return skipped
}
