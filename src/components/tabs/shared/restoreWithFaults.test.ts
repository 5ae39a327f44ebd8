// @vitest-environment jsdom
import '@/shell/storeRoot'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp, effectScope, watch } from 'vue'
import { board, connect, cutLink, wait } from '../../../../test/board/session'
import { expectErrors } from '../../../../test/console'
import { DeviceHandler } from '@/connection/deviceHandler'
import { MspCode } from '@/msp/protocol/codes'
import { disconnect, forgetLink } from '@/msp/session/boardLink'
import { reinitializeConnection } from '@/msp/session/reboot'
import { connectDisconnect } from '@/msp/session/serialBackend'
import { getConnectionLifecycle, useConnectionStore } from '@/shell/connection'
import { useLogStore } from '@/shell/log/store'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { tabViewState } from '@/shell/tabs/view'
import { useSensorsData } from '../sensors/useSensorsData'
import { useApplyCommands } from './applyCommands'
import { read, send } from './saveRoad'
import { useSettingsTab } from './useSettingsTab'

vi.mock('@/shell/tabs/components', () => {
  const load = () => Promise.resolve({ default: {} })
  return { tabComponents: { landing: load, setup: load } }
})

beforeEach(() => {
  localStorage.clear()
  DeviceHandler.devicePicker.autoConnect = true
})
afterEach(async () => {
  await disconnect()
  await wait(1500)
})

const names = ['mag_declination', 'mag_align_roll', 'mag_align_pitch', 'mag_align_yaw']
/**
 * Gives five lines, from the reset through `set mag_declination = 100` to `set mag_align_yaw =
 * 103`, so a stored value shows which line put it there.
 */
const dump = ['defaults nosave', ...names.map((name, i) => `set ${name} = ${100 + i}`)]
/** What the board finds at its next start. */
const stored = () =>
  names.map((name) => {
    const { in: group = '', at = 0 } = board.firmware.settings[name] ?? {}
    // One byte is enough: the values stay at or below 103, and `connectWithSettings` writes the
    // low byte first. A group with nothing stored gives undefined, which fails the comparison
    // instead of throwing.
    return board.settings.stored[group]?.[at]
  })
const before = [1, 2, 3, 4]
const after = [100, 101, 102, 103]

/**
 * Puts the values 1 to 4 on the board and saves them, so that `stored` equals `before` when a
 * round starts. Without the save they would only be in use, and `stored` would not see them.
 */
async function connectWithSettings(keepsLink: boolean) {
  await connect({ reboot: keepsLink ? 'keep' : 'drop' })
  for (const [i, name] of names.entries()) {
    const { in: group = '', at = 0 } = board.firmware.settings[name] ?? {}
    board.settings.read(group).set([i + 1, 0], at)
  }
  board.settings.save()
}

/** A tab that closes with its link. */
function openTab() {
  let tab!: ReturnType<typeof useApplyCommands>
  const app = createApp({ setup: () => ((tab = useApplyCommands()), () => null) })
  app.mount(document.createElement('div'))
  // The first change of the active tab unmounts the app. `end` is called first, so later changes
  // do not unmount it again.
  const end = watch(
    () => tabViewState.activeTabName,
    () => {
      end()
      app.unmount()
    },
  )
  return tab
}

/** What the pilot does then: he connects again, if need be, and saves something else. */
async function saveElsewhere() {
  if (!useConnectionStore().connectedTo) connectDisconnect()
  await wait(20_000)
  const scope = effectScope()
  const tab = scope.run(() =>
    useSettingsTab({
      content: 'failsafe',
      load: () => read([MspCode.MSP_FAILSAFE_CONFIG]),
      send: () => send(MspCode.MSP_SET_FAILSAFE_CONFIG),
      restarts: false,
    }),
  )
  // Loading comes first, since `encode` leaves out a message whose counterpart the board has not
  // told.
  const saved = tab?.reload().then(() => tab.save())
  await wait(2000)
  scope.stop()
  return saved
}

