// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { anyFirmware, hexFile } from '../../../../test/board/chip/hexFile'
import { expectErrors } from '../../../../test/console'
import type { TargetRecord } from '@/account/buildApi'
import { DeviceHandler } from '@/connection/deviceHandler'
import { serial } from '@/connection/serial'
import { dfuFlasher } from '@/flasher/dfu/dfuFlasher'
import type { FlashOutcome } from '@/flasher/flashReport'
import { rebootToBootloader } from '@/flasher/rebootToBootloader'
import { useConnectionStore } from '@/shell/connection'
import { useLogStore } from '@/shell/log/store'
import { setConfig } from '@/shell/settings'
import { createFlasherState } from './flasherState'
import type { FlasherState } from './flasherState'
import { flashFirmware, onDeviceAdded, onDeviceRemoved } from './flashing'
import { processFile, setBoardConfig, setDefaultConfig } from './loadFirmware'

// Checks what flashing does around the transfer itself: when it asks the pilot, what goes into the
// image, how it ends, and what plugging a device in or out changes. No device is touched, since
// the DFU flasher, the serial port and the reboot to the bootloader are replaced. A test loads
// firmware into the shared `state`, sets the outcome with `run`, starts `flashFirmware` and looks
// at the calls that reached the flasher. Where a question is due, the run stays open until the
// test answers it, so the promise is awaited only afterwards.
vi.mock('@/flasher/rebootToBootloader', () => ({
  rebootToBootloader: vi.fn(async () => ({ path: 'usb_A' })),
}))

const { devicePicker } = DeviceHandler
const start = 0x08000000
let state: FlasherState

beforeEach(() => {
  vi.restoreAllMocks()
  setActivePinia(createPinia())
  sessionStorage.clear()
  DeviceHandler.currentUsbPorts = [{ path: 'usb_A' }]
  DeviceHandler.showUsbOption = true
  devicePicker.selectedDevice = 'usb_A'
  state = createFlasherState()
})

/** Firmware that keeps 64 bytes for a configuration. */
function load(target?: TargetRecord) {
  const data = anyFirmware(0x2808)
  const area = [start + 0x10000, start + 0x10040]
  data.set(new Uint8Array(Uint32Array.from(area).buffer), 0x2800)
  return processFile(state, hexFile([{ address: start, data }]), 'wren.hex', target)
}

/**
 * Replaces the whole DFU transfer by its end, which is either an outcome or an exception. The spy
 * is given back so that a test can count the calls and look at the image.
 */
const run = (outcome: FlashOutcome | Error) =>
  vi.spyOn(dfuFlasher, 'connect').mockImplementation(async () => {
    if (outcome instanceof Error) throw outcome
    return outcome
  })

it.each([
  { outcome: 'success' as const, result: undefined },
  { outcome: 'failed' as const, result: 'stm32ProgrammingFailed' },
  { outcome: new Error('no'), result: 'stm32ProgrammingFailed' },
  { outcome: 'ended' as const, result: undefined },
])('after any end, all can be used again: $outcome', async ({ outcome, result }) => {
  if (outcome instanceof Error) expectErrors(/Flashing failed: Error: no$/)
  load()
  run(outcome)
  const running = flashFirmware(state)
  // Looked at before anything is awaited: both flags have to be set in the same turn as the start,
  // or a second click could slip in between.
  expect([state.isRunning, useConnectionStore().flashingInProgress]).toEqual([true, true])
  await running
  expect([state.isRunning, useConnectionStore().flashingInProgress]).toEqual([false, false])
  expect(state.lastFlashResult?.text).toBe(result)
  // The firmware outlasts a success as well as a failure, so it can be flashed again without
  // loading it anew.
  expect(state.firmware).not.toBeNull()
})

it('changes nothing by a second start', async () => {
  load()
  const connect = run('success')
  // Both calls start in the same turn, and the second has to return without a transfer of its own.
  await Promise.all([flashFirmware(state), flashFirmware(state)])
  expect(connect).toHaveBeenCalledTimes(1)
})

