// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { watch } from 'vue'
import { anyFirmware, hexFile } from '../../../../test/board/chip/hexFile'
import { serial as port } from '../../../../test/board/computerPort'
import { createBoard } from '../../../../test/board/core'
import type { Board } from '../../../../test/board/core'
import { expectErrors } from '../../../../test/console'
import { buildApi } from '@/account/buildApi'
import type { TargetRecord, TargetReleases } from '@/account/buildApi'
import { DeviceHandler } from '@/connection/deviceHandler'
import { dfuProtocol } from '@/connection/dfuProtocol'
import { prepareBackup } from '@/flasher/boardDetector'
import { dfuFlasher } from '@/flasher/dfu/dfuFlasher'
import type { FlashOutcome } from '@/flasher/flashReport'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { noteChange } from '@/msp/board/memory'
import { addresses } from '@/shell/addresses'
import { fileAccess } from '@/shell/files'
import { i18n } from '@/shell/i18n'
import { setConfig } from '@/shell/settings'
import { handleDetectBoard } from './chooseBoard'
import { createFlasherState } from './flasherState'
import type { FlasherState } from './flasherState'
import { flashFirmware, handleExitDfu } from './flashing'
import { processFile } from './loadFirmware'
import { canRestore, handleRestoreBackup } from './restoreBackup'

// Serial traffic goes to a simulated port. Whatever board a test puts into port.board is the one
// that answers, so exchanging it stands for plugging in another craft.
vi.mock('@/connection/serial', () => import('../../../../test/board/computerPort'))
vi.mock('@/flasher/espFlasher', () => ({
  canFlashEsp: () => true,
  flashEspBinary: async () => 'success',
}))
/**
 * The pilot agrees to every question and never cancels a wait, so the handlers run to their end by
 * themselves.
 */
const dialogs = { showYesNo: async () => true, showWait: () => ({ close() {} }), openInfo: vi.fn() }
vi.mock('@/shell/dialogs/useDialog', () => ({ useDialog: () => dialogs }))

/**
 * One value for each craft, so that the setting found at the end tells whose backup was written.
 * Cutting off the first four characters leaves "align_mag = CW180", the arguments of the set
 * command.
 */
const [owl, robin] = ['set align_mag = CW180', 'set align_mag = CW90']
let state: FlasherState

/** A craft with a setting of its own and a number, of which 0 is none. */
async function makeCraft(number: number, setting: string): Promise<Board> {
  const board = await createBoard()
  // Every byte of the number gets the same value, so crafts 1 and 2 differ throughout, while two
  // crafts made with 0 cannot be told apart.
  board.settings.read(160).fill(number)
  board.firmware.commands.set?.(setting.slice(4), board)
  board.settings.save()
  // A board that is asked to restart this way shows up as the DFU device usb_A.
  board.on('request', ({ code, payload }) => {
    if (code === 68 && payload[0] === 1) dfuProtocol.dispatch('addedDevice', { path: 'usb_A' })
  })
  return board
}

/** What the flash holds of the settings. */
async function settingOf(board: Board): Promise<string[]> {
  // A restart may still be under way, and plugging in before its end would mix two starts. After
  // the new start, the diff shows what was saved, not what was merely set. A setting at its
  // default is not listed, so a wiped board gives an empty array.
  await vi.waitFor(() => expect(board.rebooting).toBe(false), 10_000)
  board.plugIn()
  return board.firmware.commands.diff?.('all', board).filter((line) => /align_mag/.test(line)) ?? []
}

/**
 * Stands in for flashing over DFU. The board loses its settings whatever the outcome is, as a
 * broken-off flash may have erased them, but only a success reports VALID, which canRestore asks
 * for. The spy is returned so that a test can count its calls or replace one of them.
 */
function flashWith(outcome: FlashOutcome) {
  return vi.spyOn(dfuFlasher, 'connect').mockImplementation(async (_, __, { flashingMessage }) => {
    flashingMessage('writing', 'FLASHING')
    if (outcome === 'success') flashingMessage('done', 'VALID')
    // New firmware starts with its own defaults.
    const number = port.board?.settings.read(160) ?? []
    // The number is read before the defaults wipe the settings and put back before they are saved.
    // Without that, the craft would come back as a stranger and no restore would find it.
    port.board?.firmware.commands.defaults?.('nosave', port.board)
    port.board?.settings.read(160).set(number)
    port.board?.settings.save()
    port.board?.plugIn()
    return outcome
  })
}

