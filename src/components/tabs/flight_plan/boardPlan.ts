import { noteChange } from '@/msp/board/memory'
import { runBatch } from '@/msp/cli/cliBatch'
import { firstCliError, sendCliCommand } from '@/msp/cli/cliCommands'
import { saveAndRebootViaCli } from '@/msp/session/reboot'
import { i18n } from '@/shell/i18n'
import { undoSave, withSaveFailureMessage } from '../shared/saveFailure'
import { fromCommand, insertion, isSameWaypoint, toCommand } from './waypoint'
import type { Waypoint } from './waypoint'

/** The exchange of plans with the board. Ends at the first command that it refuses or leaves unanswered. */

const timeoutMs = 5000

async function listWaypoints(): Promise<string[]> {
  const lines = await sendCliCommand('waypoint list', { timeoutMs })
  const refusal = firstCliError(lines)
  if (refusal !== null) throw new Error(refusal)
  return lines
}

function parsePlan(lines: readonly string[]): Waypoint[] {
  const plan: Waypoint[] = []
  for (const line of lines) {
    const waypoint = fromCommand(line, plan.length)
    if (waypoint) plan.push(waypoint)
  }
  return plan
}

export const readBoardPlan = async () => parsePlan(await listWaypoints())

/** Whether the board has what it was sent: the command line has no checksum. */
async function holdsPlan(commands: readonly string[]): Promise<boolean> {
  const sent = parsePlan(commands)
  // What makes no sense is not what was sent.
  const held = await readBoardPlan().catch(() => undefined)
  return (
    held?.length === sent.length && sent.every((waypoint, i) => isSameWaypoint(waypoint, held[i]))
  )
}

async function replacePlan(commands: readonly string[], tries = 2): Promise<void> {
  const { errors } = await runBatch(['waypoint clear', ...commands], {
    commandTimeoutMs: timeoutMs,
    isOver: (errors) => errors.length > 0,
  })
  if (errors[0]) throw new Error(errors[0].errors.join('; '))
  if (await holdsPlan(commands)) return
  if (tries === 1) throw new Error('The board holds another plan than it was sent')
  await replacePlan(commands, tries - 1)
}

/** Nobody knows whether the board has saved. It is connected anew, and restarted if it has not. */
class LostSave extends Error {}

const refuse = (error: unknown): never => {
  throw withSaveFailureMessage(error, i18n.getMessage('flightPlanFCRefused'))
}

/** Either all of the plan gets there, or the board keeps the one that it has. */
export async function writeBoardPlan(plan: readonly Waypoint[]): Promise<void> {
  const listing = await listWaypoints().catch(refuse)
  const before = listing.map((line) => line.trim()).filter((line) => line.startsWith(insertion))
  const takeBack = noteChange('mixed')
  try {
    await replacePlan(plan.map(toCommand))
    const { ok, refused, error } = await saveAndRebootViaCli()
    if (refused) throw error
    if (!ok) throw new LostSave('The board did not answer "save"', { cause: error })
  } catch (error) {
    if (error instanceof LostSave) throw error
    if (await undoSave(() => replacePlan(before).then(takeBack))) refuse(error)
    throw error
  }
}
