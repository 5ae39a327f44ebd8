// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import { expectErrors } from '../../../../test/console'
import { noteChange, unsavedSettings } from '@/msp/board/memory'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { readPidSliders, writePidSliders } from '@/msp/tuning/simplifiedTuning'
import { useConnectionStore } from '@/shell/connection'
import { i18n } from '@/shell/i18n'
import { useLogStore } from '@/shell/log/store'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { usePidTuning } from './usePidTuning'

// Time moves only as far as wait takes it, so timeouts pass without real waiting.
vi.useFakeTimers()
i18n.addResources({
  armingDisabled: 'arming off',
  configurationEepromSaved: 'saved',
  configurationSaveFailed: 'not saved',
  pidTuningReceivedProfile: 'PID profile {{1}}',
  pidTuningReceivedRateProfile: 'rate profile {{1}}',
  profileNamedPid: 'PID profile {{1}}',
  profileLeft: 'now {{1}}, edited {{2}}',
  profilePutBack: 'back to {{1}}',
  pidTuningPidProfileReset: 'reset',
  pidTuningResetFailed: 'not reset',
  pidTuningCopyFailed: 'not copied to {{1}}',
})

/** The board has four profiles of each kind, and is on the first. Its sliders are off. */
async function openTab(options: Parameters<typeof connectMsp>[0] & { wing?: boolean } = {}) {
  const board = await connectMsp(options)
  // read gives the bytes that the board works with, and a change to them is what it answers next;
  // stored holds what was saved.
  board.settings.read(140)[0] = 0
  const { store, settings } = board
  if (options.wing) store.config.buildOptions = ['USE_WING']
  // Whatever the tab watches lives in this scope. Stopped after the test, it cannot react to the
  // next one.
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const tab = scope.run(() => usePidTuning(() => {}))
  if (!tab) throw new Error('The tab does not start')
  await tab.frame.onLoad()
  useLogStore().clear()
  // Taken out of the list, so that board.requests later holds just what came after the load.
  const loaded = board.requests.splice(0).map(({ code }) => code)

  const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)
  return {
    board,
    store,
    tab,
    loaded,
    wait,
    /** What a switch of the radio does; then the tab learns of it. */
    async changeOnBoard(choice: number) {
      // The status carries the new choice to the tab, and the wait gives it time to load.
      await MSP.promise(MspCode.MSP_SELECT_SETTING, [choice])
      await MSP.promise(MspCode.MSP_STATUS_EX)
      await wait(300)
    },
    async save() {
      // Not awaited: the save may need time to pass, and that only happens in wait.
      void tab.frame.onSave()
      await wait(300)
    },
    /** P of roll, by profile, as the board has it. */
    rollP(profile: number) {
      // The profile in use answers under the plain code, the others under the code with their
      // number.
      const isUsed = settings.read(150)[10] === profile
      return settings.read(isUsed ? 112 : `112/${profile}`)[0]
    },
    told: () => useLogStore().entries.map(({ message }) => message.replace(/<[^>]*>/g, '')),
  }
}

const sets = [202, 95, 204, 93, 141]
// Two texts are read and written in the cases from 1.46 on. The extra codes of a wing need 1.49 as
// well: with 1.48 they are left out.
it.each([
  { api: '1.44', reads: [], writes: [] },
  { api: '1.46', reads: [12294, 12294], writes: [12295, 12295] },
  { api: '1.48', wing: true, reads: [12294, 12294], writes: [12295, 12295] },
  { api: '1.49', reads: [12294, 12294], writes: [12295, 12295] },
  { api: '1.49', wing: true, reads: [12294, 12294, 169], writes: [12295, 12295, 203] },
])('reads and writes in order: API $api, wing $wing', async ({ reads, writes, ...options }) => {
  const { board, store, tab, loaded, save } = await openTab(options)
  // The texts come between 131 and 140, the extra code of a wing after 42.
  const own = [117, 112, 94, 111, 92, 125, 131, ...reads.slice(0, 2), 140, 90, 42]
  expect(loaded).toEqual([150, ...own, ...reads.slice(2), 145, 150])

  expect([tab.pidTuning.hasChanges, tab.pidTuning.hasEdits]).toEqual([false, false])
  store.pids[0] = [50, 60, 70]
  expect(tab.pidTuning.hasEdits).toBe(true)
  await save()
  expect(tab.pidTuning.hasChanges).toBe(false)
  const asked = board.requests.map(({ code }) => code)
  // The status comes first, as the board may have moved to another profile. The same 145 and 150
  // that end a load end the save.
  expect(asked).toEqual([150, ...sets, ...writes, 150, 99, 250, 145, 150])
  expect([...(board.settings.stored[112] ?? [])].slice(0, 3)).toEqual([50, 60, 70])
  board.check()
})

