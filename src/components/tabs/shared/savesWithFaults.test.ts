// @vitest-environment jsdom
import '@/shell/storeRoot'
import { afterEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import { expectErrors } from '../../../../test/console'
import { unsavedSettings } from '@/msp/board/memory'
import { MspCode, mspCodeName } from '@/msp/protocol/codes'
import { forgetLink } from '@/msp/session/boardLink'
import { useConnectionStore } from '@/shell/connection'
import { useLogStore } from '@/shell/log/store'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { useMotorSettings } from '../motors/useMotorSettings'
import { useOsdTab } from '../osd/useOsdTab'
import { usePidTuning } from '../pid_tuning/usePidTuning'
import { usePowerData } from '../power/usePowerData'
import { useReceiverSettings } from '../receiver/useReceiverSettings'
import { useSensorsData } from '../sensors/useSensorsData'
import { useServoSettings } from '../servos/useServoSettings'
import { useVtxConfig } from '../vtx/useVtxConfig'
import { read, send, useSaveAndReboot, useSaveRunner } from './saveRoad'
import { useSettingsTab } from './useSettingsTab'

// Breaks the save of eight settings tabs at one message after another, on a simulated board, and
// checks that what the board has stored is either untouched or holds the whole change. `start`
// gives a fresh board with one tab opened, loaded and edited, and `settled` drives the work under
// fake timers. Two smaller tests cover a read that fails after a good save, and what may still be
// saved while half a save waits. The last one cuts the link and compares what the pilot is told
// with what was stored.
vi.mock('@/msp/session/reboot', () => ({ reinitializeConnection() {} }))
vi.stubGlobal('fetch', () => Promise.reject(new Error('There are no fonts here')))
vi.useFakeTimers()

interface Tab {
  reload: () => Promise<boolean>
  save: () => Promise<boolean>
  frame: { dirty: boolean; hasFailed: boolean }
}
/** Each tab, with one of its settings changed. */
const tabs = {
  power() {
    const tab = usePowerData()
    return { ...tab, edit: () => (tab.settings.value.battery.capacity = 1234) }
  },
  receiver() {
    const tab = useReceiverSettings()
    return { ...tab, edit: () => (tab.settings.value.rx.stick_min = 1234) }
  },
  sensors() {
    const tab = useSensorsData()
    const edit = () => {
      tab.settings.value.boardAlignment.yaw = 77
      // It goes by the command line.
      tab.magOffsets.chosen = { x: 55, y: 0, z: 0 }
    }
    return { ...tab, edit }
  },
  servos() {
    const tab = useServoSettings()
    return { ...tab, edit: () => tab.settings.value.forEach((servo) => (servo.min = 1234)) }
  },
  motors() {
    const tab = useMotorSettings()
    return { ...tab, edit: () => (tab.settings.value.motor.motor_poles = 26) }
  },
  vtx() {
    // This tab gives no `reload` and `save` of its own here, so the handlers of its frame stand in
    // for them to fit `Tab`.
    const { frame, settings } = useVtxConfig()
    const edit = () => (settings.value.vtxConfig.vtx_power = 1)
    return { frame, reload: frame.onLoad, save: frame.onSave, edit }
  },
  pid_tuning() {
    const { frame, board } = usePidTuning(() => {})
    const edit = () => (board.rcTuning.RC_EXPO = 0.55)
    return { frame, reload: frame.onLoad, save: frame.onSave, edit }
  },
  osd() {
    const { frame, osd, ports } = useOsdTab()
    const edit = () => {
      osd.unitMode = 0
      ports.display.selectedIdentifier = 30
    }
    return { frame, reload: frame.onLoad, save: frame.onSave, edit }
  },
}
/** The one that the pilot goes on in. */
function openFailsafe() {
  // Without `copy` and `edits` this tab has no edit of its own to send. It serves only to try a
  // save from elsewhere, and `restarts: false` makes that end in a plain EEPROM write.
  return useSettingsTab({
    content: 'failsafe',
    load: () => read([MspCode.MSP_FAILSAFE_CONFIG]),
    send: () => send(MspCode.MSP_SET_FAILSAFE_CONFIG),
    restarts: false,
  })
}

const scopes: ReturnType<typeof effectScope>[] = []
// `splice(0)` empties the list while it hands over the scopes, so none is stopped twice. Until
// then, the tabs of earlier rounds in the same test stay alive.
afterEach(() => scopes.splice(0).forEach((scope) => scope.stop()))
async function open<T extends Tab>(name: string, use: () => T): Promise<T> {
  // This comes before the tab starts, because a tab knows unsaved settings as its own by comparing
  // their tab with the active one.
  useNavigationStore().activeTab = name
  const scope = effectScope()
  scopes.push(scope)
  const tab = scope.run(use)
  if (!tab) throw new Error('The tab does not start')
  await settled(tab.reload())
  return tab
}
/**
 * Load and save wait on timers that stand still here, so awaiting them directly could hang. The
 * clock is moved on in steps of 50 ms until the work has ended, well or badly.
 */
async function settled<T>(work: Promise<T>): Promise<T> {
  let isDone = false
  void work.finally(() => (isDone = true))
  while (!isDone) await vi.advanceTimersByTimeAsync(50)
  return work
}

async function start(name: keyof typeof tabs) {
  localStorage.clear()
  const board = await connectMsp({ api: '1.49' })
  // It has a compass.
  Object.assign(board.store.config, { deviceIdentifier: 'one', activeSensors: 0b100111 })
  const tab = await open<Tab & { edit: () => void }>(name, tabs[name])
  tab.edit()
  // What was asked while connecting and loading is dropped, so the list afterwards holds only the
  // messages of the save.
  board.requests.length = 0
  // As text, two states can be compared with `===`, and a state taken earlier does not change
  // along with the board.
  return { board, tab, stored: () => JSON.stringify(board.settings.stored) }
}

/**
 * Picks the messages that write settings. The `$` leaves out only MSP_SET_MOTOR itself: a name
 * such as MSP_SET_MOTOR_CONFIG still matches. Plain reads match neither half.
 */
const isPartOfSave = /_SET_(?!MOTOR$|ARMING_DISABLED)|EEPROM/

it.each(Object.keys(tabs) as (keyof typeof tabs)[])(
  'whatever message of a save in the %s tab fails, no half of it is ever stored',
  async (name) => {
    expectErrors(/^Save failed/)
    // An undisturbed save comes first, to learn which messages this tab sends. A code sent twice
    // is tried once.
    const good = await start(name)
    expect(await settled(good.tab.save())).toBe(true)
    expect(unsavedSettings()).toBeUndefined()
    const sent = new Set(good.board.requests.map(({ code }) => code))
    const codes = [...sent].filter((code) => isPartOfSave.test(mspCodeName(code) ?? ''))
    // With a single message there could be no half of a save, and the loops below would prove
    // little.
    expect(codes.length).toBeGreaterThan(1)

    for (const fault of ['unsupported', 'silent', 'badChecksum'] as const) {
      for (const code of codes) {
        // The settings are stored, and nobody can know.
        if (code === MspCode.MSP_EEPROM_WRITE && fault === 'badChecksum') continue
        // Each pair of fault and message gets its own board and tab, so nothing unsaved is carried
        // over from the round before.
        const { board, tab, stored } = await start(name)
        const before = stored()
        board.faults[fault] = { codes: [code] }
        const isSaved = await settled(tab.save())
        board.faults[fault] = undefined
        // Stands in the compared values so that a failure names its round.
        const what = `${fault} ${code}`
        // The edit must still count as unsaved, or the pilot could not try again.
        expect([what, isSaved, tab.frame.dirty]).toEqual([what, false, true])
        expect(stored() === before, what).toBe(true)

        // Nothing of it gets there with the save of another tab, but all with the next of its own.
        const other = await open('failsafe', openFailsafe)
        // Where the fault left nothing unsaved on the board, there is nothing to hold back, and
        // the other tab is not tried.
        if (unsavedSettings()) expect([what, await settled(other.save())]).toEqual([what, false])
        expect(stored() === before, what).toBe(true)
        // `open` has made the failsafe tab the active one. The repeated save has to come from the
        // tab that owns the half.
        useNavigationStore().activeTab = name
        expect([what, await settled(tab.save())]).toEqual([what, true])
        expect(stored() === before, what).toBe(false)
      }
    }
  },
)

it('what was saved stays on the screen when it cannot be read back', async () => {
  expectErrors(/^Failed to load .* timed out/)
  const { board, tab } = await start('power')
  // The fault hits a read, not a write, and only after the first load. So the save itself goes
  // through, and just the reading back times out.
  board.faults.silent = { codes: [MspCode.MSP_VOLTAGE_METER_CONFIG] }
  expect(await settled(tab.save())).toBe(true)
  expect(tab.frame).toMatchObject({ dirty: false, hasFailed: false })
})

it('a single setting of the same tab does not take half a save along, and reading does not hurt', async () => {
  expectErrors(/^Save failed: .* not confirmed/)
  const { board, tab, stored } = await start('motors')
  const before = stored()
  // The settings have all arrived by then, but the write that would store them gets no answer.
  board.faults.silent = { codes: [MspCode.MSP_EEPROM_WRITE] }
  expect(await settled(tab.save())).toBe(false)
  board.faults.silent = undefined
  const { runSave } = useSaveRunner()
  const { saveToEeprom } = useSaveAndReboot()
  // Writing the EEPROM now would store the half that is already on the board, so it must be
  // refused even for the same tab. Work that saves nothing may run, and leaves the mark 'part' as
  // it is.
  expect(await settled(runSave(saveToEeprom, { saves: 'setting' }))).toBe(false)
  expect(await settled(runSave(async () => {}, { saves: 'nothing' }))).toBe(true)
  expect([unsavedSettings()?.change, stored()]).toEqual(['part', before])
})

it.each(Object.keys(tabs) as (keyof typeof tabs)[])(
  'at whatever message of a save in the %s tab the link is lost, the pilot knows what was saved',
  async (name) => {
    const seen = new Set<string>()
    let isCut = true
    // Cuts the link at message 0, then 1, and so on, each time on a fresh board. If a save sends
    // five messages, rounds 0 to 4 are cut, and round 5 runs through undisturbed and ends the
    // loop.
    for (let at = 0; isCut; at++) {
      const { board, tab, stored } = await start(name)
      useConnectionStore().link = { is: 'CONNECTED' }
      useLogStore().clear()
      const before = stored()
      const receive = board.receive.bind(board)
      let messages = 0
      // The board still hears this one.
      board.receive = (bytes) => {
        // The cable is unplugged before the bytes are passed on, so the board acts on the message
        // but its answer finds no way back.
        if (messages++ === at) {
          board.cable.connected = false
          forgetLink()
        }
        receive(bytes)
      }
      const isSaved = await settled(tab.save())
      isCut = messages > at
      const told = useLogStore()
        .entries.map(({ message }) => message)
        .filter((text) => /^saveCutOff|Failed$|EepromSaved$/.test(text))
      // The board has stored them then, but the message may as well have been lost on its way.
      const isUnsure = board.requests.at(-1)?.code === MspCode.MSP_EEPROM_WRITE && !isSaved
      // Only a cut at the EEPROM write leaves it open whether the settings were stored. At an
      // earlier one they surely were not.
      const truth = isUnsure ? 'saveCutOffUnconfirmed' : 'saveCutOff'
      const isStored = stored() !== before
      // Exactly one message may be told, and it has to fit what the board really stored.
      expect([at, isStored, told]).toEqual([
        at,
        isSaved || isUnsure,
        [isSaved ? 'configurationEepromSaved' : truth],
      ])
      for (const text of told) seen.add(text)
    }
    // A set keeps the order of first appearance, so this also shows that the cuts went from the
    // early messages through the EEPROM write to a complete save.
    expect([...seen]).toEqual(['saveCutOff', 'saveCutOffUnconfirmed', 'configurationEepromSaved'])
  },
)
