// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, vi } from 'vitest'
import { createBoard } from '../../../test/board/core'
import { getConnectionLifecycle, useConnectionStore } from '@/shell/connection'
import { useDialogStore } from '@/shell/dialogs/store'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { switchTab } from '@/shell/tabs/switchTab'
import { tabAdapters } from '@/shell/tabs/view'
import type { BrowserBluetooth, BrowserSerial } from '../../../test/board/devices'
import { plug, wait } from '../../../test/board/session'

/**
 * A pilot who does anything at any time, with boards that do, too. `SESSIONS=5000` has him do so more often;
 * a session that fails tells what was done in it.
 */
const sessions = Number(process.env.SESSIONS ?? 60)

vi.mock('@/connection/transports/browserSerial', () => import('../../../test/board/devices'))
vi.mock('@/connection/transports/browserBluetooth', () => import('../../../test/board/devices'))
vi.mock('@/shell/tabs/components', () => {
  const load = () => Promise.resolve({ default: {} })
  return { tabComponents: { landing: load, setup: load, cli: load, firmware_flasher: load } }
})
const { DeviceHandler } = await import('@/connection/deviceHandler')
const { serial } = await import('@/connection/serial')
const { noteChange } = await import('../board/memory')
const { sendAway } = await import('./boardLink')
const reboot = await import('./reboot')
const { connectDisconnect } = await import('./serialBackend')

const connection = useConnectionStore()
const navigation = useNavigationStore()
const usb = serial._protocols.serial as unknown as BrowserSerial
const bluetooth = serial._protocols.bluetooth as unknown as BrowserBluetooth
Object.assign(DeviceHandler, { showSerialOption: true, showBluetoothOption: true })

let isHidden = false
vi.spyOn(document, 'hidden', 'get').mockImplementation(() => isHidden)

let seed = 1
const random = () => (seed = (seed * 16807) % 2147483647) / 2147483647
const pick = <Entry>(list: readonly [Entry, ...Entry[]]) =>
  list[Math.floor(random() * list.length)] ?? list[0]

/** Two on USB, which may come back as another device, one over Bluetooth, and one behind an address. */
async function makeCraft() {
  const [first, second] = [await createBoard(), await createBoard({ reboot: 'keep' })]
  const [wireless, simulator] = [await createBoard({ reboot: 'keep' }), await plug()]
  const paths = new Map([first, second].map((board, i) => [board, `serial_${i}`]))
  for (const [board, path] of paths) {
    board.settings.read(160)[0] = path.length + Number(path.at(-1))
    board.settings.save()
    usb.plugIn(path, board)
    board.on('plugged', (isHere) => {
      if (isHere && random() < 0.3) paths.set(board, `${path}${Math.floor(random() * 1000)}`)
      const now = paths.get(board) ?? path
      if (isHere) usb.plugIn(now, board)
      else usb.pull(now)
    })
  }
  const choose = (board: typeof first) => {
    if (board === wireless) bluetooth.plugIn('bluetooth_1', board)
    const path = paths.get(board) ?? (board === wireless ? 'bluetooth_1' : 'manual')
    Object.assign(DeviceHandler.devicePicker, { selectedDevice: path, portOverride: 'ws://board' })
  }
  return { boards: [first, second, wireless, simulator] as const, choose }
}
type Craft = Awaited<ReturnType<typeof makeCraft>>

const type = (text: string) => serial.send(new TextEncoder().encode(text))
function openCommandLine() {
  if (!connection.connectionValid || !switchTab('cli', { mode: 'cli' })) return
  connection.cliActive = true
  void type('#')
  tabAdapters.cli = {
    cleanup(done) {
      if (connection.connectionValid) void type('exit\r').then(reboot.reinitializeConnection)
      connection.cliActive = false
      done()
    },
  }
}
/** What only a tab with a board does. */
const withBoard = (act: () => unknown) => () =>
  connection.connectionValid && !connection.cliActive && !connection.connectLock && act()

