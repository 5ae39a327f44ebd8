// @vitest-environment jsdom
import '@/shell/storeRoot'
import { afterEach, expect, it, vi } from 'vitest'
import { board, connect, wait } from '../../../../test/board/session'
import { unsavedSettings } from '@/msp/board/memory'
import { disconnect } from '@/msp/session/boardLink'
import { readBoardPlan, writeBoardPlan } from './boardPlan'
import { fromCommand } from './waypoint'

// The factory runs before the imports, so it may only use what it defines itself.
vi.mock('@/shell/tabs/components', () => {
  const load = () => Promise.resolve({ default: {} })
  return { tabComponents: { landing: load, setup: load } }
})
afterEach(async () => {
  await disconnect()
  await wait(1500)
})

/**
 * Altitudes are in centimetres, as on the board's command line: 1000 is read as 33 feet, since
 * 1000 / 30.48 is 32.8. The index gives each line its number.
 */
const planOf = (...altitudes: number[]) =>
  altitudes.flatMap((altitude, i) => {
    const line = `waypoint insert ${i} 47.1000000 8.1000000 ${altitude} 500 FLYOVER 0 ORBIT`
    return fromCommand(line, i) ?? []
  })
/**
 * Both outcomes are handled before the wait, so a failure during that second is not reported as an
 * unhandled rejection. A success comes back wrapped, and thus can't be mistaken for 'failed'.
 */
async function settled<T>(work: Promise<T>) {
  const result = work.then(
    (value) => ({ value }),
    () => 'failed',
  )
  await wait(1000)
  return result
}
const stored = () => Buffer.from(board.settings.stored.waypoints ?? []).toString()

it('the board keeps the plan that it has until it has taken all of the new one', async () => {
  await connect()
  await settled(writeBoardPlan(planOf(1000)))
  await wait(3000)
  const first = stored()
  expect(first).toMatch(/^waypoint insert 0 .*FLYOVER 0 ORBIT$/)

  await disconnect()
  await wait(1500)
  const { stored: memory } = board.settings
  // With two waypoints to write, the first word fails the work halfway, after insert 0, and the
  // second only when all of them have been sent.
  for (const refused of ['waypoint insert 1', 'save']) {
    await connect()
    Object.assign(board.settings.live, { waypoints: memory.waypoints })
    board.settings.save()
    vi.spyOn(board.commands, 'push').mockImplementation((line) => {
      if (line.startsWith(refused)) board.faults.cliError = { times: 1 }
      return 1
    })
    // Stands on both sides of the comparison, so that a failing round shows which command was
    // refused.
    const what = [refused]
    expect([what, await settled(writeBoardPlan(planOf(2000, 3000)))]).toEqual([what, 'failed'])
    expect([stored(), unsavedSettings()]).toEqual([first, undefined])
    expect(await settled(readBoardPlan())).toMatchObject({ value: { length: 1 } })
    await disconnect()
    await wait(1500)
  }
})
