// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { connectProfiles } from '../../../../test/board/connectProfiles'
import type { ProfileKind, Profiles } from '../../../../test/board/connectProfiles'
import { expectErrors } from '../../../../test/console'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { readPidSliders, writePidSliders } from '@/msp/tuning/simplifiedTuning'
import { useLogStore } from '@/shell/log/store'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { usePidTuning } from './usePidTuning'

// Time moves only where `pass` advances it, so the waits of all these runs cost no real time.
vi.useFakeTimers()

/** The status bar asks for the profiles in use all the time. */
async function pass() {
  for (let i = 0; i < 3; i++) {
    void MSP.promise(MspCode.MSP_STATUS_EX)
    await vi.advanceTimersByTimeAsync(250)
  }
}

/**
 * Never the profile itself, so a copy has a real target: 0 and 1 give 2, and 2 gives 0.
 */
const other = (profile: number) => (profile === 2 ? 0 : 2)
/** What a pilot does before he saves. */
const work = {
  // Touches values of both profiles, their names and the sliders, so that a loss in any of these
  // kinds shows up in what is stored.
  edits({ board, pidTuning }) {
    board.rcTuning.RC_EXPO = 0.44
    board.filterConfig.dterm_notch_hz = 222
    pidTuning.pidProfileName = 'mine'
    pidTuning.rateProfileName = 'my own'
    return writePidSliders({ ...readPidSliders(), pidsMode: 1, masterMultiplier: 1.5 })
  },
  resets: ({ resetProfile }) => resetProfile(),
  'copies the gains of': ({ copyTo, profiles: { shown } }) =>
    copyTo('pid', shown.pid, other(shown.pid)),
  'copies the rates of': ({ copyTo, profiles: { shown } }) =>
    copyTo('rate', shown.rate, other(shown.rate)),
} satisfies Record<string, (tab: ReturnType<typeof usePidTuning>) => Promise<unknown>>
type Work = keyof typeof work

/**
 * Plays one whole session, load, work and save, on a newly connected board. With `change`, the
 * radio selects profile 2 of that kind at the message with that number.
 */
async function tune(what: Work, first: Profiles, change?: { message: number; kind: ProfileKind }) {
  const { board, selectAt, stored } = await connectProfiles(first)
  const before = stored()
  if (change) selectAt(change.message, change.kind, 2)
  useNavigationStore().activeTab = 'pid_tuning'
  // Failures are looked for in the log at the end, so entries from before this run must not count.
  useLogStore().clear()
  const scope = effectScope()
  const tab = scope.run(() => usePidTuning(() => {}))
  if (!tab) throw new Error('The tab does not start')
  const { frame, profiles } = tab
  // Not awaited, here and below: the answers need time to pass, and only the `pass` that follows
  // provides it.
  void frame.onLoad()
  await pass()
  // Taken before the work starts, as the profiles shown may be others by the end.
  const { pid, rate } = profiles.shown
  void work[what](tab)
  await pass()
  void frame.onSave()
  await pass()
  scope.stop()
  return {
    worked: { pid, rate },
    before,
    after: stored(),
    messages: board.requests.length,
    isTold: useLogStore().entries.some(({ failure }) => failure),
    isDirty: frame.dirty || tab.pidTuning.hasChanges,
    shown: [profiles.shown.pid, profiles.shown.rate, ...(board.store.pids[0] ?? [])],
    inUse: [10, 14]
      .map((at) => board.settings.read(150)[at])
      .concat(...board.settings.read(112).subarray(0, 3)),
  }
}

it.each(
  (Object.keys(work) as Work[]).flatMap((what) =>
    (['pid', 'rate'] as const).map((kind) => ({ what, kind })),
  ),
)(
  'a pilot $what a profile, and saves: whenever the radio changes the $kind profile, nothing is lost',
  async ({ what, kind }) => {
    expectErrors(/^Save failed: .* has changed its profile/)
    // A run without a change counts the messages, which gives the places at which the radio can
    // interfere.
    const { messages } = await tune(what, { pid: 0, rate: 0 })
    // Guards the loop below, which would prove nothing with few or no messages.
    expect(messages).toBeGreaterThan(30)
    // Results of undisturbed runs by the profiles worked on, so that each start, such as PID 2
    // with rate 0, is played only once.
    const undisturbed: Record<string, string[][][]> = {}
    for (let message = 1; message <= messages; message++) {
      const { worked, before, after, isTold, isDirty, shown, inUse } = await tune(
        what,
        { pid: 0, rate: 0 },
        { message, kind },
      )
      // As if the board had been on these profiles all the time.
      const wanted = isTold
        ? before
        : (undisturbed[JSON.stringify(worked)] ??= (await tune(what, worked)).after)
      // Either the pilot is told, the work still counts as unsaved and the board stores what it
      // did before, or all of it is stored in the profiles he worked on. The message number is on
      // both sides just to name the failing run, and `soft` lets the others go on.
      expect.soft({ message, isDirty, after }).toEqual({ message, isDirty: isTold, after: wanted })
      // After a save that went through, the tab must show the profiles and first gains that the
      // board itself reports, in the same order.
      if (!isTold) expect.soft([message, ...shown]).toEqual([message, ...inUse])
    }
  },
)
