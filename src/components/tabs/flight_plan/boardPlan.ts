import { noteChange } from '@/msp/board/memory'
import { runBatch } from '@/msp/cli/cliBatch'
import { firstCliError, sendCliCommand } from '@/msp/cli/cliCommands'
import { saveAndRebootViaCli } from '@/msp/session/reboot'
import { i18n } from '@/shell/i18n'
import { withSaveFailureMessage } from '../shared/saveFailure'
import { fromCommand, insertion, toCommand } from './waypoint'
import type { Waypoint } from './waypoint'

/** The exchange of plans with the board. Ends at the first command that it refuses or leaves unanswered. */

const timeoutMs = 5000

async function listWaypoints(): Promise<string[]> {
  const lines = await sendCliCommand('waypoint list', { timeoutMs })
  const refusal = firstCliError(lines)
  if (refusal !== null) throw new Error(refusal)
  return lines
}

export async function readBoardPlan(): Promise<Waypoint[]> {
  const plan: Waypoint[] = []
  for (const line of await listWaypoints()) {
    const waypoint = fromCommand(line, plan.length)
    if (waypoint) plan.push(waypoint)
  }
  return plan
}

async function replacePlan(commands: readonly string[]): Promise<void> {
  const { errors } = await runBatch(['waypoint clear', ...commands], {
    commandTimeoutMs: timeoutMs,
    isOver: (errors) => errors.length > 0,
  })
  if (errors[0]) throw new Error(errors[0].errors.join('; '))
}

/** Nobody knows whether the board has saved. It is connected anew, and restarted if it has not. */
class LostSave extends Error {}

/** Either all of the plan gets there, or the board keeps the one that it has. */
export async function writeBoardPlan(plan: readonly Waypoint[]): Promise<void> {
  const listing = await listWaypoints()
  const before = listing.map((line) => line.trim()).filter((line) => line.startsWith(insertion))
  const takeBack = noteChange('mixed')
  try {
    await replacePlan(plan.map(toCommand))
    const { ok, refused, error } = await saveAndRebootViaCli()
    if (refused) throw error
    if (!ok) throw new LostSave('The board did not answer "save"', { cause: error })
  } catch (error) {
    if (error instanceof LostSave) throw error
    await replacePlan(before)
    takeBack()
    throw withSaveFailureMessage(error, i18n.getMessage('flightPlanFCRefused'))
  }
}