const deeds: Record<string, (craft: Craft) => unknown> = {
  connectDisconnect,
  choose({ boards, choose }) {
    if (connection.isBusy) return
    choose(pick(boards))
    connectDisconnect()
  },
  unplug: ({ boards }) => pick(boards).unplug(),
  plugIn({ boards }) {
    const board = pick(boards)
    if (!board.plugged) board.plugIn()
  },
  restart: ({ boards }) => pick(boards).reboot(pick(['keep', 'drop'])),
  fallSilent({ boards }) {
    const { faults } = pick(boards)
    faults.silent = faults.silent ? undefined : {}
  },
  cutLink: () => pick([usb, bluetooth]).cut(),
  save: withBoard(reboot.reinitializeConnection),
  saveByCommand: withBoard(() => {
    connection.connectLock = true
    void reboot.saveAndRebootViaCli().finally(() => (connection.connectLock = false))
  }),
  leaveHalfSave: withBoard(() => noteChange(pick(['part', 'mixed']))),
  toMassStorage: withBoard(() => sendAway(2)),
  openCommandLine,
  openSetup: () => connection.connectionValid && switchTab('setup', { mode: 'connected' }),
  openFlasher: () => switchTab('firmware_flasher'),
  leaveFlasher: () => connection.isBusy || switchTab('landing'),
  switchAutoConnect: () =>
    (DeviceHandler.devicePicker.autoConnect = !DeviceHandler.devicePicker.autoConnect),
  lookAway() {
    isHidden = !isHidden
    document.dispatchEvent(new Event('visibilitychange'))
  },
  sleep: () => vi.setSystemTime(Date.now() + 600_000),
}

it.each(Array.from({ length: sessions }, (_, i) => i + 1))(
  'no state is stuck or untrue after session %i',
  async (number) => {
    seed = number * 7919
    localStorage.clear()
    const craft = await makeCraft()
    const story: string[] = []
    const tell = () => {
      const { link, away } = connection
      const { state } = getConnectionLifecycle()
      story.push([link.path, link.is, away?.is, state, navigation.activeTab].join(' '))
      return story.join('\n')
    }
    for (let i = 0; i < 15; i++) {
      const [name, act] = pick(Object.entries(deeds) as [[string, (craft: Craft) => unknown]])
      story.push(`- ${name}`)
      void act(craft)
      await wait(pick([0, 50, 500, 1600, 3000, 12_000]))
      const isOpen = connection.isLinked && !connection.link.isLeft
      expect(isOpen && !serial.connected, tell()).toBe(false)
    }

    for (const { faults } of craft.boards) faults.silent = undefined
    await wait(45_000)
    const { link, away, connectLock, isLinked } = connection
    expect(['IDLE', 'FAILED', 'CONNECTED'], tell()).toContain(link.is)
    expect([undefined, 'lost', 'unwatched', 'dropped'], tell()).toContain(away?.is)
    expect([connectLock, serial.connected], tell()).toEqual([false, isLinked])

    // Whatever has been, the next board connects.
    useDialogStore().close()
    if (isLinked) connectDisconnect()
    await wait(12_000)
    const [board] = craft.boards
    if (!board.plugged) board.plugIn()
    await wait(12_000)
    if (navigation.activeTab === 'firmware_flasher') switchTab('landing')
    // One with half a save restarts first.
    for (let tries = 0; tries < 4 && !connection.connectionValid; tries++) {
      craft.choose(board)
      connectDisconnect()
      await wait(9000)
    }
    expect(connection.link.is, tell()).toBe('CONNECTED')
    connectDisconnect()
    await wait(3000)
    for (const each of craft.boards) each.removeAllListeners().unplug()
    for (const { path } of [...usb.devices, ...bluetooth.devices]) {
      usb.pull(path)
      bluetooth.pull(path)
    }
    expect(connection.isBusy, tell()).toBe(false)
  },
)
