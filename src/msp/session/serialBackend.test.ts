// @vitest-environment jsdom
import '@/shell/storeRoot'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { watch } from 'vue'
import type { Options } from '../../../test/board/core'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { getConnectionLifecycle, useConnectionStore } from '@/shell/connection'
import { useDialogStore } from '@/shell/dialogs/store'
import { eventBus } from '@/shell/eventBus'
import { useLogStore } from '@/shell/log/store'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { connectedTabs, optionalTabs } from '@/shell/tabs/registry'
import { switchTab } from '@/shell/tabs/switchTab'
import { tabAdapters, tabViewState } from '@/shell/tabs/view'
import { board, connect, cutLink, plug, wait } from '../../../test/board/session'
import { expectErrors } from '../../../test/console'

vi.mock('@/shell/tabs/components', () => {
  const load = () => Promise.resolve({ default: {} })
  return {
    tabComponents: { landing: load, setup: load, cli: load, presets: load, firmware_flasher: load },
  }
})

const { DeviceHandler } = await import('@/connection/deviceHandler')
const { disconnect, sendAway } = await import('./boardLink')
const { connectDisconnect } = await import('./serialBackend')
const reboot = await import('./reboot')
const { tabsOfBoard } = await import('./boardReady')
const { MSP } = await import('../protocol/MSP')
const { useCliBatch } = await import('../cli/cliBatch')
const { runTypedCommand } = await import('./cliPanel')
const { MspCode } = await import('../protocol/codes')
const { process_data } = await import('../messages/dispatch')
const { mspHelper } = await import('../messages/sharedMspHelper')
const { serial } = await import('@/connection/serial')
const { areMotorsLocked, lockMotors, mustRestart, noteChange, unsavedSettings } =
  await import('../board/memory')

const connection = useConnectionStore()
const navigation = useNavigationStore()

beforeEach(() => {
  localStorage.clear()
  useLogStore().clear()
  DeviceHandler.devicePicker.autoConnect = false
})
afterEach(async () => {
  await disconnect()
  await wait(1500)
  expect(connection.connectedTo).toBe(false)
})

const lifecycle = getConnectionLifecycle()
/** What the pilot was told of failures, by the keys of the texts. */
const failures = () =>
  useLogStore().entries.flatMap(({ message, failure }) => (failure ? [message] : []))
const dialogs = useDialogStore()
const codes = () => board.requests.map(({ code }) => code)
const press = (button: string) => {
  const listeners = dialogs.activeDialog?.listeners as Record<string, () => void>
  listeners[button]?.()
}

it.each([
  ['nothing is selected', { selectedDevice: 'noselection' }],
  ['the flasher has the device', { selectedDevice: 'usb_1' }],
  ['there is no address', { selectedDevice: 'manual', portOverride: '' }],
])('does not connect when %s', (_, selection) => {
  Object.assign(DeviceHandler.devicePicker, selection)
  connectDisconnect()
  expect(connection.connectingTo).toBe(false)
})

it('leaves the link to whoever has locked it, or flashes', () => {
  Object.assign(DeviceHandler.devicePicker, { selectedDevice: 'manual', portOverride: 'ws://a' })
  for (const flag of ['connectLock', 'flashingInProgress'] as const) {
    connection[flag] = true
    connectDisconnect()
    connection[flag] = false
  }
  expect(connection.connectingTo).toBe(false)
})

it.each([
  // It must not go on with motors that it drives by other settings.
  { accepted: true, sent: ['208 1', '68 '], connected: false },
  { accepted: false, sent: ['101 ', '160 '], connected: true },
])('offers custom defaults, for as long as it takes: %o', async ({ accepted, sent, connected }) => {
  await plug({ api: '1.45' })
  const info = board.settings.read(4)
  info[7] = 0b110000
  info[info.length - 7] = 0
  connectDisconnect()
  await wait(15_000)
  expect(dialogs.activeDialog?.type).toBe('YesNoDialog')
  const before = board.requests.length
  press(accepted ? 'yes' : 'no')
  await wait(500)
  const next = board.requests.slice(before, before + 2)
  expect(next.map(({ code, payload }) => `${code} ${payload.join()}`)).toEqual(sent)
  expect(connection.connectionValid).toBe(connected)
})