// The old spies have to go first, or the restore would also remove the ones set up here. Each test
// then starts with one serial port, a file picker that succeeds, an empty flasher state and
// firmware already loaded.
beforeEach(() => {
  vi.restoreAllMocks()
  setActivePinia(createPinia())
  const file = { name: 'backup.txt', _download: undefined as never }
  vi.spyOn(fileAccess, 'pickSaveFile').mockResolvedValue(file)
  vi.spyOn(fileAccess, 'writeFile').mockResolvedValue()
  DeviceHandler.currentSerialPorts = [{ path: 'serial_0' }]
  DeviceHandler.currentUsbPorts = [{ path: 'usb_A' }]
  DeviceHandler.showUsbOption = true
  DeviceHandler.devicePicker.selectedDevice = 'serial_0'
  state = createFlasherState()
  processFile(state, hexFile([{ address: 0x08000000, data: anyFirmware(100) }]), 'mine.hex')
  // The fake clock jumps to the next timer by itself. Waits of many seconds pass at once, while
  // Date.now() still moves on as the code under test expects.
  vi.useFakeTimers().setTimerTickMode('nextTimerAsync')
  // Vitest runs the returned function after each test. The board is unplugged while the fake clock
  // is still in place.
  return () => {
    port.board?.unplug()
    vi.useRealTimers()
  }
})

/**
 * Creates the craft on the real clock and then starts a new fake one. Timers that a test had set
 * on the fake clock before would be lost, so crafts are made first and delays set afterwards.
 */
const make = async (...craft: Parameters<typeof makeCraft>) => {
  vi.useRealTimers()
  const board = await makeCraft(...craft)
  vi.useFakeTimers().setTimerTickMode('nextTimerAsync')
  return board
}

it('builds firmware for the receiver of a detected craft, whatever the last one had', async () => {
  vi.useRealTimers()
  // The board reports SBUS while the stored choice from an earlier craft is CRSF. Both are on
  // offer, so only the detected one may end up selected.
  port.board = await createBoard({ buildOptions: ['USE_SERIALRX_SBUS'] })
  setConfig({ ffRadioProtocol: 'USE_SERIALRX_CRSF' })
  const radioProtocols = ['USE_SERIALRX_CRSF', 'USE_SERIALRX_SBUS'].map((value) => ({
    name: value,
    value,
  }))
  const none = { telemetryProtocols: [], motorProtocols: [], generalOptions: [] }
  const target = 'Wren 7'
  const release = '2026.6.0'
  addresses.build = 'https://build'
  vi.spyOn(buildApi, 'loadTargets').mockResolvedValue([{ target, group: 'supported' }])
  vi.spyOn(buildApi, 'loadTargetReleases').mockResolvedValue({
    releases: [{ release, type: 'Stable' }],
  } as TargetReleases)
  const record = { target, release, cloudBuild: true } as TargetRecord
  vi.spyOn(buildApi, 'loadTarget').mockResolvedValue(record)
  vi.spyOn(buildApi, 'loadOptions').mockResolvedValue({ radioProtocols, ...none })
  await handleDetectBoard(state)
  expect(state.boards.selectedBoard).toBe(target)
  expect(state.build.selectedProtocols.radio).toBe('USE_SERIALRX_SBUS')
})

it('saves what a craft has stored, not the half of a save that was broken off', async () => {
  const board = (port.board = await make(1, owl))
  // Set but not saved: the board now works with robin while its flash still holds owl. The note of
  // a mixed change below marks this state, and the backup has to contain the stored value.
  board.firmware.commands.set?.(robin.slice(4), board)
  const ready = await prepareBackup('serial_0', 115200)
  Object.assign(useFlightControllerStore().config, ready)
  noteChange('mixed')
  flashWith('success')
  await flashFirmware(state)
  expect(state.backup?.settings).toContain(owl)
})

it('waits for a craft that needs long to start after its backup', async () => {
  const board = (port.board = await make(1, owl))
  board.options.bootMs = 12_000
  // The list of ports follows the board, so the port is gone for the 12 seconds that each start
  // takes.
  board.on('plugged', (isHere) => {
    DeviceHandler.currentSerialPorts = isHere ? [{ path: 'serial_0' }] : []
  })
  flashWith('success')
  await flashFirmware(state)
  expect(state.lastOutcome).toBe('success')
})