it('follows the board to a profile with a name', async () => {
  const { store, tab, changeOnBoard, told } = await openTab()
  const { pidProfileName } = tab.pidTuning
  expect(pidProfileName).not.toBe('')
  tab.pidTuning.pidProfileName = 'Cinema'
  expect(tab.pidTuning.hasEdits).toBe(true)
  // Put back, because with an edit open the tab would not follow the board, as the next test
  // shows.
  tab.pidTuning.pidProfileName = pidProfileName
  // A name from an earlier visit.
  store.config.pidProfileNames[2] = 'other'
  await changeOnBoard(2)
  expect([tab.profiles.shown.pid, tab.pidTuning.hasChanges]).toEqual([2, false])
  // The bit 128 chooses a rate profile: 128 | 1 is the second, counted from 0, while the log
  // counts from 1.
  await changeOnBoard(128 | 1)
  expect([tab.profiles.shown.rate, tab.pidTuning.hasChanges]).toEqual([1, false])
  expect(told()).toEqual(['PID profile 3', 'rate profile 2'])
})

it('saves into the profile that was changed, wherever the board is', async () => {
  const { store, tab, changeOnBoard, save, rollP, told } = await openTab()
  await tab.selectProfile('pid', 1)
  // Choosing a profile is a change that the board has yet to store, but nothing was edited by
  // hand: that is the difference between the two flags.
  expect([tab.pidTuning.hasChanges, tab.pidTuning.hasEdits]).toEqual([true, false])
  store.tuningSliders.slider_pids_mode = 0
  store.pids[0] = [77, 60, 70]
  tab.pidTuning.pidProfileName = '  Cinema '
  await changeOnBoard(0)
  // The board is on the first profile with its 59, while the tab keeps the second with the 77
  // typed in.
  expect([tab.profiles.shown.pid, store.pids[0], rollP(0)]).toEqual([1, [77, 60, 70], 59])
  expect(tab.frame.notice).toBe('now PID profile 1, edited PID profile 2')

  await save()
  // The save first puts the board back, or 77 would land in the wrong profile. The name loses its
  // outer spaces.
  expect([told()[0], tab.frame.notice]).toEqual(['back to PID profile 2', undefined])
  expect([rollP(0), rollP(1), tab.pidTuning.hasChanges]).toEqual([59, 77, false])
  expect(tab.pidTuning.pidProfileName).toBe('Cinema')
})

it.each([
  { what: 'refused', fault: 'unsupported', code: 204 },
  { what: 'never answered', fault: 'silent', code: 93 },
  { what: 'refused, although the board has told it', fault: 'unsupported', code: 141 },
] as const)('a save of which one part is $what', async (each) => {
  expectErrors(/^Save failed/)
  const { board, store, tab, save, wait, told } = await openTab()
  store.pids[0] = [77, 60, 70]
  board.faults[each.fault] = { codes: [each.code] }
  await save()
  // Long enough for a silent board to be given up.
  await wait(4000)
  expect(told()).toEqual(['not saved'])
  expect(tab.pidTuning.hasChanges).toBe(true)
  // Nothing is stored after a part failed, so the old 59 remains even where the gains themselves
  // were accepted.
  expect(board.settings.stored[112]?.[0]).toBe(59)

  board.faults[each.fault] = undefined
  await save()
  expect(board.settings.stored[112]?.[0]).toBe(77)
})

it('saves the gains of the place where a slider stands, on a slow link', async () => {
  const { board, store, tab, save, wait } = await openTab()
  board.faults.delay = { ms: 100 }
  for (const masterMultiplier of [1.5, 2, 0.8, 1.1]) {
    const neutral = { piGain: 1, iGain: 1, pitchPIGain: 1 }
    // Not awaited, so that four places of the slider overlap with each other and with the save.
    void writePidSliders({ ...readPidSliders(), ...neutral, pidsMode: 2, masterMultiplier })
  }
  await save()
  // Another tab would end the requests that it still waits for.
  expect(useConnectionStore().connectLock).toBe(true)
  await wait(5000)
  // The gains must be those of 1.1, the last place, and not of one that was still under way.
  expect([...(board.settings.stored[112] ?? [])].slice(0, 2)).toEqual([49, 88])
  expect([store.pids[0]?.[0], store.tuningSliders.slider_pids_mode]).toEqual([49, 2])
  expect(tab.pidTuning.hasChanges).toBe(false)
})

