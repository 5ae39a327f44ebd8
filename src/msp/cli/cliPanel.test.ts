// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useConnectionStore } from '@/shell/connection'
import { useDialogStore } from '@/shell/dialogs/store'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { installCliPanel } from './cliPanel'
import { useFlightControllerStore } from '../board/flightController'
import { connect } from '../session/testLink'

vi.mock('../protocol/MSP', () => ({
  get MSP() {
    return board.msp
  },
}))
// The panel sees the same scripted link here as through `MSP`, so one `connected` flag serves
// both.
vi.mock('@/connection/serial', () => ({
  get serial() {
    return board.link
  },
}))

let board: ReturnType<typeof connect>
beforeEach(() => {
  board = connect()
  useFlightControllerStore().config.apiVersion = '1.47.0'
  useConnectionStore().connectLock = false
  installCliPanel()
  // Installing twice must not add a second listener: the shortcut would then open the dialog twice
  // and break the `toHaveBeenCalledOnce` below.
  installCliPanel()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * These events do not bubble, so the key must go to the very element that listens.
 */
const press = (target: EventTarget, key: string, ctrlKey = false) =>
  target.dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey }))

// The setup allows the panel to open; each row takes away one condition.
it.each([
  { when: 'in the CLI tab', change: () => (useNavigationStore().activeTab = 'cli') },
  { when: 'while a save runs', change: () => (useConnectionStore().connectLock = true) },
  { when: 'without a link', change: () => (board.link.connected = false) },
  {
    when: 'with old firmware',
    change: () => (useFlightControllerStore().config.apiVersion = '1.46.0'),
  },
])('does not open $when', ({ change }) => {
  change()
  press(document, 'i', true)
  expect(useDialogStore().activeDialog).toBeNull()
})

it('runs what is typed, and shows the answer as text', async () => {
  const open = vi.spyOn(useDialogStore(), 'open')
  press(document, 'i', true)
  expect(open).toHaveBeenCalledOnce()

  // The test supplies the two fields itself, as no dialog is rendered. They are there before the
  // wait, in which the panel empties the old answer and moves the focus.
  document.body.innerHTML = '<textarea id="cli-response">old</textarea><input id="cli-command">'
  const [response, command] = document.querySelectorAll<HTMLInputElement>('body > *')
  if (!response || !command) throw new Error('The fields are missing')
  await board.wait(100)
  expect([response.value, document.activeElement]).toEqual(['', command])

  command.value = 'get name'
  // Leaving the field changed sends nothing; it takes Enter.
  command.dispatchEvent(new Event('change'))
  expect(board.sent).toEqual([])
  press(command, 'Enter')
  board.answer('name = <b>Owl</b>')
  expect([command.value, response.value]).toEqual(['', '\nname = <b>Owl</b>\n\n'])

  // The field is empty by now, so this Enter sends nothing, as the final list of two commands
  // shows.
  press(command, 'Enter')
  command.value = 'silent'
  press(command, 'Enter')
  await board.wait(5000)
  expect(board.sent).toEqual(['get name', 'silent'])
  expect(response.value).toContain('Timed out after 5000ms')
})
