// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope, toRef } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import { expectErrors } from '../../../../test/console'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { useLogStore } from '@/shell/log/store'
import { hasRefusedEntry, useEntry } from '@/shell/ui/entries'
import { useBoardProfiles } from './boardProfiles'
import { read, send } from './saveRoad'
import { useSettingsTab } from './useSettingsTab'

// Tests how a settings tab keeps its edits and the profiles of the board together, when the radio
// switches profiles before, during or after a load or a save. `openTab` builds a small tab on a
// simulated board, loads it and clears all counters, so each test sees only what it causes itself.
// A switch made with `switchOnBoard` stays unknown to the tab until the status is read. The other
// tests cover failed loads, refused entries and a declined save.
vi.useFakeTimers()

const { MSP_PID, MSP_RC_TUNING, MSP_SELECT_SETTING, MSP_SET_PID } = MspCode
/**
 * Both kinds of profile are chosen by one number, and 128 marks the rate profiles: `rateProfile |
 * 2` is 130 and selects rate profile 2, `pidProfile | 1` is 1 and selects PID profile 1.
 */
const [pidProfile, rateProfile] = [0, 128]

/** A tab that edits the store itself: the P gain of roll, 59 as new, and the rates. */
async function openTab(options: { confirm?: () => boolean; send?: () => Promise<void> } = {}) {
  const board = await connectMsp()
  const { store } = board
  const onFollow = vi.fn()
  // A mock, so that a test can count the loads or replace a single one by a load that is
  // disturbed.
  const load = vi.fn(() => read([MSP_PID, MSP_RC_TUNING]))
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const tab = scope.run(() => {
    const profiles = useBoardProfiles('pid', 'rate')
    const { frame, ...rest } = useSettingsTab({
      content: 'the gains',
      profiles,
      load,
      // There is no `copy`, so the store is what the pilot edits, and reading anew overwrites his
      // edits. That is why the tab may follow the board only while nothing is edited.
      edits: () => [store.pids, store.rcTuning],
      send: () => send(MSP_SET_PID),
      restarts: false,
      onFollow,
      ...options,
    })
    return { frame, profiles, ...rest }
  })
  if (!tab) throw new Error('The tab does not start')
  // The first load takes the snapshot that edits are compared with. Without it, `save` would give
  // false at once.
  await tab.reload()
  load.mockClear()
  board.requests.length = 0
  useLogStore().clear()
  return {
    ...tab,
    board,
    load,
    onFollow,
    roll: () => store.pids[0] ?? [],
    setRoll(gain: number) {
      store.pids[0] = [gain, ...(store.pids[0] ?? []).slice(1)]
    },
    /** What a switch of the radio does. The status bar asks for it a little later. */
    switchOnBoard: (choice: number) => MSP.promise(MSP_SELECT_SETTING, [choice]),
    async save() {
      // The save is not awaited yet: its timers run only when the clock is moved on. Awaiting it
      // first could wait forever.
      const saved = tab.save()
      await vi.advanceTimersByTimeAsync(4000)
      return saved
    },
    /** The P gain of roll on the board. */
    stored: (profile: number) => {
      // The gains of the profile in use lie under the plain code, those of another under the code
      // with its number. While profile 0 is in use, `stored(1)` reads the entry that ends in `/1`.
      const isUsed = board.settings.read(150)[10] === profile
      return board.settings.read(isUsed ? MSP_PID : `${MSP_PID}/${profile}`)[0]
    },
  }
}

it('follows the board, whichever kind of profile that changes', async () => {
  const { profiles, onFollow, frame, switchOnBoard } = await openTab()
  await switchOnBoard(rateProfile | 2)
  await read([MspCode.MSP_STATUS_EX])
  await vi.advanceTimersByTimeAsync(10)
  expect(profiles.shown).toMatchObject({ pid: 0, rate: 2 })
  expect(onFollow.mock.calls).toEqual([['rate']])
  expect(frame).toMatchObject({ dirty: false, loading: false, locked: false })
})