// One damaged answer is made good by asking again, three lost ones end the load.
it.each([
  { answer: 'damaged', fault: 'badChecksum', times: 1, isLoaded: true },
  { answer: 'lost', fault: 'silent', times: 3, isLoaded: false },
] as const)(
  'a save leaves gains alone that were set by hand, when the answer on the sliders is $answer',
  async ({ fault, times, isLoaded }) => {
    if (!isLoaded) expectErrors(/^Failed to load .* timed out/)
    const { board, store, tab, save, wait } = await openTab()
    // From the command line, with the sliders on.
    board.settings.read(140)[0] = 1
    // Set by hand while the sliders are on, so gains worked out from them would replace it.
    board.settings.read(112)[0] = 77
    board.settings.save()
    board.faults[fault] = { codes: [MspCode.MSP_VALIDATE_SIMPLIFIED_TUNING], times }
    void tab.frame.onLoad()
    await wait(4000)
    expect(tab.frame.hasFailed).toBe(!isLoaded)
    // Something other than gains, so that the save has work but no reason to touch them.
    store.rcTuning.RC_EXPO = 0.44
    await save()
    expect(board.settings.stored[112]?.[0]).toBe(77)
    // Sliders whose load failed are not written, either.
    expect(board.requests.some(({ code }) => code === 141)).toBe(isLoaded)
  },
)

it('resets the profile that is shown, and tells when the board refuses', async () => {
  expectErrors(/^Failed to load .* refused/)
  localStorage.clear()
  const { board, store, tab, changeOnBoard, save, rollP, told } = await openTab()
  store.config.deviceIdentifier = 'one'
  store.pids[0] = [77, 60, 70]
  await save()
  // Three states to tell apart: 77 is on the board, 78 only on the screen, and 59 comes with a
  // reset.
  store.pids[0] = [78, 60, 70]
  await changeOnBoard(1)
  useLogStore().clear()

  board.faults.unsupported = { codes: [MspCode.MSP_SET_RESET_CURR_PID] }
  await tab.resetProfile()
  expect([told(), rollP(0), store.pids[0]?.[0]]).toEqual([
    ['back to PID profile 1', 'not reset'],
    77,
    78,
  ])
  // Refused for certain, so no reset is left to be stored.
  expect(unsavedSettings()?.reset).toBeUndefined()

  board.faults.unsupported = undefined
  await tab.resetProfile()
  expect([rollP(0), store.pids[0]?.[0], told().at(-1)]).toEqual([59, 59, 'reset'])
  expect([tab.pidTuning.hasChanges, tab.pidTuning.hasEdits]).toEqual([true, false])
  // Whatever else is changed, the pilot is told until it is stored.
  await tab.copyTo('pid', 0, 2)
  // The copy adds its own change, and the note on the reset of profile 0 must outlast it.
  expect(unsavedSettings()?.reset).toEqual([0])
  await save()
  expect(unsavedSettings()).toBeUndefined()
})

it('shows what the board has when nobody knows whether it was reset', async () => {
  localStorage.clear()
  const { board, store, tab, wait, told } = await openTab()
  store.config.deviceIdentifier = 'one'
  board.settings.read(112)[0] = 77
  // Its answers are lost, but not the orders.
  board.on('request', ({ code }) => {
    if (code === MspCode.MSP_SET_RESET_CURR_PID) board.settings.read(112)[0] = 59
  })
  board.faults.silent = { codes: [MspCode.MSP_SET_RESET_CURR_PID] }
  void tab.resetProfile()
  await wait(4000)
  // The pilot is told that it failed, yet the gains are read again from the board, which has 59.
  // The reset stays noted, as it may have happened.
  expect([told(), store.pids[0]?.[0], unsavedSettings()?.reset]).toEqual([['not reset'], 59, [0]])
})