it('flashes no craft that took the place of the one whose settings were saved', async () => {
  port.board = await make(1, owl)
  const other = await make(2, robin)
  // The crafts change places while the pilot picks a file. The path stays serial_0, so only the
  // number, 2 instead of 1, gives the exchange away.
  vi.mocked(fileAccess.pickSaveFile).mockImplementation(async () => {
    port.board?.unplug()
    port.board = other
    return { name: 'owl.txt', _download: undefined as never }
  })
  const connect = flashWith('success')
  await flashFirmware(state)
  expect(connect).not.toHaveBeenCalled()
  expect(await settingOf(other)).toEqual([robin])
})

it('gives no settings to a craft that has not said which one it is', async () => {
  port.board = await make(1, owl)
  flashWith('success')
  await flashFirmware(state)
  const other = (port.board = await make(2, robin))
  // The connection breaks at the first request for the number, and the craft plugs itself in again
  // a millisecond later. A reading that failed must not pass for a match: robin has to survive.
  other.faults.cut = { codes: [160], times: 1, where: 'before' }
  other.on('plugged', (isHere) => isHere || setTimeout(() => other.plugIn(), 1))
  await handleRestoreBackup(state)
  expect(await settingOf(other)).toEqual([robin])
})

it('gives back what the craft had before the first flash, however many it takes', async () => {
  expectErrors(/was not saved: AbortError/)
  const board = (port.board = await make(1, owl))
  flashWith('success')
  await flashFirmware(state)
  // The flash has wiped the setting. A backup taken from now on would hold only defaults, so the
  // one from before the first flash has to outlast the later ones.
  expect(await settingOf(board)).toEqual([])
  vi.mocked(fileAccess.pickSaveFile).mockRejectedValueOnce(new DOMException('', 'AbortError'))
  await flashFirmware(state)
  expect(state.lastFlashResult?.text).toBe('firmwareFlasherCanceledBackup')
  // Called for its side effect: it waits for the restart and plugs the board in again, ready for
  // the next flash.
  await settingOf(board)
  await flashFirmware(state)
  await handleRestoreBackup(state)
  expect(await settingOf(board)).toEqual([owl])
})

it.each([
  { what: 'the restart', isCut: true },
  { what: 'opening the chip', isCut: false },
])('gives back what was changed after $what has failed', async ({ isCut }) => {
  const board = (port.board = await make(1, owl))
  const flash = flashWith('success')
  if (isCut) {
    expectErrors(/not restarted into its bootloader: .* lost/)
    // Here the link is lost before the flasher is reached; in the other case the flasher itself
    // fails. The one-time result replaces the whole fake, so the board is not wiped in either case
    // and still runs its old settings.
    board.faults.cut = { codes: [4], times: 1, where: 'before' }
  } else {
    flash.mockResolvedValueOnce('failed')
  }
  await flashFirmware(state)
  expect(state.lastOutcome).toBe('failed')
  board.plugIn()
  // The pilot changes the craft between the attempts. As the first attempt has altered nothing,
  // its backup with owl is outdated, and the second one has to save robin.
  board.firmware.commands.set?.(robin.slice(4), board)
  board.settings.save()
  await flashFirmware(state)
  await handleRestoreBackup(state)
  expect(await settingOf(board)).toEqual([robin])
})

it('has nothing for a second craft, whatever left DFU mode before it was flashed', async () => {
  port.board = await make(0, owl)
  flashWith('success')
  await flashFirmware(state)
  // No device is granted when leaving DFU mode. The offer to restore must outlast that, as no
  // other craft has been flashed yet.
  vi.spyOn(dfuProtocol, 'requestPermission').mockResolvedValue(undefined)
  await handleExitDfu(state)
  expect(canRestore(state)).toBe(true)
  // A craft in DFU mode is flashed without its settings being read. The first one had no number,
  // so nothing could show that this is the same craft, and the offer ends.
  DeviceHandler.devicePicker.selectedDevice = 'usb_A'
  await flashFirmware(state)
  expect(canRestore(state)).toBe(false)
})