it('writes into the profile that was edited, though nobody has noticed the switch', async () => {
  const { setRoll, switchOnBoard, save, stored, frame } = await openTab()
  setRoll(60)
  // No status is read after this, so the tab still shows profile 0 while the board is on 1. The
  // save has to take the board back first: 60 lands in profile 0, and profile 1 keeps its 59.
  await switchOnBoard(pidProfile | 1)
  expect(await save()).toBe(true)
  expect([stored(0), stored(1), frame.dirty]).toEqual([60, 59, false])
})

it('stores nothing when the board was elsewhere for a part of the save', async () => {
  expectErrors(/^Save failed: .* has changed its profile/)
  const { board, setRoll, save, stored, frame } = await openTab({
    async send() {
      // The board goes to profile 1, gets the gains there, and returns to 0. Comparing the profile
      // only before and after sending would notice nothing, so the status is read on the way.
      for (const profile of [1, 0]) {
        await MSP.promise(MSP_SELECT_SETTING, [pidProfile | profile])
        // The status bar asks all the time.
        await read([MspCode.MSP_STATUS_EX])
        if (profile === 1) await send(MSP_SET_PID)
      }
    },
  })
  setRoll(60)
  expect(await save()).toBe(false)
  // The 60 did reach profile 1, but only in the live settings. Since the EEPROM write was held
  // back, nothing is stored for that profile.
  expect([stored(1), board.settings.stored[`${MSP_PID}/1`], frame.dirty]).toEqual([
    60,
    undefined,
    true,
  ])
})

it('stores nothing when the board leaves again while it is taken back', async () => {
  expectErrors(/^Save failed: .* has changed its profile/)
  const { board, setRoll, switchOnBoard, save, frame } = await openTab()
  setRoll(60)
  await switchOnBoard(pidProfile | 1)
  // With both kinds astray, the save has two profiles to take back, which leaves a moment between
  // them for the radio to step in.
  await switchOnBoard(rateProfile | 1)
  const select = board.firmware.messages[MSP_SELECT_SETTING]
  board.on('request', ({ code, payload }) => {
    // Waits for the request that selects rate profile 0, whose payload is just 128. At that moment
    // the firmware's own handler is called to put the PID profile on 1 again, without a request
    // that the tab could see.
    if (code !== MSP_SELECT_SETTING || payload[0] !== rateProfile) return
    if (typeof select === 'function') select(Uint8Array.of(pidProfile | 1), board)
  })
  expect(await save()).toBe(false)
  expect([board.settings.stored[`${MSP_PID}/1`], frame.dirty]).toEqual([undefined, true])
})

it('tells when the radio has the last word on a profile that is selected', async () => {
  const { load, onFollow, selectProfile, profiles, switchOnBoard } = await openTab()
  // The pilot asks for profile 1, but the radio switches to 2 during the load. What is shown at
  // the end differs from what was asked for, so `onFollow` must tell of it.
  load.mockImplementationOnce(() => switchOnBoard(pidProfile | 2).then(() => read([MSP_PID])))
  await selectProfile('pid', 1)
  expect([profiles.shown.pid, onFollow.mock.calls]).toEqual([2, [['pid']]])
})

it('follows once the edit that held it back is undone', async () => {
  const { profiles, setRoll, switchOnBoard } = await openTab()
  setRoll(60)
  await switchOnBoard(pidProfile | 1)
  await read([MspCode.MSP_STATUS_EX])
  await vi.advanceTimersByTimeAsync(10)
  // The gain of 60 counts as an edit, so the tab stays on profile 0 although it has heard of the
  // switch.
  expect(profiles.shown.pid).toBe(0)
  // 59 is what was loaded. The tab is clean again, and that alone sets off the following, with no
  // new status.
  setRoll(59)
  await vi.advanceTimersByTimeAsync(10)
  expect(profiles.shown.pid).toBe(1)
})