it('leaves all gains and cutoffs to the pilot when the firmware has no sliders', async () => {
  const { board, store, tab, save } = await openTab({
    faults: { unsupported: { codes: [140, 141, 145] } },
  })
  // With all modes at 0, the 77 below is stored as typed, although the board refuses 140, 141 and
  // 145.
  expect(store.tuningSliders).toMatchObject({
    slider_pids_mode: 0,
    slider_gyro_filter: 0,
    slider_dterm_filter: 0,
  })
  store.pids[0] = [77, 60, 70]
  await save()
  expect([tab.pidTuning.hasChanges, board.settings.stored[112]?.[0]]).toEqual([false, 77])
})

it('shows a copy that was made in the profile on the screen', async () => {
  const { board, store, tab, changeOnBoard } = await openTab()
  board.settings.read(112)[0] = 77
  // The radio, while the pilot chooses where the copy goes.
  await changeOnBoard(2)
  // The target is the profile on the screen by now, so its gains must be read again; 77 came from
  // the board.
  await tab.copyTo('pid', 0, 2)
  expect(store.pids[0]?.[0]).toBe(77)
})

it.each([
  ['copied', (tab) => tab.copyTo('pid', 0, 2)],
  ['selected', (tab) => tab.selectProfile('rate', 1)],
  ['reset', (tab) => tab.resetProfile()],
] as [string, (tab: ReturnType<typeof usePidTuning>) => Promise<unknown>][])(
  'a profile that was %s can still be saved after a visit to another tab',
  async (_, change) => {
    localStorage.clear()
    useNavigationStore().activeTab = 'pid_tuning'
    const { store, tab, save } = await openTab()
    store.config.deviceIdentifier = 'one'
    await change(tab)
    useNavigationStore().activeTab = 'power'
    // That one selects a battery profile.
    noteChange()
    useNavigationStore().activeTab = 'pid_tuning'
    const scope = effectScope()
    onTestFinished(() => scope.stop())
    const later = scope.run(() => usePidTuning(() => {}))
    await later?.frame.onLoad()
    // The second visit is a new tab, so it must learn of the change from outside the first one.
    expect(later?.pidTuning.hasChanges).toBe(true)
    await save()
    expect([later?.pidTuning.hasChanges, later?.frame.dirty]).toEqual([false, false])
  },
)

// Looking at other profiles leaves nothing to save once the first is back. A copy, or another rate
// profile, still has to be stored.
it.each<[string, boolean, (tab: ReturnType<typeof usePidTuning>) => Promise<unknown>]>([
  ['only another profile was looked at', false, async () => {}],
  ['one was copied meanwhile', true, (tab) => tab.copyTo('pid', 1, 2)],
  ['the rate profile is another one, too', true, (tab) => tab.selectProfile('rate', 1)],
])('back in the first profile, %s: to be saved is %s', async (_, isUnsaved, visit) => {
  localStorage.clear()
  useNavigationStore().activeTab = 'pid_tuning'
  const { store, tab } = await openTab()
  store.config.deviceIdentifier = 'one'
  const hasChanges = () => tab.pidTuning.hasChanges || tab.frame.dirty
  await tab.selectProfile('pid', 1)
  await tab.selectProfile('pid', 2)
  expect(hasChanges()).toBe(true)
  await visit(tab)
  await tab.selectProfile('pid', 0)
  expect([hasChanges(), unsavedSettings() !== undefined]).toEqual([isUnsaved, isUnsaved])
})

it('copies a profile, and tells when the board refuses', async () => {
  expectErrors(/^Failed to copy a profile: .* refused/)
  const { board, tab, save, rollP, told } = await openTab()
  board.settings.read(112)[0] = 77
  board.faults.unsupported = { codes: [MspCode.MSP_COPY_PROFILE] }
  await tab.copyTo('pid', 0, 2)
  // Profiles count from 0 in code and from 1 for the pilot: 2 is shown as 3.
  expect([told(), tab.pidTuning.hasChanges]).toEqual([['not copied to 3'], false])

  board.faults.unsupported = undefined
  await tab.copyTo('pid', 0, 2)
  expect([rollP(2), tab.pidTuning.hasChanges, tab.pidTuning.hasEdits]).toEqual([77, true, false])
  await tab.copyTo('rate', 0, 3)
  // Kind first, 1 for rates, then the target and last the source.
  expect([...(board.requests.at(-1)?.payload ?? [])]).toEqual([1, 3, 0])
  await save()
  expect(tab.pidTuning.hasChanges).toBe(false)
})