it('puts the configuration into the firmware once', async () => {
  load()
  setBoardConfig(state, ['set a = 1', 'save'])
  const connect = run('failed')
  await flashFirmware(state)
  await flashFirmware(state)
  // The second run would show three blocks if the first had added the configuration to the loaded
  // firmware instead of to a copy.
  expect(connect.mock.calls.map(([, image]) => image.data.length)).toEqual([2, 2])
})

const [verify, defaults] = ['firmwareFlasherVerifyBoard', 'firmwareFlasherOtherDefaults']

// `builtFor` is the board named by the firmware, `pinsOf` the one whose configuration goes in, and
// `attached` the name that the running board gives. Names that differ only in case count as the
// same. A wrong board for the firmware asks one question, wrong pins the other, and for the pins
// the better choice flashes the firmware without them.
it.each<{
  builtFor?: string
  pinsOf: string
  attached: string
  asks?: string
  answer?: 'yes' | 'no' | 'better'
  /** What is flashed: the firmware, and the defaults perhaps. */
  blocks: number
}>([
  { pinsOf: 'WREN', attached: 'wren', blocks: 2 },
  { pinsOf: 'WREN', attached: 'ROBIN', asks: defaults, answer: 'better', blocks: 1 },
  { pinsOf: 'WREN', attached: 'ROBIN', asks: defaults, answer: 'yes', blocks: 2 },
  { pinsOf: 'WREN', attached: 'ROBIN', asks: defaults, answer: 'no', blocks: 0 },
  { builtFor: 'WREN', pinsOf: 'WREN', attached: 'WREN', blocks: 2 },
  { builtFor: 'WREN', pinsOf: 'WREN', attached: 'OWL', asks: verify, answer: 'yes', blocks: 2 },
  {
    builtFor: 'WREN',
    pinsOf: 'OWL',
    attached: 'WREN',
    asks: defaults,
    answer: 'better',
    blocks: 1,
  },
])(
  'asks a running board what it is before it gets the pins of one: %o',
  async ({ builtFor, pinsOf, attached, asks, answer, blocks }) => {
    // Only pins of another board than the firmware's need a file of the pilot's own. It is set
    // before the firmware is loaded and has to survive that, as defaults of the firmware's board
    // would otherwise take its place.
    if (builtFor && builtFor !== pinsOf) setBoardConfig(state, [`board_name ${pinsOf}`], 'my.txt')
    load(builtFor ? ({ target: builtFor, configuration: ['# pins'] } as TargetRecord) : undefined)
    state.targetDetail = { target: pinsOf, configuration: ['# pins'] } as TargetRecord
    // Firmware without a named board brings no defaults, so they are taken from the chosen board.
    if (!state.config) setDefaultConfig(state)
    setConfig({ backupOnFlash: 0 })
    DeviceHandler.currentSerialPorts = [{ path: 'serial_0' }]
    devicePicker.selectedDevice = 'serial_0'
    // Plays the board that gives its name before it reboots. The callback comes from the flasher
    // and asks the pilot if need be; a refusal ends the run before any transfer.
    vi.mocked(rebootToBootloader).mockImplementation(async (_, __, { confirmBoard }) =>
      (await confirmBoard(attached)) ? { path: 'usb_A' } : 'declined',
    )
    const connect = run('success')
    const running = flashFirmware(state)
    if (asks) await vi.waitFor(() => expect(state.question?.text).toBe(asks))
    // The better choice is made first and the question then closed with yes, so that the run goes
    // on, but without the pins.
    if (answer === 'better') state.question?.better?.choose()
    state.question?.answer(answer !== 'no')
    await running
    // After a refusal there was no call at all, which counts as 0 blocks.
    expect(connect.mock.lastCall?.[1].data.length ?? 0).toBe(blocks)
  },
)

it.each([false, true])(
  'asks before a board gets them that cannot say what it is: %s',
  async (yes) => {
    load()
    state.targetDetail = { target: 'WREN', configuration: ['resource'] } as TargetRecord
    setDefaultConfig(state)
    const connect = run('success')
    // The device is in DFU mode already, so no name can be read from it and the pilot has to vouch
    // for the board himself.
    const running = flashFirmware(state)
    await vi.waitFor(() => expect(state.question?.text).toBe('firmwareFlasherConfirmDefaults'))
    state.question?.answer(yes)
    await running
    expect(connect).toHaveBeenCalledTimes(Number(yes))
  },
)