it('takes two boards without numbers for two', async () => {
  // Both numbers are 0, so comparing them would find them equal. The second backup must replace
  // the first all the same, or robin would be flashed with owl kept as its backup.
  port.board = await make(0, owl)
  const other = await make(0, robin)
  flashWith('success')
  await flashFirmware(state)
  port.board = other
  await flashFirmware(state)
  expect(state.backup?.settings).toContain(robin)
})

it.each([
  { what: 'that runs', isNew: false },
  { what: 'that is new', isNew: true },
])('flashes an ESP board $what', async ({ isNew }) => {
  const board = (port.board = await make(1, owl))
  // A new board swallows whatever it is sent and never answers.
  if (isNew) board.receive = () => {}
  processFile(state, anyFirmware(100), 'mine.bin')
  const asked: string[] = []
  // Agrees to each question as soon as it appears and keeps its text, so that the test can tell
  // which ones were asked. The running board must cause none, the silent one exactly the warning
  // that there is no backup.
  watch(
    () => state.question,
    (question) => {
      if (question) asked.push(question.text)
      question?.answer(true)
    },
  )
  const begin = Date.now()
  await flashFirmware(state)
  expect([state.lastOutcome, asked]).toEqual([
    'success',
    isNew ? ['firmwareFlasherConfirmNoBackup'] : [],
  ])
  expect(state.backup === null).toBe(isNew)
  // Nobody waits long for a board that has nothing to tell.
  expect(Date.now() - begin).toBeLessThan(5000)
})

it.each([
  { what: 'does not answer', text: 'firmwareFlasherNoAnswer' },
  { what: 'has its port held by another program', text: 'firmwareFlasherPortNotOpened' },
])('says soon what to do when a craft $what', async ({ text }) => {
  const board = (port.board = await make(1, owl))
  board.receive = () => {}
  // The silent craft opens its port but gives no answer; the held port does not open at all. The
  // pilot needs a different hint for each.
  if (text !== 'firmwareFlasherNoAnswer') vi.spyOn(port, 'connect').mockResolvedValue(false)
  const begin = Date.now()
  // The hint must be the same whether or not a backup is wanted. Both flashes share one limit of
  // 24 seconds on the fake clock.
  for (const backupOnFlash of [1, 0]) {
    setConfig({ backupOnFlash })
    await flashFirmware(state)
    expect(state.lastFlashResult?.text).toBe(text)
  }
  // Switched on again, as the tests that follow count on a backup being made.
  setConfig({ backupOnFlash: 1 })
  expect(Date.now() - begin).toBeLessThan(24_000)
})

it('asks for no boot button when the cable was pulled', async () => {
  const board = (port.board = await make(1, owl))
  // A link that breaks is not the same as a craft that stays silent: the flash counts as canceled,
  // and no hint for an unresponsive board appears.
  board.faults.cut = { codes: [160], times: 1, where: 'before' }
  await flashFirmware(state)
  expect(state.lastFlashResult?.text).toBe('firmwareFlasherCanceledBackup')
})

it('gives settings back after a flash that took two attempts', async () => {
  const board = (port.board = await make(1, owl))
  flashWith('failed')
  await flashFirmware(state)
  // The first attempt has wiped the craft and left it in DFU mode, where no settings can be read.
  // The backup from before that attempt has to stay, as it is the only copy.
  DeviceHandler.devicePicker.selectedDevice = 'usb_A'
  flashWith('success')
  await flashFirmware(state)
  expect(canRestore(state)).toBe(true)
  await handleRestoreBackup(state)
  expect(await settingOf(board)).toEqual([owl])
})

it.each([
  { what: 'stays when the craft', number: 1 },
  { what: 'ends when a craft without a number', number: 0 },
])('the offer to restore $what has to be rescued', async ({ number }) => {
  port.board = await make(number, owl)
  flashWith('success')
  await flashFirmware(state)
  // That firmware does not start: the boot button and another one follow.
  DeviceHandler.devicePicker.selectedDevice = 'usb_A'
  await flashFirmware(state)
  // With a number, the restore can check the owner itself, so the offer may stay. With 0, the
  // craft rescued by its boot button could be any, and the offer ends.
  expect(canRestore(state)).toBe(number > 0)
})

/**
 * Equal ids make the boards behind these ports look alike to the search.
 */
const portOf = (path: string) => ({ path, vendorId: 1, productId: 2 })

