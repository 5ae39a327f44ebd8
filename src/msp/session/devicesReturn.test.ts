// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createBoard } from '../../../test/board/core'
import type { Board, Options } from '../../../test/board/core'
import { lookAway, wait, windows } from '../../../test/board/windows'
import type { Window } from '../../../test/board/windows'

/** What shows only with devices that go and come back: several at once, as on a hub, or slowly. */

const [first, second] = windows
/** Where each board is plugged in now. */
const paths = new Map<Board, string>()

async function makeBoard(number: number, options: Partial<Options> = {}) {
  const board = await createBoard(options)
  board.settings.read(160)[0] = number
  board.settings.save()
  return board
}
function plugIn(board: Board, path: string, productId?: number) {
  paths.set(board, path)
  if (!board.plugged) board.plugIn()
  for (const { usb } of windows) usb.plugIn(path, board, productId)
}
function pull(board: Board) {
  board.unplug()
  for (const { usb } of windows) usb.pull(paths.get(board) ?? '')
}
async function connect({ DeviceHandler, connectDisconnect, dialogs }: Window, board: Board) {
  await wait(100)
  DeviceHandler.devicePicker.selectedDevice = paths.get(board) ?? ''
  connectDisconnect()
  await wait(100)
  // Another window may have one that looks alike.
  const { yes } = (dialogs.activeDialog?.listeners ?? {}) as Record<string, () => void>
  yes?.()
  await wait(1000)
  DeviceHandler.devicePicker.autoConnect = true
}
const boardOf = ({ connection: { link } }: Window) =>
  link.is === 'CONNECTED' ? [...paths].find(([, path]) => path === link.path)?.[0] : undefined

beforeEach(() => localStorage.clear())
afterEach(async () => {
  for (const { DeviceHandler } of windows) DeviceHandler.devicePicker.autoConnect = false
  for (const board of paths.keys()) pull(board)
  paths.clear()
  await wait(7000)
})

const orders = [true, false].flatMap((isFirst) =>
  [0, 300].flatMap((apart) =>
    [
      { back: ['serial_7', 'serial_6'], isAlike: true },
      { back: ['serial_7', 'serial_6'], isAlike: false },
      { back: ['serial_1', 'serial_2'], isAlike: true },
      // Some systems number them anew.
      { back: ['serial_2', 'serial_1'], isAlike: true },
    ].map((how) => ({ isFirst, apart, ...how })),
  ),
)

type Order = (typeof orders)[number]

/** Two crafts, each connected to its window, lose their power together and get it back. */
async function loseTogether({ isFirst, apart, back, isAlike }: Order, connected: Window[]) {
  const crafts = [await makeBoard(1), await makeBoard(2)] as const
  const [one, two] = crafts
  const kind = isAlike ? undefined : 22337
  plugIn(one, 'serial_1')
  plugIn(two, 'serial_2', kind)
  for (const [i, window] of connected.entries()) await connect(window, crafts[i] ?? one)
  pull(one)
  pull(two)
  await wait(500)
  const returns = [() => plugIn(one, back[0] ?? ''), () => plugIn(two, back[1] ?? '', kind)]
  if (!isFirst) returns.reverse()
  returns[0]?.()
  if (apart) await wait(apart)
  returns[1]?.()
  return crafts
}

it.each(orders)('a window has its craft back from a hub without power: %o', async (order) => {
  const [craft] = await loseTogether(order, [first])
  for (const milliseconds of [3000, 4000]) {
    await wait(milliseconds)
    expect(boardOf(first) === craft).toBe(true)
  }
})

it.each(orders)('two windows have their crafts back from a hub: %o', async (order) => {
  const [one, two] = await loseTogether(order, [first, second])
  await wait(4500)
  expect([boardOf(first) === one, boardOf(second) === two]).toEqual([true, true])
})

it.each([0, 300])(
  'a craft that restarts stays alone while a lost one comes back: %i',
  async (apart) => {
    const [one, two] = [await makeBoard(1), await makeBoard(2, { reboot: 'drop', bootMs: 2500 })]
    plugIn(one, 'serial_1')
    plugIn(two, 'serial_2')
    two.on('plugged', (isHere) => {
      if (isHere) plugIn(two, 'serial_6')
      else for (const { usb } of windows) usb.pull('serial_2')
    })
    await connect(first, one)
    await connect(second, two)
    pull(one)
    await wait(apart)
    second.reinitializeConnection()
    await wait(700)
    plugIn(one, 'serial_7')
    await wait(16_000)
    expect([boardOf(first) === one, boardOf(second) === two]).toEqual([true, true])
    two.removeAllListeners()
  },
)