function silence(milliseconds: number) {
  board.faults.silent = {}
  setTimeout(() => (board.faults.silent = undefined), milliseconds)
}
/** Strikes when this command of the restore has arrived: the board does not run it any more. */
const faults = {
  'the page is reloaded'() {
    dispatchEvent(new Event('pagehide'))
    forgetLink()
    // With the page, the tab is gone.
    tabViewState.activeTabName = 'landing'
  },
  'the cable is pulled': cutLink,
  'the board falls silent': () => silence(15_000),
  'the board restarts'() {
    // The silence starts before the restart, so the command that struck gets no answer from a
    // board on its way down. The timer lifts it 20 ms later.
    silence(20)
    board.reboot()
  },
}

it.each(Object.keys(faults) as (keyof typeof faults)[])(
  'a restore is whole, or it never was: %s',
  async (fault) => {
    if (fault === 'the board restarts') expectErrors(/^Save failed/)
    // Each fault takes ten rounds: five commands, on a board that keeps its link through a restart
    // and on one that drops it.
    for (const keepsLink of [true, false]) {
      for (const last of dump) {
        await connectWithSettings(keepsLink)
        const commands: string[] = []
        vi.spyOn(board.commands, 'push').mockImplementation((line) => {
          if (line === last) faults[fault]()
          return commands.unshift(line)
        })
        const { apply, dialogs } = openTab()
        const applied = apply(dump)
        // The wait outlasts the 15 000 ms of the silent board, so that one answers again before a
        // question is looked for.
        await wait(20_000)
        // Whoever is asked wants what he can get.
        if (dialogs.refused.length > 0) dialogs.onDecide(true)
        await wait(20_000)
        // The name of the round stands on both sides of the comparison, so a failure shows it,
        // such as `false set mag_align_yaw = 103`.
        const what = `${keepsLink} ${last}`
        expect([what, await applied, stored()]).toEqual([what, false, before])
        // A save from another tab stores what the board has in use, so leftovers of the broken
        // restore would turn up here among the old values.
        expect([what, await saveElsewhere(), stored()]).toEqual([what, true, before])
        await disconnect()
        await wait(1500)
      }
    }
  },
)

it.each([
  { fault: 'cliError', times: 1, saves: false },
  { fault: 'silent', times: 1, saves: true },
  { fault: 'silent', times: 3, saves: false },
] as const)('a restore ends with a save that the board has made: %o', async (options) => {
  const { fault, times, saves } = options
  if (!saves) expectErrors(/[Ss]ave failed/)
  await connectWithSettings(true)
  let struck = 0
  // `struck` counts only `save` lines, since `&&` stops at the others. With `times` 3, the first
  // three each arm a fault of one use, and a fourth would arm none.
  vi.spyOn(board.commands, 'push').mockImplementation((line) => {
    if (line === 'save' && struck++ < times) board.faults[fault] = { times: 1 }
    return 1
  })
  const applied = openTab().apply(dump)
  await wait(40_000)
  expect([await applied, stored()]).toEqual([saves, saves ? after : before])
  expect([await saveElsewhere(), stored()]).toEqual([true, saves ? after : before])
})

it.each(['exit', 'save', 'Save noreboot'])(
  'a file that holds "%s" is restored as a whole',
  async (line) => {
    // The line goes in at the end, then at index 2, right after `set mag_declination = 100`. If it
    // ended the session there, three settings would miss their new values. `toSpliced` copies, so
    // `dump` stays as it is.
    for (const lines of [[...dump, line], dump.toSpliced(2, 0, line)]) {
      await connectWithSettings(true)
      const applied = openTab().apply(lines)
      await wait(20_000)
      expect([await applied, stored()]).toEqual([true, after])
      await disconnect()
      await wait(1500)
    }
  },
)