it.each([
  { board: 'WREN', asks: false },
  { board: 'ROBIN', asks: true },
])(
  'asks before a file with the pins of $board goes into firmware for WREN: $asks',
  async (file) => {
    // The line `board_name` in the file tells whose pins it holds. It is compared with the board
    // that the firmware was built for.
    setBoardConfig(state, ['# mine', `board_name ${file.board}`], 'mine.txt')
    load({ target: 'WREN', configuration: ['# WREN'] } as TargetRecord)
    const connect = run('success')
    const running = flashFirmware(state)
    if (file.asks) {
      await vi.waitFor(() => expect(state.question?.text).toBe('firmwareFlasherConfirmDefaults'))
      state.question?.answer(false)
    }
    // Where no question is expected, this would never return if one were asked after all.
    await running
    expect(connect).toHaveBeenCalledTimes(Number(!file.asks))
  },
)

it('has the browser ask before it closes the page, as long as it flashes', async () => {
  load()
  run('success')
  // `dispatchEvent` gives false when a listener has prevented the default, which is what makes the
  // browser ask.
  const closes = () => dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const running = flashFirmware(state)
  expect(closes()).toBe(false)
  await running
  expect(closes()).toBe(true)
})

it('flashes firmware that takes no configuration, and says that it is left out', async () => {
  setBoardConfig(state, ['# mine'], 'mine.txt')
  // Loads 64 bytes of firmware without the words that announce an area for a configuration. The
  // flash goes ahead all the same, and the log has to say that the file was left out.
  processFile(state, hexFile([{ address: start, data: anyFirmware(64) }]), 'new.hex')
  const connect = run('success')
  await flashFirmware(state)
  expect(connect).toHaveBeenCalledTimes(1)
  const failures = useLogStore().entries.filter(({ failure }) => failure)
  expect(failures.map(({ message }) => message)).toEqual(['firmwareFlasherConfigLeftOut'])
})

it('does not flash half of what was asked for, but all of it without the rest', async () => {
  expectErrors(/Flashing failed: .* area too small/)
  load()
  // As many characters as the area has bytes, and still too many, so the text needs some room
  // beyond its own length. The first run refuses before it connects; the second goes through.
  setBoardConfig(state, ['#'.repeat(64)])
  const connect = run('success')
  await flashFirmware(state)
  expect(connect).not.toHaveBeenCalled()
  expect(state.lastFlashResult?.text).toBe('firmwareFlasherConfigTooLarge')
  await flashFirmware(state)
  expect(connect).toHaveBeenCalledTimes(1)
})

it.each([
  { flashManualBaud: false, baudRate: 115_200 },
  { flashManualBaud: true, baudRate: 57_600 },
])('speaks to a waiting bootloader at $baudRate baud, and to no firmware', async (choice) => {
  expectErrors(/run has ended early: .* not opened/)
  load()
  const { baudRate, flashManualBaud } = choice
  const path = 'serial_0'
  DeviceHandler.showUsbOption = false
  // The list of ports is fixed for the whole run, so the chosen port is there whenever it is
  // looked up.
  vi.spyOn(DeviceHandler, 'currentSerialPorts', 'get').mockReturnValue([{ path }])
  devicePicker.selectedDevice = path
  Object.assign(state, { noRebootSequence: true, flashManualBaud, flashManualBaudRate: 57_600 })
  const connect = vi.spyOn(serial, 'connect').mockResolvedValue(false)
  await flashFirmware(state)
  // The exact list of calls also shows that there was no second attempt with other settings, such
  // as a running firmware would need.
  expect(connect.mock.calls).toEqual([[path, { baudRate, parityBit: 'even', stopBits: 'one' }]])
  expect(state.lastFlashResult?.text).toBe('firmwareFlasherPortNotOpened')
})