it('does not give up a board that has come back while it asks the pilot something', async () => {
  DeviceHandler.devicePicker.autoConnect = true
  await connect({ api: '1.45' })
  const info = board.settings.read(4)
  info[7] = 0b110000
  info[info.length - 7] = 0
  board.settings.save()
  reboot.reinitializeConnection()
  await wait(40_000)
  expect([dialogs.activeDialog?.type, failures()]).toEqual(['YesNoDialog', []])
  press('no')
  await wait(500)
  expect(connection.link.is).toBe('CONNECTED')
})

it('tells what the board complains of, and goes on', async () => {
  await plug()
  const info = board.settings.read(4)
  info[info.length - 4] = 0b11
  connectDisconnect()
  await wait(300)
  expect(dialogs.activeDialog).toMatchObject({
    type: 'ReportProblemsDialog',
    props: { problems: { length: 2 } },
  })
  expect(connection.connectionValid).toBe(true)
  press('close')
})

it.each([
  { apiVersion: '1.45.0', buildOptions: ['USE_GPS', 'USE_WING'], optional: ['gps', 'servos'] },
  { apiVersion: '1.45.0', buildOptions: [], optional: optionalTabs },
  { apiVersion: '1.44.0', buildOptions: ['USE_GPS'], optional: optionalTabs },
])('offers what the board was built with: %o', ({ optional, ...config }) => {
  expect(tabsOfBoard(config)).toEqual([...connectedTabs, ...optional])
})

it('offers the CLI alone to who wants nothing else', async () => {
  localStorage.setItem('cliOnlyMode', 'true')
  await connect()
  expect(navigation.allowedTabs).toEqual(['cli'])
  expect(lifecycle.state).toBe('CLI')
  expect(codes().slice(-5)).toEqual([246, 36, 131, 124, 90])
})

it.each([
  { gps: false, asked: [110, 130, 116, 150] },
  { gps: true, asked: [110, 130, 116, 150, 106] },
])('asks for the status: %o', async ({ gps, asked }) => {
  await connect({ gps })
  board.requests.length = 0
  await wait(250)
  expect(codes()).toEqual(asked)

  connection.pauseLiveData()
  await wait(500)
  connection.resumeLiveData()
  navigation.activeTab = 'presets'
  await wait(500)
  navigation.activeTab = 'setup'
  expect(codes()).toEqual(asked)
})

it('runs many commands while it asks for the status', async () => {
  // Nobody waits any more when this answer comes.
  await connect({ faults: { cliLate: { after: 99, times: 1, ms: 2500 } } })
  board.firmware.commands.echo = (words) => [words]
  const lines = Array.from({ length: 200 }, (_, i) => `echo ${i}`)
  lines[149] = 'unheard of'
  const answers: unknown[] = []
  const send = MSP.send_cli_command.bind(MSP)
  const spy = vi.spyOn(MSP, 'send_cli_command').mockImplementation((command, callback, options) => {
    const hear: typeof callback = (answer, error) => {
      answers.push(answer[0])
      callback?.(answer, error)
    }
    send(command, hear, options)
  })
  board.requests.length = 0
  const running = useCliBatch().runBatch(lines)
  await wait(7000)
  const { sent, errors } = await running
  spy.mockRestore()
  const timeout = 'Timed out after 2000ms waiting for response to "echo 99"'
  const refusal = '###ERROR: unheard: unknown command###'
  expect([sent, errors.map((error) => [error.command, ...error.errors])]).toEqual([
    199,
    [
      ['echo 99', timeout],
      ['unheard of', refusal],
    ],
  ])
  expect(answers).toEqual(
    lines.map((_, i) => (i === 99 ? undefined : i === 149 ? refusal : `${i}`)),
  )
  expect(board.requests.length).toBeGreaterThan(50)
})

it('stops motors that another window has left turning before anything else', async () => {
  await connect()
  const { deviceIdentifier } = useFlightControllerStore().config
  await disconnect()
  await wait(1500)
  localStorage.setItem('motorsRunning', JSON.stringify({ [deviceIdentifier]: 1500 }))
  await connect({ faults: { unsupported: { codes: [124] } } })
  expect(codes().slice(0, 7)).toEqual([160, 36, 131, 124, 90, 214, 1])
  expect([...(board.requests[5]?.payload ?? [])].slice(0, 2)).toEqual([1500 % 256, 5])
  expect([connection.connectionValid, localStorage.getItem('motorsRunning')]).toEqual([true, '{}'])
})

