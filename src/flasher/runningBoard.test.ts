// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createBoard } from '../../test/board/core'
import type { Board, Options } from '../../test/board/core'
import { serial as port } from '../../test/board/computerPort'
import { expectErrors } from '../../test/console'
import { dfuProtocol } from '@/connection/dfuProtocol'
import type { SerialEvents } from '@/connection/serial'
import type { DeviceRecord } from '@/connection/transport'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { useConnectionStore } from '@/shell/connection'
import { fileAccess } from '@/shell/files'
import { useLogStore } from '@/shell/log/store'
import { readBoardName } from './boardDetector'
import { backUp, ownerOf, readDump } from './backup'
import { rebootToBootloader } from './rebootToBootloader'
import type { RebootOptions } from './rebootToBootloader'
import { restore } from './restore'

// Vitest lifts this above the imports, so the code under test opens its links on the same object
// that is called port here.
vi.mock('@/connection/serial', () => import('../../test/board/computerPort'))

/**
 * The board is created on the real clock. From then on the fake clock jumps to the next timer by
 * itself, so waits such as the 10 s of patience in withMspLink cost no real time.
 */
async function plugIn(options: Partial<Options> = {}) {
  vi.useRealTimers()
  const board = await createBoard(options)
  vi.useFakeTimers().setTimerTickMode('nextTimerAsync')
  return (port.board = board)
}