it('leaves a running board as it is where nothing could reach it in DFU mode', async () => {
  load()
  DeviceHandler.showUsbOption = false
  DeviceHandler.currentSerialPorts = [{ path: 'serial_0' }]
  devicePicker.selectedDevice = 'serial_0'
  const connect = vi.spyOn(serial, 'connect')
  // The replaced function is shared by the tests here, so calls from earlier ones must not count.
  vi.mocked(rebootToBootloader).mockClear()
  await flashFirmware(state)
  expect(connect).not.toHaveBeenCalled()
  expect(rebootToBootloader).not.toHaveBeenCalled()
  expect(state.lastFlashResult).toEqual({ text: 'networkOnlyBrowserNoUsb', type: 'INVALID' })
})

it('warns of development firmware once a day', async () => {
  load({ target: 'WREN', releaseType: 'Unstable' } as TargetRecord)
  const connect = run('success')
  // A refusal flashes nothing and does not count as having been warned, so the second run asks
  // again. After the yes, the third run has to go through without a question, or it would never
  // end.
  for (const answer of [false, true]) {
    const running = flashFirmware(state)
    await vi.waitFor(() => expect(state.question).not.toBeNull())
    state.question?.answer(answer)
    await running
    expect(connect).toHaveBeenCalledTimes(Number(answer))
  }
  await flashFirmware(state)
  expect(connect).toHaveBeenCalledTimes(2)
})

// Only the chosen device, `usb_A`, matters. When it goes after a success, or before anything was
// flashed, the firmware goes with it. After a failed or ended run it stays, so the pilot can plug
// the board in again and repeat.
it.each([
  { path: 'serial_0', outcome: null, kept: true },
  { path: 'usb_A', outcome: null, kept: false },
  { path: 'usb_A', outcome: 'success' as const, kept: false },
  { path: 'usb_A', outcome: 'failed' as const, kept: true },
  { path: 'usb_A', outcome: 'ended' as const, kept: true },
])('when $path goes after $outcome, the firmware stays: $kept', ({ path, outcome, kept }) => {
  load()
  state.lastOutcome = outcome
  onDeviceRemoved(state, path)
  expect(state.firmware !== null).toBe(kept)
})

it('flashes on connect when that is switched on, in view and only once', async () => {
  const connect = run('success')
  state.flashOnConnect = true
  // Its firmware is still being built.
  onDeviceAdded(state)
  // Without firmware nothing is started and no error is shown, and the switch stays on for the
  // next device.
  expect([state.flashOnConnect, state.lastFlashResult]).toEqual([true, null])
  load()
  state.activeFlasherStep = 'board-build'
  // It was plugged in all the time.
  onDeviceRemoved(state, 'usb_A')
  // The removal before this has not taken the firmware, although nothing had been flashed yet:
  // with flashing on connect switched on, unplugging and plugging in is how the pilot starts the
  // run. The switch goes off with it, so the next device that is added starts nothing.
  onDeviceAdded(state)
  await vi.waitFor(() => expect(state.lastOutcome).toBe('success'))
  expect([state.flashOnConnect, state.activeFlasherStep]).toEqual([false, 'flash'])
  onDeviceAdded(state)
  expect(connect).toHaveBeenCalledTimes(1)
})

// The ending is read without regard to case, as `a.HEX` gets as far as having its content checked.
// A UF2 file that arrives as text and an empty file both count as not loaded.
it.each([
  ['a.elf', 'x', 'firmwareFlasherInvalidFileFormat'],
  ['a.HEX', ':00', 'firmwareFlasherHexCorrupted'],
  ['a.uf2', 'text', 'firmwareFlasherFailedToLoadFile'],
  ['a.hex', '', 'firmwareFlasherFailedToLoadFile'],
])('says what is wrong with a file %s', (name, data, text) => {
  // Firmware is loaded beforehand to show that a bad file removes it, so that the pilot cannot
  // flash the old one believing it to be the new.
  load()
  expect(processFile(state, data, name)).toBe(false)
  expect(state.message).toEqual({ text, type: 'INVALID' })
  expect(state.firmware).toBeNull()
})