it('keeps motors locked when only the link was lost, and not when the power was', async () => {
  await connect()
  const { deviceIdentifier } = useFlightControllerStore().config
  localStorage.setItem('motorSettingsUnsettled', JSON.stringify({ [deviceIdentifier]: true }))
  const comeBack = async () => {
    await wait(500)
    expect(connection.connectedTo).toBe(false)
    connectDisconnect()
    await wait(300)
    return [connection.connectionValid, areMotorsLocked()]
  }
  board.faults.cut = { where: 'before', times: 1 }
  expect(await comeBack()).toEqual([true, true])
  board.unplug()
  board.plugIn()
  expect(await comeBack()).toEqual([true, false])
})

it('waits for a board that takes its time to start', async () => {
  await connect({ faults: { silent: { times: 8 } } })
  await wait(9000)
  expect(connection.connectionValid).toBe(true)
  expect(codes().slice(0, 10)).toEqual([...Array(9).fill(1), 2])
})

/** The open tab stops the motors as it ends. */
function stopMotorsAtEnd() {
  const end = watch(
    () => tabViewState.activeTabName,
    () => {
      end()
      void mspHelper.setMotors([1000])
    },
  )
  board.requests.length = 0
}

it('lets the board arm again only when it has answered the stop of the tab that ends', async () => {
  await connect()
  stopMotorsAtEnd()
  board.faults.silent = { codes: [214], times: 3 }
  connectDisconnect()
  await wait(500)
  expect(codes()).toEqual([214, 214, 214, 214, 99])
})

it.each<[string, () => unknown]>([
  ['disconnects', () => connectDisconnect()],
  ['finds the link dead', () => wait(6000)],
])('repeats a stop for a second, and closes the link, when the pilot %s', async (_, end) => {
  await connect()
  stopMotorsAtEnd()
  board.faults.silent = {}
  await end()
  await wait(1100)
  expect(connection.connectedTo).toBe(false)
  const stops = codes().filter((code) => code === 214).length
  expect([stops > 8, codes().includes(99)]).toEqual([true, false])
  await wait(1000)
  expect(codes().filter((code) => code === 214)).toHaveLength(stops)
})

it('does not close the link that is opened while it still waits for the last one', async () => {
  await connect()
  board.faults.silent = {}
  connectDisconnect()
  await wait(300)
  serial.forceClose()
  board.unplug()
  await wait(100)
  await connect()
  await wait(1000)
  expect(connection.connectionValid).toBe(true)
})

it('keeps a silent board while whoever has it erase pauses the status', async () => {
  await connect()
  const asked = board.waitFor(110)
  await wait(300)
  await asked
  board.faults.silent = {}
  await wait(300)
  connection.pauseLiveData()
  board.requests.length = 0
  await wait(8000)
  expect(new Set(codes()).size).toBe(1)
  board.faults.silent = undefined
  connection.resumeLiveData()
  await wait(500)
  expect(connection.connectionValid).toBe(true)
})

it('stays connected to a board that refuses to save', async () => {
  await connect({ faults: { cliError: {} } })
  const saved = reboot.saveAndRebootViaCli()
  await wait(3000)
  expect(await saved).toMatchObject({ ok: false })
  expect(connection.connectionValid).toBe(true)
})

it('leaves the protocol to the next owner of the link when the demo board goes', async () => {
  await plug()
  DeviceHandler.devicePicker.selectedDevice = 'virtual'
  connectDisconnect()
  await wait(100)
  expect(connection.connectionValid).toBe(true)
  connectDisconnect()
  await wait(100)
  const read = ({ data }: { data: Uint8Array }) => MSP.read(data)
  serial.on('receive', read)
  MSP.listen(process_data)
  await serial.connect('ws://board')
  await wait(20)
  const asked = MSP.promise(1)
  await wait(20)
  expect(await asked).toMatchObject({ command: 1 })
  serial.off('receive', read)
  await serial.disconnect()
  MSP.clearListeners()
})

it('lets go of a module that it has kept for another board', async () => {
  const { bluetooth } = serial._protocols
  if (!bluetooth) throw new Error('There is no Bluetooth')
  Object.assign(bluetooth, { connected: true, connectionId: 'bluetooth_1' })
  serial._protocol = bluetooth
  await connect()
  expect([connection.connectionValid, bluetooth.connected]).toEqual([true, false])
})