// Fresh stores for each test: a link left as CONNECTING would make the next one fail as busy.
beforeEach(() => {
  setActivePinia(createPinia())
})
afterEach(() => {
  port.board?.unplug()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const device: DeviceRecord = { path: 'usb_A' }
/**
 * 68 is MSP_REBOOT, and its payload is the one type byte that restart sends: 1 for the bootloader,
 * 0 for the firmware as it was.
 */
const reboots = (board: Board) =>
  board.requests.filter(({ code }) => code === 68).map(({ payload }) => [...payload])

/**
 * Unless a test says otherwise, the pilot confirms the board but grants no device.
 */
function reboot(options: Partial<RebootOptions> = {}) {
  const report = { flashingMessage() {}, flashProgress() {} }
  const whole = {
    confirmBoard: async () => true,
    requestDfuPermission: async () => undefined,
    ...options,
  }
  return rebootToBootloader('serial_0', 115200, whole, report)
}

it('takes a board that is in its bootloader before its port has closed', async () => {
  const board = await plugIn()
  const askForDevice = vi.spyOn(dfuProtocol, 'requestPermission').mockResolvedValue(undefined)
  // The device turns up while the board is still handling the request. The listener must therefore
  // be attached before the restart is sent, or this event would be missed.
  board.on('request', ({ code }) => code === 68 && dfuProtocol.dispatch('addedDevice', device))
  expect(await reboot()).toBe(device)
  // The arrival has won the race, but the search behind it still runs. These 20 s outlast the 4000
  // ms given to waitForDfu, so a second restart or a needless question to the pilot would show
  // below.
  await vi.advanceTimersByTimeAsync(20_000)
  expect(reboots(board)).toEqual([[1]])
  expect(askForDevice).not.toHaveBeenCalled()
})

it('has the pilot choose a device that the browser does not show', async () => {
  await plugIn()
  vi.spyOn(dfuProtocol, 'requestPermission').mockResolvedValue(undefined)
  expect(await reboot({ requestDfuPermission: async () => device })).toBe(device)
})

// The restart itself has worked, so the result must differ from undefined, which stands for a
// failure.
it('says that a board is in its bootloader when the pilot has chosen no device', async () => {
  await plugIn()
  vi.spyOn(dfuProtocol, 'requestPermission').mockResolvedValue(undefined)
  expect(await reboot()).toBe('not found')
})

// Declining still costs a restart, of type 0, and the search ends before it looks for a DFU
// device.
it('restarts a board that was not meant as it was', async () => {
  const board = await plugIn()
  const confirmBoard = vi.fn(async () => false)
  expect(await reboot({ confirmBoard })).toBe('declined')
  expect(confirmBoard).toHaveBeenCalledWith('Wren 7')
  expect(reboots(board)).toEqual([[0]])
})

// Silence has a result of its own. A link cut before any restart was announced is not the expected
// loss, so it is logged and gives undefined, which is why that case has no end.
it.each([
  { what: 'is silent', options: { faults: { silent: {} } }, end: 'silent' },
  { what: 'loses its link', options: { faults: { cut: { where: 'before' as const } } } },
])('gives up on a board that $what, and lets its port go', async ({ options, end }) => {
  if (!end) expectErrors(/not restarted into its bootloader: .* lost/)
  const board = await plugIn(options)
  expect(await reboot()).toBe(end)
  // The second run on the same port works only if the first has closed its link; otherwise
  // demandFreeLink would throw busy.
  board.faults.silent = board.faults.cut = undefined
  board.plugIn()
  expect(await reboot({ requestDfuPermission: async () => device })).toBe(device)
})

it('leaves a link alone that is in use', async () => {
  expectErrors(/not restarted into its bootloader: .* busy/)
  const board = await plugIn()
  useConnectionStore().link = { is: 'CONNECTING', path: 'serial_0' }
  // This name shows that the link is checked before resetState: in the other order, the refused
  // attempt would wipe what is known of the board in use.
  useFlightControllerStore().config.boardName = 'Wren 7'
  expect(await reboot()).toBeUndefined()
  expect(board.requests).toEqual([])
  expect(useFlightControllerStore().config.boardName).toBe('Wren 7')
})

// The echoed command and the closing prompt are no part of a backup, and line ends become plain
// line feeds. An error or an empty answer gives undefined.
it.each([
  ['diff all\r\n# version\r\nset a = 1\r\n# ', '# version\nset a = 1'],
  ['diff all\r\n###ERROR: diff: no###\r\n# ', undefined],
  ['diff all\r\n\r\n# ', undefined],
])('reads what a board has answered: %j', (output, backup) => {
  expect(readDump(output)).toBe(backup)
})

const saveTo = (file: { name: string; _download: never } | undefined) =>
  vi.spyOn(fileAccess, 'pickSaveFile').mockResolvedValue(file)

// The craft is found in a set line or in a name remark, without spaces at its end. The board is
// the one in board_name, or else the second name in the version line.
it.each([
  [
    '# version\n# DRVL / STM32F745 2026.06.1 Jun 12 2026 MSP API: 1.48\nboard_name Wren 7\nset craft_name = Owl ',
    { identifier: 'DRVL', craft: 'Owl', board: 'Wren 7' },
  ],
  [
    '# DRVL / ROBIN 4.5.1\n# name: Old one',
    { identifier: 'DRVL', craft: 'Old one', board: 'ROBIN' },
  ],
  ['set a = 1', { identifier: '', craft: '', board: '' }],
])('knows whose settings these are: %j', (dump, owner) => {
  expect(ownerOf(dump)).toEqual(owner)
})

// No file is chosen, as the test needs just the suggested name. The name left in the store must
// not get into it.
it('names a backup after its own craft, whichever board was there before', async () => {
  await plugIn()
  useFlightControllerStore().config.boardName = 'the board before'
  const pick = saveTo(undefined)
  await backUp('serial_0', 115200)
  expect(pick.mock.calls[0]?.[0]).toMatch(/^DRVL_cli_backup_OWL_\d+_\d+_TGT_Q9\.txt$/)
})

it('keeps a whole backup, although the board pauses where its prompt could be', async () => {
  await plugIn()
  const pass = port.dispatch.bind(port)
  vi.spyOn(port, 'dispatch').mockImplementation((event, detail) => {
    if (event !== 'receive') return pass(event, detail)
    const whole = detail as SerialEvents['receive']
    // The cut falls right behind the "# " of "# master", so the first part ends just like a prompt
    // and the rest follows 300 ms later. Without a match the sum is -1 + 2 = 1, and the data
    // passes whole.
    const pause = Buffer.from(whole.data).indexOf('# master') + 2
    const part = (from: number, to?: number) =>
      pass('receive', { ...whole, data: whole.data.subarray(from, to) })
    if (pause < 2) return part(0)
    part(0, pause)
    setTimeout(() => part(pause), 300)
  })
  saveTo({ name: 'backup.txt', _download: undefined as never })
  vi.spyOn(fileAccess, 'writeFile').mockResolvedValue()
  const backup = await backUp('serial_0', 115200)
  expect(backup?.settings).toMatch(/^# version\n[^]*# master$/)
})

it('brings names back byte by byte', async () => {
  const board = await plugIn()
  // Each of these is a letter, a part of one, or nothing that anybody could print.
  const name = 'set craft_name = $M\x80\xfc\xc3\xa0'
  board.firmware.commands.diff = () => ['# version', name]
  board.firmware.commands.set = () => []
  saveTo({ name: 'backup.txt', _download: undefined as never })
  const write = vi.spyOn(fileAccess, 'writeFile').mockResolvedValue()
  const backup = await backUp('serial_0', 115200)
  expect(backup).toEqual({ file: 'backup.txt', settings: write.mock.calls[0]?.[1] })
  board.plugIn()
  // Drops what the backup itself has sent, so that the list below holds the commands of restore
  // alone.
  board.commands.length = 0
  expect(await restore('serial_0', 115200, backup?.settings ?? '')).toBe(0)
  expect(board.commands).toEqual(['defaults nosave', name, 'save'])
})

it('takes the answer to a late request for no backup', async () => {
  expectErrors(/Aborting - the board is not in its command line/)
  const board = await plugIn()
  // The second line is a complete MSP reply: size 0, code 1 and the checksum 0 xor 1 = 1. Such
  // bytes must not end up among the settings.
  board.firmware.commands.diff = () => ['# version', '$M>\0\x01\x01']
  expect(await backUp('serial_0', 115200)).toBeUndefined()
})

it('keeps nothing of a dump with a hole', async () => {
  expectErrors(/Aborting - bytes were lost/)
  const board = await plugIn()
  const link = Object.assign(port, { gaps: 0 })
  // The text looks whole; the raised counter is the one sign that bytes are missing.
  board.firmware.commands.diff = () => {
    link.gaps++
    return ['# version', 'set a = 1']
  }
  expect(await backUp('serial_0', 115200)).toBeUndefined()
})

it('keeps nothing of a dump whose board goes away', async () => {
  expectErrors(/Aborting - .* lost/)
  const board = await plugIn()
  // The answer ends in what could be a prompt, and the board goes 60 ms later. A backup that
  // trusted the prompt at once would miss the loss.
  board.firmware.commands.diff = () => {
    setTimeout(() => board.unplug(), 60)
    return ['# version', '# ']
  }
  expect(await backUp('serial_0', 115200)).toBeUndefined()
})

it('brings settings back, and counts what the new firmware refuses', async () => {
  const board = await plugIn()
  // Replay stops at the first save, so CW90 is not sent. The refused line counts as one skipped
  // command and does not keep the rest from being saved.
  const backup = '# version\nset align_mag = CW180\nset gone = 1\nsave\nset align_mag = CW90'
  expect(await restore('serial_0', 115200, backup)).toBe(1)
  const commands = ['defaults nosave', 'set align_mag = CW180', 'set gone = 1', 'save']
  expect(board.commands).toEqual(commands)
  // The next one may be another.
  expect(useFlightControllerStore().config.apiVersion).toBe('0.0.0')
})

it.each([
  { what: 'refuses to save', firmware: '2026.6.0', error: /###ERROR/ },
  { what: 'is too old', firmware: '4.5.3', error: /mspCliFirmwareTooOld/ },
])('says that nothing is restored when the board $what', async ({ firmware, error }) => {
  const board = await plugIn({ firmware })
  // This matters to the first case, which fails at the save. The old firmware is turned away by
  // its version before any setting is sent.
  delete board.firmware.commands.save
  await expect(restore('serial_0', 115200, 'set align_mag = CW180')).rejects.toThrow(error)
})

const [version, variant, name, buildInfo, text] = [1, 2, 4, 5, 12294]
// The codes are compared in order. API 1.38 is asked for nothing beyond its version and gives an
// empty name; 1.46 is also asked for two texts and its build info before the name.
it.each([
  { api: '1.38', name: '', codes: [version] },
  { api: '1.44', name: 'Wren 7', codes: [version, variant, name] },
  { api: '1.46', name: 'Wren 7', codes: [version, variant, text, text, buildInfo, name] },
])('asks a board with API $api for its name: "$name"', async ({ api, name, codes }) => {
  const board = await plugIn({ api })
  // A leftover that would show if the empty name of the oldest board were filled from the store.
  useFlightControllerStore().config.boardName = 'the board before'
  expect(await readBoardName('serial_0', 115200)).toBe(name)
  expect(useLogStore().entries.at(-1)?.message).toBe('serialPortClosedOk')
  expect(board.requests.map(({ code }) => code)).toEqual(codes)
})
