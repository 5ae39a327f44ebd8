// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { connect } from '../../../test/scriptedLink'
import { useConnectionStore } from '@/shell/connection'
import { useDialogStore } from '@/shell/dialogs/store'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { installCliPanel, runTypedCommand } from './cliPanel'
import { useFlightControllerStore } from '../board/flightController'
import { areMotorsLocked, noteRestart, unsavedSettings } from '../board/memory'

vi.mock('../protocol/MSP', () => ({
  get MSP() {
    return board.msp
  },
}))
vi.mock('@/connection/serial', () => ({
  get serial() {
    return board.link
  },
}))
const followRestart = vi.hoisted(() => vi.fn())
vi.mock('../session/reboot', () => ({ scheduleRebootReconnect: followRestart }))

let board: ReturnType<typeof connect>
beforeEach(() => {
  board = connect()
  Object.assign(useFlightControllerStore().config, { apiVersion: '1.47.0', deviceIdentifier: '7' })
  Object.assign(useConnectionStore(), { connectLock: false, link: { is: 'IDLE' } })
  noteRestart()
  installCliPanel()
  installCliPanel()
})
afterEach(() => vi.useRealTimers())

const press = () =>
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'i', ctrlKey: true }))

it.each([
  { when: 'in the CLI tab', change: () => (useNavigationStore().activeTab = 'cli') },
  { when: 'while a save runs', change: () => (useConnectionStore().connectLock = true) },
  { when: 'without a link', change: () => (board.link.connected = false) },
  {
    when: 'on the demo board',
    change: () => (useConnectionStore().link = { is: 'CONNECTED', path: 'virtual' }),
  },
  {
    when: 'with old firmware',
    change: () => (useFlightControllerStore().config.apiVersion = '1.46.0'),
  },
])('does not open $when', ({ change }) => {
  change()
  press()
  expect(useDialogStore().activeDialog).toBeNull()
})

it('opens once, and in the place of no other dialog', () => {
  const dialogs = useDialogStore()
  const question = dialogs.open('YesNoDialog', { title: '', text: '' }, { yes() {}, no() {} })
  press()
  expect(dialogs.activeDialog).toBe(question)
  dialogs.close()
  press()
  const panel = dialogs.activeDialog
  expect(panel?.type).toBe('InteractiveDialog')
  press()
  expect(dialogs.activeDialog).toBe(panel)
})

it.each([
  ['get motor_poles', ['motor_poles = 14'], false],
  ['DIFF all', ['set name = Owl'], false],
  ['feature 3D', ['Enabled 3D'], true],
  ['feature 4D', ['###ERROR: feature: no such feature###'], false],
  ['feature 3D', undefined, true],
])('locks the motors by what may bear on them: %s, %j', async (command, answer, isLocked) => {
  const answered = runTypedCommand(command).catch((error) => [error.message])
  if (answer) board.answer(...answer)
  await board.wait(5000)
  expect(await answered).toEqual([
    answer?.[0] ?? `Timed out after 5000ms waiting for response to "${command}"`,
    ...(answer ? [''] : []),
  ])
  expect([areMotorsLocked(), unsavedSettings() !== undefined]).toEqual([isLocked, isLocked])
})

it.each([
  ['save', [''], true],
  ['defaults', undefined, true],
  ['exit', ['###ERROR: exit: not now###'], false],
  ['defaults nosave', [''], false],
])('waits for a board that restarts: %s, %j', async (command, answer, isFollowed) => {
  followRestart.mockClear()
  void runTypedCommand(command).catch(() => {})
  if (answer) board.answer(...answer)
  await board.wait(5000)
  expect([followRestart.mock.calls.length === 1, useConnectionStore().connectLock]).toEqual([
    isFollowed,
    false,
  ])
})
