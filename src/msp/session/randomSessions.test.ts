// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { createBoard } from '../../../test/board/core'
import { lookAway, plug, wait, windows } from '../../../test/board/windows'
import type { Window } from '../../../test/board/windows'

/**
 * A pilot with two windows who does anything at any time, with boards that do, too. `SESSIONS=5000` has him
 * do so more often; a session that fails tells what was done in it.
 */
const sessions = Number(process.env.SESSIONS ?? 60)

let seed = 1
const random = () => (seed = (seed * 16807) % 2147483647) / 2147483647
const pick = <Entry>(list: readonly [Entry, ...Entry[]]) =>
  list[Math.floor(random() * list.length)] ?? list[0]

/** Two on USB, which may come back as another device, one over Bluetooth, and one behind an address. */
async function makeCraft() {
  const reboot = pick(['keep', 'drop'] as const)
  const [first, second] = [await createBoard(), await createBoard({ reboot })]
  const [wireless, simulator] = [await createBoard({ reboot: 'keep' }), await plug()]
  const boards = [first, second, wireless, simulator] as const
  const paths = new Map([...boards].map((board, i) => [board, `serial_${i}`]))
  paths.set(wireless, 'bluetooth_1').set(simulator, 'ws://board')
  for (const board of boards) {
    board.settings.read(160)[0] = boards.indexOf(board) + 1
    board.settings.save()
  }
  for (const board of [first, second]) {
    const path = paths.get(board) ?? ''
    for (const { usb } of windows) usb.plugIn(path, board)
    board.on('plugged', (isHere) => {
      if (isHere && random() < 0.5) paths.set(board, `${path}${Math.floor(random() * 1000)}`)
      const now = paths.get(board) ?? path
      for (const { usb } of windows) {
        if (isHere) usb.plugIn(now, board)
        else usb.pull(now)
      }
    })
  }
  const choose = ({ bluetooth, DeviceHandler }: Window, board: typeof first) => {
    if (board === wireless) bluetooth.plugIn('bluetooth_1', board)
    const path = board === simulator ? 'manual' : paths.get(board)
    Object.assign(DeviceHandler.devicePicker, { selectedDevice: path, portOverride: 'ws://board' })
  }
  /** At the other end of the link. */
  const boardOf = ({ connection: { isBusy, link } }: Window) =>
    isBusy ? boards.find((board) => paths.get(board) === link.path) : undefined
  /** Which one the pilot has connected each window to, until he leaves it. */
  const chosen = new Map<Window, typeof first>()
  return { boards, choose, boardOf, chosen }
}
type Craft = Awaited<ReturnType<typeof makeCraft>>

type Deed = (window: Window, craft: Craft) => unknown
/** What only a tab with a board does. */
const withBoard =
  (act: Deed): Deed =>
  (window, craft) => {
    const { connectionValid, cliActive, connectLock, link } = window.connection
    return connectionValid && !link.isLeft && !cliActive && !connectLock && act(window, craft)
  }

/** What a pilot does. */
const deeds: Record<string, Deed> = {
  connectDisconnect: ({ connectDisconnect }) => connectDisconnect(),
  choose(window, { boards, choose }) {
    // Who turned to another craft now would leave the one that restarts to any window.
    if (window.connection.isBusy || window.lifecycle.isRebootWindowOpen) return
    choose(window, pick(boards))
    window.connectDisconnect()
  },
  answer({ dialogs }) {
    const { type, listeners } = dialogs.activeDialog ?? {}
    if (type === 'YesNoDialog') (listeners as Record<string, () => void>).no?.()
  },
  save: withBoard(({ reinitializeConnection }) => reinitializeConnection()),
  saveByCommand: withBoard(({ connection, saveAndRebootViaCli }) => {
    connection.connectLock = true
    void saveAndRebootViaCli().finally(() => (connection.connectLock = false))
  }),
  leaveHalfSave: withBoard(({ noteChange }) => noteChange(pick(['part', 'mixed']))),
  openCommandLine(window) {
    const { connection, navigation, switchTab, serial, tabAdapters } = window
    if (!connection.connectionValid || !switchTab('cli', { mode: 'cli' })) return
    const type = (text: string) => serial.send(new TextEncoder().encode(text))
    setTimeout(() => {
      if (navigation.activeTab !== 'cli') return
      connection.cliActive = true
      void type('#')
      tabAdapters.cli = {
        cleanup(done) {
          if (connection.connectionValid) void type('exit\r').then(window.reinitializeConnection)
          connection.cliActive = false
          done()
        },
      }
    }, 20)
  },
  openSetup: ({ connection, switchTab }) =>
    connection.connectionValid && switchTab('setup', { mode: 'connected' }),
  openFlasher: ({ switchTab }) => switchTab('firmware_flasher'),
  leaveFlasher: ({ connection, switchTab }) => connection.isBusy || switchTab('landing'),
  switchAutoConnect({ DeviceHandler: { devicePicker } }) {
    devicePicker.autoConnect = !devicePicker.autoConnect
  },
  lookAway: () => lookAway(),
  sleep: () => vi.setSystemTime(Date.now() + 600_000),
}
/** What happens to him. */
const mishaps: Record<string, Deed> = {
  unplug: (_, { boards }) => pick(boards).unplug(),
  /** Of a hub with both on it. */
  losePower(_, { boards: [first, second] }) {
    const [one, other] = pick([
      [first, second],
      [second, first],
    ])
    const plugIn = (board: typeof first) => board.plugged || board.plugIn()
    one.unplug()
    other.unplug()
    setTimeout(plugIn, 500, one)
    setTimeout(plugIn, 500 + pick([0, 300, 2000]), other)
  },
  plugIn(_, { boards }) {
    const board = pick(boards)
    if (!board.plugged) board.plugIn()
  },
  restart: (_, { boards }) => pick(boards).reboot(pick(['keep', 'drop'])),
  fallSilent(_, { boards }) {
    const { faults } = pick(boards)
    faults.silent = faults.silent ? undefined : {}
  },
  cutLink: ({ usb, bluetooth }) => pick([usb, bluetooth]).cut(),
  toMassStorage: withBoard(({ sendAway }) => sendAway(2)),
}
/** What he must not read while nothing has happened. */
const bad = /linkLost|boardRestarted|rebootLost|connectionFailed|OpenFail|Unresponsive|cliLeftOpen/

