import { firstCliError, sendCliCommand } from '@/msp/cli/cliCommands'
import { scheduleRebootReconnect } from '@/msp/session/reboot'
import { i18n } from '@/shell/i18n'
import { withSaveFailureMessage } from '../shared/saveRoad'
import { fromCommand, insertion, toCommand } from './waypoint'
import type { Waypoint } from './waypoint'

/** The exchange of plans with the board. Ends at the first command that it refuses or leaves unanswered. */

async function run(command: string): Promise<string[]> {
  const lines = await sendCliCommand(command, { timeoutMs: 5000 })
  const refusal = firstCliError(lines)
  if (refusal !== null) throw new Refusal(refusal)
  return lines
}
class Refusal extends Error {}
/** The board may have saved, and restart. */
class LostSave extends Error {}

/** The board restarts, unless it refuses. When its answer is late, it may still do so. */
async function save() {
  try {
    await run('save')
  } catch (error) {
    if (error instanceof Refusal) throw error
    scheduleRebootReconnect()
    throw new LostSave('The board did not answer "save"', { cause: error })
  }
  scheduleRebootReconnect()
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

/** Either all of the plan gets there, or the board keeps the one that it has. */
export async function writeBoardPlan(plan: readonly Waypoint[]): Promise<void> {
  const listing = await run('waypoint list')
  const before = listing.map((line) => line.trim()).filter((line) => line.startsWith(insertion))
  try {
    await replacePlan(plan.map(toCommand))
    await save()
  } catch (error) {
    if (error instanceof LostSave) throw error
    // The next save of any tab would keep what the board's memory holds now.
    await replacePlan(before)
    throw withSaveFailureMessage(error, i18n.getMessage('flightPlanFCRefused'))
  }
}
