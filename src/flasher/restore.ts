import { useFlightControllerStore } from '@/msp/board/flightController'
import {
  cliErrorLines,
  isMspCliSupported,
  MSP_CLI_MIN_FIRMWARE,
  ontoDefaults,
  saveViaCli,
  sendCliCommand,
  trimCommand,
} from '@/msp/cli/cliCommands'
import { CliClosedError } from '@/msp/protocol/commandLine'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { errorText } from '@/shell/errorText'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { LinkFailure, withMspLink } from './ownLink'

/** Gives a flashed board its settings back. */

const pauseBetween = 15

/** Gives what the board has against a command, if anything. */
async function run(command: string): Promise<string> {
  try {
    return cliErrorLines(await sendCliCommand(command)).join('; ')
  } catch (error) {
    return errorText(error)
  }
}

/** Gives how many commands have failed. */
async function replay(lines: readonly string[], isOpen: () => boolean): Promise<number> {
  let failed = 0
  for (const line of lines.map(trimCommand)) {
    if (line.toLowerCase() === 'save') break
    if (line === '' || line.startsWith('#')) continue
    const error = await run(line)
    // A lost link is no matter of this command.
    if (!isOpen()) throw new LinkFailure('lost')
    if (error) {
      failed++
      writeAppLog(i18n.getMessage('firmwareFlasherRestoreCommandFailed', { command: line, error }))
    }
    await pause(pauseBetween)
  }
  return failed
}

/** Gives how many commands were skipped; throws what the pilot should read when nothing is restored. */
export async function restore(path: string, baudRate: number, backup: string): Promise<number> {
  let isSaving = false
  let skipped = 0
  try {
    await withMspLink(path, baudRate, async (isOpen) => {
      await MSP.promise(MspCode.MSP_FC_VERSION)
      if (!isMspCliSupported()) {
        const current = useFlightControllerStore().config.flightControllerVersion || 'unknown'
        const versions = { required: MSP_CLI_MIN_FIRMWARE, current }
        writeAppLog(i18n.getMessage('mspCliFirmwareTooOld', versions))
        throw new Error(t('mspCliFirmwareTooOld', versions))
      }
      skipped = await replay(ontoDefaults(backup.split(/\r?\n/)), isOpen)
      writeAppLog(t('buttonSaving'))
      isSaving = true
      const { refused, error } = await saveViaCli()
      // A board that restarts at once has no time to answer.
      if (refused || error instanceof CliClosedError) throw error
    })
  } catch (error) {
    // The board restarts once it has saved.
    if (isSaving && error instanceof LinkFailure && error.reason === 'lost') return skipped
    if (!(error instanceof LinkFailure)) throw error
    console.error('The settings could not be restored:', error)
    throw new Error(t('firmwareFlasherRestoreConnectionFailed'), { cause: error })
  }
  return skipped
}