it('lets go of a module whose board does not come back, and selects the one plugged in', async () => {
  const { bluetooth } = serial._protocols
  if (!bluetooth) throw new Error('There is no Bluetooth')
  const path = 'bluetooth_1'
  Object.assign(bluetooth, { connected: true, connectionId: path })
  DeviceHandler.currentBluetoothPorts = [{ path }]
  Object.assign(DeviceHandler.devicePicker, { selectedDevice: path, autoConnect: true })
  connectDisconnect()
  await wait(100)
  lifecycle.boardReady('CONNECTED')
  reboot.scheduleRebootReconnect()
  await wait(8000)
  expect([lifecycle.state, bluetooth.connected]).toEqual(['HANDSHAKING', true])
  DeviceHandler.currentSerialPorts = [{ path: 'serial_1', displayName: 'STM' }]
  DeviceHandler.currentBluetoothPorts = []
  await wait(2000)
  expect([lifecycle.state, bluetooth.connected]).toEqual(['IDLE', false])
  expect(connection.away?.is).toBe('dropped')
  expect(DeviceHandler.devicePicker.selectedDevice).toBe('serial_1')
  DeviceHandler.currentSerialPorts = []
})

it('gives up an attempt for the flasher', async () => {
  await plug()
  DeviceHandler.devicePicker.selectedDevice = 'manual'
  connectDisconnect()
  switchTab('firmware_flasher')
  expect(connection.connectingTo).toBe(false)
  await wait(500)
  expect(navigation).toMatchObject({ activeTab: 'firmware_flasher', pendingTab: '' })
  expect(board.requests).toEqual([])
  switchTab('landing')
  await wait(50)
})

/** What the CLI tab does while it is open. */
async function openCli() {
  switchTab('cli', { mode: 'cli' })
  await wait(50)
  tabAdapters.cli = {
    read: vi.fn(),
    cleanup() {
      void serial.send(new TextEncoder().encode('exit\r')).then(reboot.reinitializeConnection)
      connection.cliActive = false
    },
  }
  connection.cliActive = true
  await serial.send(new TextEncoder().encode('#'))
  await wait(50)
}

it('gives the CLI tab every byte, and takes the board back afterwards', async () => {
  await connect()
  await openCli()
  const pending = MSP.promise(1).catch((error) => error.reason)
  await wait(50)
  expect(tabAdapters.cli?.read).toHaveBeenCalled()
  expect(await pending).toBe('disconnected')

  connection.cliActive = false
  board.reboot('keep')
  await wait(1500)
  expect(await MSP.promise(1)).toMatchObject({ command: 1 })
})

it('leaves the command line before it disconnects, and does not come back', async () => {
  DeviceHandler.devicePicker.autoConnect = true
  await connect()
  await openCli()
  board.requests.length = 0
  connectDisconnect()
  await wait(100)
  expect(navigation.activeTab).toBe('landing')
  expect(board.rebooting).toBe(true)
  await wait(5000)
  expect(connection.connectedTo).toBe(false)
  expect(codes()).toEqual([])
})

it.each<Options['reboot']>(['drop', 'keep'])(
  'frees a board that a lost link has left in its command line, and saves nothing: %s',
  async (how) => {
    DeviceHandler.devicePicker.autoConnect = true
    await connect({ reboot: how })
    await openCli()
    // Its end was lost with the link.
    await serial.send(new TextEncoder().encode('save '))
    cutLink()
    await wait(100)
    useLogStore().clear()
    connectDisconnect()
    await wait(5000)
    expect(connection.connectionValid).toBe(true)
    expect(board.commands).toEqual(['exit'])
    expect(failures()).toEqual(['cliLeftOpen'])
  },
)

it.each([true, false])(
  'saves by a command and connects again; answered: %s',
  async (answersSave) => {
    DeviceHandler.devicePicker.autoConnect = true
    await connect({ answersSave })
    const saved = reboot.saveAndRebootViaCli()
    await wait(100)
    expect(await saved).toEqual({ ok: true })
    expect(navigation.activeTab).toBe('landing')
    // The tab from which it was saved says so as it closes with its link.
    reboot.cancelRebootReconnect()
    await wait(3000)
    expect(connection.connectionValid).toBe(true)
  },
)