const selectOther = () => void board.firmware.commands.profile?.('1', board)
it.each([
  { what: 'the radio changes the profile', happens: selectOther, saves: false },
  { what: 'its own adjustment does', first: ['adjrange 0'], happens: selectOther, saves: true },
  {
    what: 'the board does not tell its profile',
    // This names the status message alone, and no timer lifts it, so the profile stays untold to
    // the end of the case.
    happens: () => (board.faults.silent = { codes: [MspCode.MSP_STATUS_EX] }),
    saves: false,
  },
])('a preset is saved or dropped as a whole when $what', async ({ first = [], happens, saves }) => {
  if (!saves) expectErrors(/^Save failed/)
  await connectWithSettings(true)
  board.firmware.commands.adjrange = () => []
  // The original is bound before the spy takes its place: this test needs the lines recorded, as
  // its last check reads the final one.
  const push = board.commands.push.bind(board.commands)
  vi.spyOn(board.commands, 'push').mockImplementation((line) => {
    if (line === dump.at(-1)) happens()
    return push(line)
  })
  const applied = openTab().apply([...first, ...dump.slice(1)])
  await wait(20_000)
  expect([await applied, stored()]).toEqual([saves, saves ? after : before])
  expect(board.commands.at(-1)).toBe(saves ? 'save' : 'exit')
})

it('saves nothing when the board has restarted while the pilot was asked', async () => {
  expectErrors(/^Save failed/)
  await connectWithSettings(true)
  const { apply, dialogs } = openTab()
  const applied = apply([...dump, 'unknown'])
  await wait(1000)
  expect(dialogs.refused).toHaveLength(1)
  board.reboot()
  await wait(3000)
  // Emptied after the restart, so that a failure found at the end was told after the pilot's
  // answer.
  useLogStore().clear()
  dialogs.onDecide(true)
  await wait(20_000)
  expect([await applied, stored()]).toEqual([false, before])
  expect(useLogStore().entries.some(({ failure }) => failure)).toBe(true)
})

it('connects anew to a board that has restored its settings, though the tab was left', async () => {
  await connectWithSettings(true)
  const applied = openTab().apply(dump)
  while (!board.rebooting) await wait(10)
  await wait(50)
  expect(await applied).toBe(true)
  tabViewState.activeTabName = 'setup'
  // Emptied once `apply` has given true, so that the requests found below belong to the connection
  // made after the restart.
  board.requests.length = 0
  await wait(8000)
  expect(board.requests.map(({ code }) => code)).toContain(MspCode.MSP_SET_ARMING_DISABLED)
  expect(getConnectionLifecycle().state).toBe('CONNECTED')
})

it.each([MspCode.MSP_SET_BOARD_ALIGNMENT_CONFIG, MspCode.MSP_SET_COMPASS_CONFIG])(
  'no other tab stores half a save that the cable cut off at message %i',
  async (last) => {
    await connectWithSettings(false)
    const navigation = useNavigationStore()
    // `runSave` asks whether the active tab may save, so this has to be the tab that is saving.
    navigation.activeTab = 'sensors'
    const scope = effectScope()
    const tab = scope.run(useSensorsData)
    void tab?.reload()
    await wait(1000)
    // 55 differs from the old 2 here and the old 1 below, so either half would show in `stored`.
    Object.assign(tab?.settings.value.sensorAlignment ?? {}, { mag_align_roll: 55 })
    Object.assign(tab?.settings.value ?? {}, { magDeclination: 55 })
    board.on('request', ({ code }) => code === last && cutLink())
    const saved = tab?.save()
    await wait(1000)
    expect([await saved, stored()]).toEqual([false, before])
    scope.stop()

    // The link comes back, but the board has not restarted and can still have half of the save in
    // use, so the other tab is refused. After the restart below, the same save goes through and
    // the old values are still there.
    expect([await saveElsewhere(), stored()]).toEqual([false, before])
    reinitializeConnection()
    expect([await saveElsewhere(), stored()]).toEqual([true, before])
  },
)