it('leaves an entry that is still to be put right, until all is read anew', async () => {
  expectErrors(/^Failed to load .* CRC/)
  const { board, frame, profiles, reload, roll, setRoll, switchOnBoard } = await openTab()
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const gain = toRef(board.store.advancedTuning, 'dMaxRoll')
  const before = gain.value
  // What is read anew would allow it, but then the board does not have it.
  setRoll(99)
  // The rule depends on another setting: while the P gain of roll is 99, the entry is refused, and
  // with any other gain it becomes 999. So reading the gain anew would turn the refused entry into
  // a valid one.
  const entry = scope.run(() =>
    useEntry(gain, () => (roll()[0] === 99 ? { refusal: 'too much' } : { value: 999 })),
  )
  entry?.type('999')
  entry?.settle()
  await switchOnBoard(pidProfile | 1)
  await read([MspCode.MSP_STATUS_EX])
  await vi.advanceTimersByTimeAsync(10)
  expect([profiles.shown.pid, hasRefusedEntry()]).toEqual([0, true])

  board.faults.badChecksum = { codes: [MSP_RC_TUNING] }
  // This load fails halfway, as each reply with the rates is damaged. The tab must recover from
  // that with the next one.
  await reload()
  expect(frame.hasFailed).toBe(true)
  board.faults.badChecksum = undefined
  await reload()
  await vi.advanceTimersByTimeAsync(10)
  // The gain is as before and not 999: the refused entry was dropped before the new values came,
  // so it had no chance to be accepted by them.
  expect([profiles.shown.pid, hasRefusedEntry(), gain.value]).toEqual([1, false, before])
})

it('never shows one half of a profile beside the other half of the next', async () => {
  const { board, load, profiles, reload, roll, switchOnBoard } = await openTab()
  // Only the first byte, the P gain of roll, becomes 77 in profile 1. Profile 0 is set as new
  // right after, so the two can be told apart.
  board.settings.live[`${MSP_PID}/1`] = board.settings.read(MSP_PID).fill(77, 0, 1)
  board.settings.live[MSP_PID] = board.settings.asNew(MSP_PID)
  // The gains come from profile 0 and the rates are read after the switch to 1. Such a mixture
  // must be thrown away and loaded again, hence two loads and a gain of 77.
  load.mockImplementationOnce(async () => {
    await read([MSP_PID])
    await switchOnBoard(pidProfile | 1)
    await read([MSP_RC_TUNING])
  })
  expect(await reload()).toBe(true)
  expect([load.mock.calls.length, profiles.shown.pid, roll()[0]]).toEqual([2, 1, 77])
})

it('lets nothing be saved after half a load, until a whole one has come', async () => {
  expectErrors(/^Failed to load .* CRC/)
  const { board, frame, profiles, selectProfile, setRoll, reload } = await openTab()
  board.faults.badChecksum = { codes: [MSP_RC_TUNING] }
  expect(await selectProfile('pid', 1)).toBe(false)
  // Even a changed store does not count as an edit now, because no whole load has given a state to
  // compare it with.
  setRoll(60)
  expect(frame).toMatchObject({ hasFailed: true, dirty: false, loading: false })
  // The content is gone, but the choice of the profile stays.
  expect(profiles.shown.pid).toBe(1)

  // A single damaged reply does not matter.
  board.faults.badChecksum = { codes: [MSP_RC_TUNING], times: 1 }
  // The damage is limited to one reply, so asking again within the same load is enough.
  expect(await reload()).toBe(true)
  expect(frame).toMatchObject({ hasFailed: false, dirty: false })
  setRoll(60)
  expect(frame.dirty).toBe(true)
})

it('sends nothing when the pilot has thought better of it', async () => {
  const { board, frame, save, setRoll } = await openTab({ confirm: () => false })
  setRoll(60)
  expect(await save()).toBe(false)
  // Declining is no failure: nothing is sent, nothing is logged, and the edit stays for later.
  expect([board.requests, useLogStore().entries, frame.dirty]).toEqual([[], [], true])
})