it.each<Partial<Options>>([
  { reboot: 'drop' },
  { reboot: 'keep' },
  { reboot: 'keep', bootMs: 4500 },
  { reboot: 'drop', bootMs: 6500 },
])('finds a board again that restarts: %o', async (options) => {
  DeviceHandler.devicePicker.autoConnect = true
  await connect(options)
  reboot.reinitializeConnection()
  await wait(9000)
  expect(connection.connectionValid).toBe(true)
  expect(lifecycle.isRebootWindowOpen).toBe(false)
  expect(lifecycle.state).toBe('CONNECTED')
})

it.each([
  { bootMs: 6000 },
  { bootMs: 9000 },
  { bootMs: 6000, isTyped: true },
  { bootMs: 9000, isTyped: true },
])('knows a save by command for done when the board is silent after it: %o', async (how) => {
  DeviceHandler.devicePicker.autoConnect = true
  await connect({ reboot: 'keep', answersSave: false, bootMs: how.bootMs })
  connection.connectLock = true
  const saved = how.isTyped
    ? runTypedCommand('save').catch(() => ({ ok: true }))
    : reboot.saveAndRebootViaCli().finally(() => (connection.connectLock = false))
  await wait(30_000)
  expect([await saved, failures(), connection.link.is]).toEqual([{ ok: true }, [], 'CONNECTED'])
})

it('repeats no motor values into the board that has restarted', async () => {
  await connect({ reboot: 'keep', bootMs: 100, faults: { silent: { codes: [214] } } })
  void mspHelper.setMotors([1500])
  await wait(300)
  expect(codes()).toContain(214)
  reboot.reinitializeConnection()
  board.requests.length = 0
  await wait(1400)
  expect(codes()).not.toContain(214)
})

it('gives up a board that stays away, without a dialog for each attempt', async () => {
  DeviceHandler.devicePicker.autoConnect = true
  await connect({ reboot: 'away' })
  useLogStore().clear()
  reboot.reinitializeConnection()
  await wait(19_000)
  expect(dialogs.activeDialog?.type).toBe('RebootDialog')
  expect(lifecycle.isRebootWindowOpen).toBe(true)
  await wait(3000)
  expect(lifecycle.isRebootWindowOpen).toBe(false)
  expect([lifecycle.state, connection.away?.is]).toEqual(['IDLE', 'lost'])
  const failures = useLogStore().entries.filter(({ failure }) => failure)
  expect(failures.map(({ message }) => message)).toEqual(['rebootLost'])
})

it('looks for the board before it judges, when the page has slept meanwhile', async () => {
  DeviceHandler.devicePicker.autoConnect = true
  await connect()
  reboot.reinitializeConnection()
  await wait(1000)
  vi.setSystemTime(Date.now() + 600_000)
  await wait(3000)
  expect([connection.connectionValid, connection.away]).toEqual([true, undefined])
})

it('says that a board at an address is left to the pilot', async () => {
  await connect({ reboot: 'keep' })
  reboot.reinitializeConnection()
  await wait(2000)
  expect([lifecycle.state, connection.away?.is]).toEqual(['IDLE', 'unwatched'])
})

it('does not call auto-connect off when the pilot has turned to the flasher', async () => {
  DeviceHandler.devicePicker.autoConnect = true
  await connect({ reboot: 'drop' })
  reboot.reinitializeConnection()
  await wait(500)
  switchTab('firmware_flasher')
  await wait(3000)
  expect(navigation.activeTab).toBe('firmware_flasher')
  expect([lifecycle.state, connection.away]).toEqual(['IDLE', undefined])
  expect(useLogStore().entries.map(({ message }) => message)).not.toContain('rebootUnwatched')
  switchTab('landing')
  await wait(50)
})

