import { noteChange } from '@/msp/board/memory'
import { firstCliError, sendCliCommand } from '@/msp/cli/cliCommands'
import type { SaveResult } from '@/msp/cli/cliCommands'
import { saveAndRebootViaCli } from '@/msp/session/reboot'
import { i18n } from '@/shell/i18n'
import { withSaveFailureMessage } from '../shared/saveRoad'
import { fromCommand, insertion, toCommand } from './waypoint'
import type { Waypoint } from './waypoint'

/** The exchange of plans with the board. Ends at the first command that it refuses or leaves unanswered. */

async function run(command: string): Promise<string[]> {
  const lines = await sendCliCommand(command, { timeoutMs: 5000 })
  const refusal = firstCliError(lines)
  if (refusal !== null) throw new Error(refusal)
  return lines
}

export async function readBoardPlan(): Promise<Waypoint[]> {
  const plan: Waypoint[] = []
  for (const line of await run('waypoint list')) {
    const waypoint = fromCommand(line, plan.length)
    if (waypoint) plan.push(waypoint)
  }
  return plan
}

async function replacePlan(commands: readonly string[]): Promise<void> {
  await run('waypoint clear')
  for (const command of commands) await run(command)
}

async function replaceAndSave(plan: readonly Waypoint[]): Promise<SaveResult> {
  try {
    await replacePlan(plan.map(toCommand))
  } catch (error) {
    return { ok: false, refused: true, error }
  }
  return saveAndRebootViaCli()
}

/** Either all of the plan gets there, or the board keeps the one that it has. */
export async function writeBoardPlan(plan: readonly Waypoint[]): Promise<void> {
  const listing = await run('waypoint list')
  const before = listing.map((line) => line.trim()).filter((line) => line.startsWith(insertion))
  // Until all is done, the next save of any other tab would keep a part.
  const takeBack = noteChange('part')
  const { ok, refused, error } = await replaceAndSave(plan)
  if (ok) return
  // It may be restarting.
  if (!refused) throw error
  await replacePlan(before)
  takeBack()
  throw withSaveFailureMessage(error, i18n.getMessage('flightPlanFCRefused'))
}