it.each([
  [1000, 'serial_2'],
  [1000, 'serial_1'],
  // Just before nobody is missed any more.
  [4850, 'serial_2'],
] as const)(
  'a craft that was changed for another one after %i ms connects when the first stays away: %s',
  async (milliseconds, path) => {
    const [craft, next] = [await makeBoard(1), await makeBoard(2)]
    plugIn(craft, 'serial_1')
    await connect(first, craft)
    pull(craft)
    paths.delete(craft)
    await wait(milliseconds)
    plugIn(next, path)
    await wait(4900 - milliseconds)
    expect(boardOf(first)).toBeUndefined()
    await wait(2000)
    expect(boardOf(first) === next).toBe(true)
  },
)

it.each([
  ['is selected, and no more awaited', true],
  ['takes nothing from the craft of a window that nobody sees', false],
])('a DFU device that appears during a restart %s', async (_, isSeen) => {
  const craft = await makeBoard(1)
  plugIn(craft, 'serial_1')
  await connect(first, craft)
  first.log.clear()
  first.reinitializeConnection()
  await wait(50)
  pull(craft)
  if (!isSeen) lookAway()
  const device = { path: 'usb_1', displayName: 'STM32 BOOTLOADER' }
  const { dfuProtocol } = first.DeviceHandler
  first.DeviceHandler.showUsbOption = true
  const devices = vi.spyOn(dfuProtocol, 'getDevices').mockResolvedValue([device])
  dfuProtocol.dispatch('addedDevice', device)
  await wait(2000)
  if (isSeen) {
    expect([first.DeviceHandler.selectedPath, first.connection.away]).toEqual(['usb_1', undefined])
    await wait(10_000)
  } else {
    plugIn(craft, 'serial_1')
    await wait(2000)
    expect(boardOf(first) === craft).toBe(true)
    lookAway()
  }
  expect(first.log.entries.filter(({ failure }) => failure)).toEqual([])
  devices.mockResolvedValue([])
  dfuProtocol.dispatch('removedDevice', device)
})

it('a craft that the flasher has asked is not taken for the one that restarts', async () => {
  const [craft, other, next] = [await makeBoard(1), await makeBoard(2), await makeBoard(3)]
  plugIn(craft, 'serial_1')
  await connect(first, craft)
  first.reinitializeConnection()
  await wait(50)
  pull(craft)
  paths.delete(craft)
  plugIn(other, 'serial_2', 22337)
  await wait(3000)
  const name = first.readBoardName('serial_2', 115200)
  await wait(10_000)
  expect([await name, first.connection.away?.is]).toEqual(['Wren 7', 'lost'])
  plugIn(next, 'serial_3')
  await wait(2000)
  expect(boardOf(first) === next).toBe(true)
})

it('a pilot who looks back soon finds his craft connected', async () => {
  const craft = await makeBoard(1)
  plugIn(craft, 'serial_1')
  await connect(first, craft)
  pull(craft)
  await wait(500)
  lookAway()
  plugIn(craft, 'serial_2')
  await wait(500)
  lookAway()
  await wait(2000)
  expect(boardOf(first) === craft).toBe(true)
})

it('a cable takes the place of a module at once', async () => {
  const craft = await makeBoard(1)
  for (const { bluetooth } of windows) bluetooth.plugIn('bluetooth_1', craft)
  paths.set(craft, 'bluetooth_1')
  await connect(first, craft)
  craft.unplug()
  await wait(500)
  plugIn(craft, 'serial_1')
  await wait(2000)
  expect(boardOf(first) === craft).toBe(true)
})

it.each([5000, 5500, 6000])(
  'a module whose board restarts for %i ms is asked nothing by those who knew the link before',
  async (bootMs) => {
    const board = await makeBoard(1, { reboot: 'keep', bootMs })
    for (const { bluetooth } of windows) bluetooth.plugIn('bluetooth_1', board)
    paths.set(board, 'bluetooth_1')
    await connect(first, board)
    first.log.clear()
    first.reinitializeConnection()
    await wait(20_000)
    const told = first.log.entries.flatMap(({ message, failure }) => (failure ? [message] : []))
    expect([told, boardOf(first) === board]).toEqual([[], true])
    first.bluetooth.pull('bluetooth_1')
  },
)