it('takes no board that appears while nobody looks, or that another window waits for', async () => {
  const held: { name: string }[] = []
  const locks = {
    query: () => Promise.resolve({ held }),
    request: (name: string, ...given: unknown[]) => {
      const lock = { name }
      held.push(lock)
      const work = given.at(-1) as () => Promise<void>
      return work().then(() => held.splice(held.indexOf(lock), 1))
    },
  }
  const browser = navigator
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  vi.stubGlobal('navigator', Object.assign(Object.create(navigator), { locks }))
  DeviceHandler.devicePicker.autoConnect = true
  await plug()
  DeviceHandler.devicePicker.selectedDevice = 'manual'
  const isConnectedAfter = async (what: () => unknown) => {
    what()
    await wait(300)
    return connection.connectionValid
  }
  const appear = () => eventBus.$emit('device-handler:auto-select-serial-device', 'ws://board')
  const look = () => document.dispatchEvent(new Event('visibilitychange'))
  expect(await isConnectedAfter(appear)).toBe(false)

  // It has gone meanwhile, and another one stands in its place.
  const opening = vi.spyOn(serial, 'connect')
  DeviceHandler.devicePicker.selectedDevice = 'serial_9'
  hidden.mockReturnValue(false)
  await isConnectedAfter(look)
  expect(opening).not.toHaveBeenCalled()
  DeviceHandler.devicePicker.selectedDevice = 'manual'

  connection.flashingInProgress = true
  // Of whatever appears, and of the device that is flashed.
  expect(held).toHaveLength(2)
  const claim = held.find(({ name }) => name.includes('on-its-way'))
  connection.flashingInProgress = false
  await wait(10)
  expect(held).toHaveLength(0)
  // Those of this window are no hindrance to itself.
  if (claim) held.push({ name: claim.name.replace(/\S+ any$/, 'another any') })
  expect(await isConnectedAfter(appear)).toBe(false)
  held.pop()

  hidden.mockReturnValue(true)
  expect(await isConnectedAfter(appear)).toBe(false)
  hidden.mockReturnValue(false)
  expect(await isConnectedAfter(look)).toBe(true)
  vi.stubGlobal('navigator', browser)
})

it('connects where the browser lets no page store anything, and so refuses its locks', async () => {
  const refuse = () => Promise.reject(new DOMException('Denied', 'SecurityError'))
  const locks = { query: refuse, request: refuse }
  const browser = navigator
  vi.stubGlobal('navigator', Object.assign(Object.create(navigator), { locks }))
  await connect()
  vi.stubGlobal('navigator', browser)
  expect(connection.connectionValid).toBe(true)
})

it.each([
  ['the pilot', () => reboot.reinitializeConnection()],
  [
    'a save',
    async () => {
      connection.connectLock = true
      await reboot.saveAndRebootViaCli()
      connection.connectLock = false
    },
  ],
  ['a typed command', () => runTypedCommand('exit').catch(() => {})],
])('tells of no fault when %s restarts the board', async (_, restart) => {
  for (const autoConnect of [true, false]) {
    for (const options of [
      { reboot: 'keep', bootMs: 300 },
      { reboot: 'keep', bootMs: 3000, answersSave: false },
      { reboot: 'drop' },
    ] as const) {
      DeviceHandler.devicePicker.autoConnect = autoConnect
      await connect(options)
      await wait(600)
      void restart()
      await wait(16_000)
      const what = [autoConnect, options]
      expect([what, connection.connectionValid, failures()]).toEqual([what, autoConnect, []])
      await disconnect()
      await wait(1500)
    }
  }
})

it.each([true, false])('follows a board that restarts by itself: %s', async (autoConnect) => {
  DeviceHandler.devicePicker.autoConnect = autoConnect
  await connect()
  await wait(600)
  board.requests.length = 0
  board.reboot('keep')
  await wait(9000)
  expect(failures()).toEqual(['boardRestarted'])
  // Else it is told anew not to arm.
  expect([connection.connectionValid, codes().includes(99)]).toEqual([autoConnect, autoConnect])
})

it('waits for a board that has a reason to be silent, until it has answered', async () => {
  await connect()
  MSP.expectSilence(300_000)
  board.work(60_000)
  await wait(59_000)
  expect(connection.connectionValid).toBe(true)
  await wait(2000)
  board.faults.silent = {}
  await wait(9000)
  expect(connection.connectedTo).toBe(false)
})

it.each([[], [150]])('takes no motor test for a restart; refused: %s', async (...codes) => {
  await connect({ faults: { unsupported: { codes } } })
  for (let i = 0; i < 40; i++) {
    void mspHelper.enableArmingForMotorTest().catch(() => {})
    await wait(10 + (i % 5) * 10)
    void mspHelper.disableArming().catch(() => {})
    await wait(70 + i * 7)
  }
  expect(failures()).toEqual([])
})

it('tells of a link only when it was lost', async () => {
  await connect({ reboot: 'away' })
  sendAway(2)
  await wait(500)
  expect([connection.connectedTo, failures()]).toEqual([false, []])
  await connect()
  cutLink()
  await wait(500)
  expect(failures()).toEqual(['linkLost'])
})