/** A save does fail when its board falls silent, or goes. */
const print = console.error
console.error = (...what: unknown[]) => what[0] === 'sendSave failed:' || print(...what)

const isToldNotToArm = ({ settings }: Craft['boards'][0]) =>
  ((settings.read(150)[22] ?? 0) & 1) === 1

it.each(Array.from({ length: sessions }, (_, i) => i + 1))(
  'no state is stuck or untrue after session %i',
  async (number) => {
    seed = number * 7919
    localStorage.clear()
    const isCalm = number % 2 === 0
    const story: string[] = []
    const tell = () => story.join('\n')
    const note = () => {
      for (const { connection, lifecycle, navigation, log } of windows) {
        const { link, away } = connection
        const told = log.entries.flatMap(({ message, failure }) => (failure ? [message] : []))
        log.clear()
        const { activeTab } = navigation
        story.push(
          [' ', link.path, link.is, away?.is, lifecycle.state, activeTab, ...told].join(' '),
        )
        if (isCalm)
          expect(
            told.filter((text) => bad.test(text)),
            tell(),
          ).toEqual([])
      }
    }
    for (const { DeviceHandler } of windows) DeviceHandler.devicePicker.autoConnect = false
    const craft = await makeCraft()
    // What he has not seen in the last session is forgotten.
    if (document.hidden) lookAway()
    await wait(100)
    for (const { DeviceHandler } of windows) DeviceHandler.devicePicker.autoConnect = random() < 0.7
    const possible = Object.entries(isCalm ? deeds : { ...deeds, ...mishaps })
    for (let i = 0; i < 15; i++) {
      const [name, act] = pick(possible as [[string, Deed]])
      const index = pick([0, 0, 1])
      story.push(`- ${name} ${index}`)
      void act(windows[index] ?? windows[0], craft)
      await wait(pick([0, 60, 500, 1600, 3000, 12_000]))
      note()
      for (const window of windows) {
        const { isLinked, link } = window.connection
        expect(isLinked && !link.isLeft && !window.serial.connected, tell()).toBe(false)
        const board = craft.boardOf(window)
        if (link.isLeft) craft.chosen.delete(window)
        else if (board && !link.isAutomatic) craft.chosen.set(window, board)
        // Without a mishap, no other one appears, and none that was left is wanted back.
        else if (board && isCalm) expect(craft.chosen.get(window) === board, tell()).toBe(true)
      }
      // Nobody has answered that it be so.
      const [one, other] = windows.map((each) => each.connection.isLinked && craft.boardOf(each))
      expect(one && one === other, tell()).toBeFalsy()
    }

    for (const { faults } of craft.boards) faults.silent = undefined
    await wait(60)
    for (const window of windows) deeds.answer?.(window, craft)
    await wait(45_000)
    note()
    for (const window of windows) {
      const { connection, serial } = window
      const { link, away, connectLock, isLinked } = connection
      expect(['IDLE', 'FAILED', 'CONNECTED'], tell()).toContain(link.is)
      expect([undefined, 'lost', 'unwatched', 'dropped'], tell()).toContain(away?.is)
      expect([connectLock, serial.connected], tell()).toEqual([false, isLinked])
      const board = craft.boardOf(window)
      // In its command line, nobody can ask a board whether it has restarted.
      const mayArm = board && !connection.cliActive && !isToldNotToArm(board)
      expect(mayArm, tell()).toBeFalsy()
    }

    // Whatever has been, the next board connects, and may arm when it is left.
    for (const { dialogs, connection, connectDisconnect } of windows) {
      dialogs.close()
      if (connection.isLinked) connectDisconnect()
    }
    await wait(12_000)
    const [board] = craft.boards
    if (!board.plugged) board.plugIn()
    await wait(12_000)
    const [window, other] = windows
    const { connection, connectDisconnect } = window
    if (other.connection.isLinked) other.connectDisconnect()
    for (const each of windows)
      if (each.navigation.activeTab === 'firmware_flasher') each.switchTab('landing')
    await wait(3000)
    // One with half a save restarts first.
    for (let tries = 0; tries < 4 && !connection.connectionValid; tries++) {
      craft.choose(window, board)
      connectDisconnect()
      await wait(9000)
    }
    note()
    expect(connection.link.is, tell()).toBe('CONNECTED')
    const last = craft.boardOf(window)
    connectDisconnect()
    await wait(3000)
    expect(last && isToldNotToArm(last), tell()).toBe(false)
    for (const each of craft.boards) each.removeAllListeners().unplug()
    for (const { usb, bluetooth } of windows) {
      for (const { path } of [...usb.devices, ...bluetooth.devices]) {
        usb.pull(path)
        bluetooth.pull(path)
      }
    }
    expect(
      windows.map((each) => each.connection.isBusy),
      tell(),
    ).toEqual([false, false])
  },
)