it('finds the craft that settings are from among others of its make', async () => {
  const board = (port.board = await make(1, owl))
  flashWith('success')
  // serial_1 is there beside the craft during the flash, so it belongs to the neighbours that the
  // restore leaves alone.
  DeviceHandler.currentSerialPorts = ['serial_0', 'serial_1'].map(portOf)
  await flashFirmware(state)

  const boards: Record<string, Board> = {
    serial_1: await make(2, robin),
    serial_2: await make(3, robin),
    serial_3: board,
  }
  const connect = port.connect.bind(port)
  // Chooses the board by the path that is opened, so that several boards can be plugged in at
  // once.
  const opened = vi.spyOn(port, 'connect').mockImplementation((path = '') => {
    port.board = boards[path]
    return connect()
  })
  DeviceHandler.currentSerialPorts = ['serial_1', 'serial_2'].map(portOf)
  // The owner comes back under a new path after 12 seconds. Until then serial_2 is the only
  // candidate: its number, 3, is read and does not match, so it gets no commands.
  setTimeout(() => DeviceHandler.currentSerialPorts.push(portOf('serial_3')), 12_000)
  await handleRestoreBackup(state)
  expect(await settingOf(board)).toEqual([owl])
  expect(boards.serial_2?.commands).toEqual([])
  // Somebody may work with the one that was there before.
  expect(opened.mock.calls.flat()).not.toContain('serial_1')
})

it.each([
  { what: 'finds a craft', number: 1, settings: [owl] },
  { what: 'does not look for a craft without a number', number: 0, settings: [] },
])('$what in the place of another that has gone since', async ({ number, settings }) => {
  const board = (port.board = await make(number, owl))
  flashWith('success')
  DeviceHandler.currentSerialPorts = ['serial_0', 'serial_1'].map(portOf)
  await flashFirmware(state)
  // The list is emptied in between, so the neighbour on serial_1 counts as gone and what appears
  // there next may be another board. Number 1 proves that it is the owner; without a number
  // nothing does, and the settings stay unwritten.
  DeviceHandler.currentSerialPorts = []
  DeviceHandler.currentSerialPorts = [portOf('serial_1')]
  await handleRestoreBackup(state)
  expect(await settingOf(board)).toEqual(settings)
})

it.each([0, 1])('says when another program holds the port of craft %i', async (number) => {
  expectErrors(/could not be restored: .* not opened/)
  port.board = await make(number, owl)
  flashWith('success')
  await flashFirmware(state)
  // Craft 0 is taken unread as the only candidate, and the restore fails on its port. Craft 1
  // cannot be asked for its number until the search runs out; its path is then returned as the
  // held one and fails the same way. Both end in the same message.
  vi.spyOn(port, 'connect').mockResolvedValue(false)
  const told = vi.spyOn(i18n, 'getMessage')
  await handleRestoreBackup(state)
  expect(told).toHaveBeenCalledWith(
    'firmwareFlasherRestoreBackupFailed',
    'firmwareFlasherRestorePortHeld',
  )
})

it('finds it where another one was plugged in before', async () => {
  const board = (port.board = await make(1, owl))
  flashWith('success')
  await flashFirmware(state)
  const other = (port.board = await make(2, robin))
  // serial_0 is first marked as a stranger, as its board gives 2. The two seconds without any port
  // span several rounds of the search, which clears the mark, so the owner is asked when it
  // appears under the same path.
  setTimeout(() => (DeviceHandler.currentSerialPorts = []), 5000)
  setTimeout(() => {
    port.board = board
    DeviceHandler.currentSerialPorts = [{ path: 'serial_0' }]
  }, 7000)
  await handleRestoreBackup(state)
  expect(await settingOf(board)).toEqual([owl])
  expect(other.commands).toEqual([])
})

it('gives settings without a number to no board as long as two of its make are there', async () => {
  const board = (port.board = await make(0, owl))
  flashWith('success')
  DeviceHandler.currentSerialPorts = [portOf('serial_0')]
  await flashFirmware(state)
  await settingOf(board)
  // Two candidates without a number end the search at once. The backup survives that failure, so
  // the second restore succeeds as soon as one board is left.
  DeviceHandler.currentSerialPorts = ['serial_0', 'serial_1'].map(portOf)
  await handleRestoreBackup(state)
  expect(await settingOf(board)).toEqual([])
  DeviceHandler.currentSerialPorts = [portOf('serial_0')]
  await handleRestoreBackup(state)
  expect(await settingOf(board)).toEqual([owl])
})
