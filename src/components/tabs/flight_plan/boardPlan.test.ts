// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, onTestFinished, vi } from 'vitest'
import { connectMsp } from '../../../../test/board/connectMsp'
import { holdsHalfSave } from '@/msp/board/memory'
import { sendCliCommand } from '@/msp/cli/cliCommands'
import { readBoardPlan, writeBoardPlan } from './boardPlan'
import { createWaypoint, toCommand } from './waypoint'

const plan = (...latitudes: number[]) => latitudes.map((latitude) => createWaypoint({ latitude }))

/** A board that has a plan already. */
async function openBoard() {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const board = await connectMsp({ api: '1.49' })
  board.store.config.deviceIdentifier = 'wren'
  // Sent before a test sets its faults, so these commands do not count towards them.
  for (const command of plan(1, 2).map(toCommand)) await sendCliCommand(command)
  const write = async (...latitudes: number[]) => {
    const outcome = writeBoardPlan(plan(...latitudes)).then(
      () => 'saved',
      // The pilot is told that the board keeps its old plan.
      (error: object) => ('saveFailureMessage' in error ? 'refused' : 'failed'),
    )
    // Two minutes on the fake clock outlast the command timeouts and the restart. The outcome has
    // its handlers already, so a rejection on the way is caught.
    await vi.advanceTimersByTimeAsync(120_000)
    return outcome
  }
  return { board, write }
}
const latitudes = async () => (await readBoardPlan()).map(({ latitude }) => latitude)

it.each([
  ['a waypoint', 3],
  ['the save', 6],
])('puts the old plan back when the board refuses %s', async (_, after) => {
  const { board, write } = await openBoard()
  // For three waypoints the board gets the listing, the clearing, three insertions, the listing
  // that checks them, and the save. After 3 good commands the second waypoint is refused, after 6
  // the save.
  board.faults.cliError = { after, times: 1 }
  expect(await write(3, 4, 5)).toBe('refused')
  expect([await latitudes(), holdsHalfSave()]).toEqual([[1, 2], false])
})

it.each([
  { times: 1, outcome: 'saved', held: [3, 4] },
  { times: 2, outcome: 'refused', held: [1, 2] },
])(
  'lets no plan be stored that was damaged $times times on its way',
  async ({ times, outcome, held }) => {
    const { board, write } = await openBoard()
    const { live } = board.settings
    vi.spyOn(board.commands, 'push').mockImplementation((line) => {
      const plan = Buffer.from(live.waypoints ?? []).toString()
      // Damages the plan just before it is listed for checking. One damage is mended by the second
      // try; two use up both tries, and the old plan is put back.
      const isDamaged = line === 'waypoint list' && plan.includes(' 4.0000000') && times-- > 0
      if (isDamaged) live.waypoints = Buffer.from(plan.replace(' 4.0000000', ' 1.0000000'))
      return 0
    })
    expect(await write(3, 4)).toBe(outcome)
    expect([await latitudes(), holdsHalfSave()]).toEqual([held, false])
  },
)

it('lets no tab store half a plan when the board falls silent', async () => {
  const { board, write } = await openBoard()
  // The listing, the clearing and the first waypoint are answered, then nothing is, not even the
  // attempt to put the old plan back. So the board is left with [3], and the note of a half save
  // has to stay.
  board.faults.silent = { after: 3 }
  expect(await write(3, 4, 5)).toBe('failed')
  delete board.faults.silent
  expect([await latitudes(), holdsHalfSave()]).toEqual([[3], true])
})
