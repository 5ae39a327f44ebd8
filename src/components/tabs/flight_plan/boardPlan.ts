import { firstCliError, sendCliCommand } from '@/msp/cli/cliCommands'
import { scheduleRebootReconnect } from '@/msp/session/reboot'
import { fromCommand, toCommand } from './waypoint'
import type { Waypoint } from './waypoint'

/** The exchange of plans with the board. Ends at the first command that it refuses or leaves unanswered. */

async function run(command: string): Promise<string[]> {
  const lines = await sendCliCommand(command, { timeoutMs: 5000 })
  const refusal = firstCliError(lines)
  if (refusal !== null) throw new Refusal(refusal)
  return lines
}
class Refusal extends Error {}

/** The board restarts, unless it refuses. When its answer is late, it may still do so. */
async function save() {
  try {
    await run('save')
  } catch (error) {
    if (!(error instanceof Refusal)) scheduleRebootReconnect()
    throw error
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

export async function writeBoardPlan(plan: readonly Waypoint[]): Promise<void> {
  await run('waypoint clear')
  for (const [index, waypoint] of plan.entries()) await run(toCommand(waypoint, index))
  await save()
}
