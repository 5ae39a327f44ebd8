// @vitest-environment jsdom
import '@/shell/storeRoot'
import { beforeEach, expect, it, vi } from 'vitest'
import { connectMsp } from '../../../../test/board/connectMsp'
import type { Options } from '../../../../test/board/core'
import { MspCode } from '@/msp/protocol/codes'
import { usePortsInventory } from './portsInventory'

// The late answers below are waited for on a fake clock, which the test moves on itself.
vi.useFakeTimers()
const warn = vi.spyOn(console, 'warn').mockReturnValue()
beforeEach(() => warn.mockClear())

it("shows the board's ports in their order, then those that it does not list", async () => {
  const board = await connectMsp({ api: '1.49' })
  // UART9 is not among the board's ports, so its line is dropped. SOFT1 is not either, but its
  // name still leads to an identifier, 30, and it goes to the end. The baro line counts as a
  // sensor.
  board.firmware.commands.peripherals = () => [
    'serial SOFT1 (no pins):',
    'serial UART9: gps',
    'serial UART2: gps*',
    'serial VCP: msp*',
    'baro: DPS310 on I2C1',
  ]
  const { isLoading, inventory, load } = usePortsInventory()
  expect(isLoading.value).toBe(true)
  await load()
  expect(isLoading.value).toBe(false)
  const rows = inventory.value?.serialPorts.map(({ identifier, inactiveReason, claims }) => [
    identifier,
    inactiveReason,
    ...claims.map(({ name }) => name),
  ])
  // The board's order wins over that of the answer: VCP comes last there, yet 20 is first here.
  // Ports without a line get no reason and no claims.
  expect(rows).toEqual([
    [20, null, 'msp'],
    [0, null],
    [1, null, 'gps'],
    [2, null],
    [3, null],
    [5, null],
    [30, 'no pins'],
  ])
  expect(inventory.value?.sensors).toHaveLength(1)
})

it.each<{ board: string; options: Partial<Options>; warnings: number }>([
  { board: 'is too old', options: { firmware: '4.5.3' }, warnings: 0 },
  { board: 'does not know', options: { faults: { cliError: {} } }, warnings: 0 },
  {
    board: 'does not answer the command',
    options: { faults: { cliLate: { ms: 9000 } } },
    warnings: 1,
  },
  {
    board: 'does not tell its ports',
    options: { faults: { silent: { codes: [MspCode.MSP2_COMMON_SERIAL_CONFIG] } } },
    warnings: 3,
  },
])('ends without an inventory when the board $board', async ({ options, warnings }) => {
  await connectMsp({ api: '1.49', ...options })
  const { isLoading, inventory, load } = usePortsInventory()
  // Not awaited, as the promise may only settle once the clock moves. The 3100 ms end well before
  // the late answer at 9000 ms.
  void load()
  await vi.advanceTimersByTimeAsync(3100)
  expect([isLoading.value, inventory.value]).toEqual([false, undefined])
  expect(warn).toHaveBeenCalledTimes(warnings)
})
