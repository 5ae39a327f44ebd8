// @vitest-environment jsdom
import '@/shell/storeRoot'
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { createApp } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import type { Options } from '../../../../test/board/core'
import { expectErrors } from '../../../../test/console'
import { ConnectLock, useConnectionStore } from '@/shell/connection'
import { useDialogStore } from '@/shell/dialogs/store'
import { useLogStore } from '@/shell/log/store'
import { useApplyCommands } from './applyCommands'

// The log store is shared by the tests, and several of them compare all of its entries.
beforeEach(() => {
  useLogStore().clear()
})

/**
 * Mounts a bare component around the composable, because its unmount hook needs one. Calling leave
 * runs that hook, which is how these tests lose the tab in the middle of a run.
 */
async function openTab(options: Partial<Options> = {}) {
  const board = await connectMsp(options)
  useConnectionStore().link = { is: 'CONNECTED' }
  let tab!: ReturnType<typeof useApplyCommands>
  const app = createApp({ setup: () => ((tab = useApplyCommands()), () => null) })
  app.mount(document.createElement('div'))
  onTestFinished(() => app.unmount())
  return { ...tab, board, leave: () => app.unmount() }
}
const failures = () => useLogStore().entries.filter(({ failure }) => failure)

it('tells of firmware that hears no commands', async () => {
  const { boardHears, board } = await openTab({ firmware: '4.5.3' })
  expect(boardHears()).toBe(false)
  expect(useDialogStore().activeDialog).toMatchObject({ props: { text: 'mspCliFirmwareTooOld' } })
  expect(board.commands).toEqual([])
})

// Without an answer, no question may appear. The first row differs from the board's name only in
// case, and the row with an empty first part lacks the line that resets the board, so neither
// asks.
it.each([
  { made: 'wren 7', sent: true },
  { made: 'OTHER', answer: 'yes', sent: true },
  { made: 'OTHER', answer: 'no', sent: false },
  // A preset that has kept its author's line is no dump of his board.
  { made: 'OTHER', first: [], sent: true },
])('asks before a board gets the dump of another one: %o', async (dump) => {
  const { made, first = ['defaults nosave'], answer, sent } = dump
  const { apply, board, leave } = await openTab()
  expect(board.store.config.boardName).toBe('Wren 7')
  // Whatever dialog is open by now must not be taken for the question that apply may ask.
  useDialogStore().close()
  // Not awaited, since apply may be waiting for the answer given below.
  const applied = apply([...first, `board_name ${made}`, 'set align_mag = CW90'])
  const { activeDialog } = useDialogStore()
  expect(activeDialog !== null).toBe(answer !== undefined)
  if (answer) (activeDialog?.listeners as Record<string, () => void>)[answer]?.()
  if (sent) await vi.waitFor(() => expect(board.commands).toContain('set align_mag = CW90'))
  else expect([await applied, board.commands]).toEqual([false, []])
  // The next test must not see the end of this.
  if (sent) expectErrors(/^Save failed: .* connection closed/)
  // Ends the run before it is through, so apply settles here instead of carrying on into the next
  // test.
  leave()
  await applied
})

// One command is refused and the pilot saves the rest. The board does get its save, yet apply
// gives false, because true is kept for a run in which every command was taken. The log then holds
// a note of a partial save, not a failure.
it('holds the link until the pilot has decided on what was refused', async () => {
  const { apply, dialogs, board } = await openTab({ faults: { cliError: { times: 1 } } })
  const applied = apply(['set x = 1', 'set align_mag = CW90'])
  // The list fills only once the batch is over, and apply then waits for onDecide, so the lock is
  // checked while the question stands.
  await vi.waitFor(() => expect(dialogs.refused).toMatchObject([{ command: 'set x = 1' }]))
  expect(ConnectLock.locked).toBe(true)
  dialogs.onDecide(true)
  expect(await applied).toBe(false)
  expect(ConnectLock.locked).toBe(false)
  expect(board.commands.at(-1)).toBe('save')
  expect(failures()).toEqual([])
  expect(useLogStore().entries.map(({ message }) => message)).toEqual(['commandsSavedInPart'])
})

it.each([{ refuses: true }, { refuses: false }])(
  'a save that the board refuses is no success: $refuses',
  async ({ refuses }) => {
    if (refuses) expectErrors(/^Save failed: .*ERROR: save/)
    // The fault lets the one setting pass and hits the command after it, which is the save.
    const faults = refuses ? { cliError: { after: 1 } } : {}
    const { apply } = await openTab({ faults })
    expect(await apply(['set align_mag = CW90'])).toBe(!refuses)
    expect(failures()).toHaveLength(refuses ? 1 : 0)
  },
)

it('goes no further than the command that was running when the board was lost', async () => {
  expectErrors(/^Save failed: .* connection closed/)
  // Late answers keep the first command running long enough for the tab to leave during it. The
  // second command and the save must then never reach the board.
  const { apply, board, leave } = await openTab({ faults: { cliLate: { ms: 50 } } })
  const applied = apply(['set align_mag = CW90', 'set align_mag = CW180'])
  await vi.waitFor(() => expect(board.commands).toHaveLength(1))
  leave()
  expect(await applied).toBe(false)
  expect(board.commands).toHaveLength(1)
  expect(failures()).toHaveLength(1)
})