it.each(['silent', 'unsupported', 'may arm'] as const)(
  'half a save stays known when the board does not tell whether it has restarted: %s',
  async (fault) => {
    await connect()
    noteChange('part')
    if (fault === 'may arm') await mspHelper.enableArmingForMotorTest()
    else board.faults[fault] = { codes: [150], times: fault === 'silent' ? 3 : 1 }
    cutLink()
    await wait(100)
    connectDisconnect()
    await wait(4000)
    expect(connection.connectionValid).toBe(true)
    expect(unsavedSettings()).toMatchObject({ change: 'part' })
  },
)

it.each([true, false])(
  'a board that nobody may fly as it is restarts when it is left; refuses the order not to arm: %s',
  async (refuses) => {
    if (refuses) expectErrors(/^Arming could not be enabled: .* refused/)
    DeviceHandler.devicePicker.autoConnect = true
    const reasons = [
      () => {
        noteChange('mixed')
        noteChange()
      },
      async () => {
        lockMotors()
        await mspHelper.command(MspCode.MSP_EEPROM_WRITE)
      },
    ]
    for (const leaveHalf of reasons) {
      await connect(refuses ? { faults: { unsupported: { codes: [99] } } } : {})
      await leaveHalf()
      board.requests.length = 0
      void disconnect()
      await wait(3000)
      // The pilot has left it: its return is no reason to connect.
      eventBus.$emit('device-handler:auto-select-serial-device', 'ws://board')
      await wait(500)
      expect(codes()).toEqual([68])
      connectDisconnect()
      await wait(500)
      expect([connection.connectionValid, mustRestart()]).toEqual([true, false])
      void disconnect()
      await wait(1500)
    }
  },
)

it.each([true, false])(
  'half a restore does not block saves for ever on a board that can always arm: %s',
  async (autoConnect) => {
    expectErrors(/^Arming could not be enabled: .* refused/)
    DeviceHandler.devicePicker.autoConnect = autoConnect
    // One that is waited for need not have answered the order to restart.
    const cut = autoConnect ? { codes: [68], where: 'before' as const } : undefined
    await connect({ faults: { unsupported: { codes: [99] }, cut } })
    noteChange('mixed')
    cutLink()
    for (let tries = 0; tries < 2; tries++) {
      await wait(100)
      if (!connection.connectedTo) connectDisconnect()
      await wait(5000)
    }
    expect([connection.connectionValid, unsavedSettings()]).toEqual([true, undefined])
  },
)

it.each(['the write', 'a setting'])(
  'does not store what is left of a save when the board restarts within it, and misses %s',
  async (missed) => {
    await connect({ reboot: 'keep', bootMs: 300 })
    await wait(600)
    connection.connectLock = true
    const before = board.settings.stored[75]?.join()
    const changed = [99, ...board.settings.read(75).subarray(1)]
    board.settings.read(75).set(changed)
    board.reboot()
    await wait(100)
    const save = async () => {
      if (missed === 'a setting') await mspHelper.command(MspCode.MSP_SET_FAILSAFE_CONFIG, changed)
      await mspHelper.writeConfiguration()
    }
    const saved = save().then(
      () => 'saved',
      () => 'failed',
    )
    await wait(6000)
    connection.connectLock = false
    expect([await saved, board.settings.stored[75]?.join()]).toEqual(['failed', before])
  },
)

it.each([
  { ends: 'lost', end: cutLink, knows: true },
  { ends: 'closed by the pilot', end: disconnect, knows: false },
])('claims no reset of a profile that it cannot know of: link $ends', async ({ end, knows }) => {
  await connect()
  await mspHelper.command(MspCode.MSP_SET_RESET_CURR_PID)
  expect(unsavedSettings()?.reset).toEqual([0])
  void end()
  await wait(1000)
  connectDisconnect()
  await wait(1000)
  expect(unsavedSettings()?.reset).toEqual(knows ? [0] : undefined)
})

it('restarts a board with half a restore before anybody can save by command', async () => {
  DeviceHandler.devicePicker.autoConnect = true
  await connect()
  noteChange('mixed')
  cutLink()
  await wait(100)
  localStorage.setItem('cliOnlyMode', 'true')
  connectDisconnect()
  const restarted = board.waitFor(68)
  await wait(8000)
  await restarted
  expect([navigation.allowedTabs, unsavedSettings()]).toEqual([['cli'], undefined])
})
