// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { readPidSliders, writePidSliders } from '@/msp/tuning/simplifiedTuning'
import { useLogStore } from '@/shell/log/store'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { usePidTuning } from './usePidTuning'

vi.useFakeTimers()
for (const level of ['log', 'info', 'warn', 'error'] as const) {
  vi.spyOn(console, level).mockReturnValue()
}

/** What the board keeps for each profile, and where MSP_STATUS_EX tells which one is in use. */
const kinds = {
  pid: { flag: 0, at: 10, codes: [94, 112, 140, '12294/3'] },
  rate: { flag: 128, at: 14, codes: [111, '12294/4'] },
}
type Kind = keyof typeof kinds
type Profiles = Record<Kind, number>

/** Each of its profiles differs from the others. The radio can select one at any moment. */
async function createBoard(first: Profiles) {
  localStorage.clear()
  const board = await connectMsp({ api: '1.49' })
  board.store.config.deviceIdentifier = 'one'
  const { settings, firmware } = board
  const tell = (code: number, ...payload: number[]) => {
    const handler = firmware.messages[code]
    if (typeof handler === 'function') handler(Uint8Array.from(payload), board)
  }
  const select = (kind: Kind, profile: number) => tell(210, kinds[kind].flag | profile)
  for (const profile of [3, 2, 1, 0]) {
    select('pid', profile)
    select('rate', profile)
    settings.read(112)[1] = 50 + profile
    settings.read(111)[0] = 20 + profile
    // Only gains of the first one are those that its sliders give.
    if (profile === 0) tell(141, ...settings.read(140))
  }
  select('pid', first.pid)
  select('rate', first.rate)
  settings.save()

  /** What it would find at its next start, by profile. */
  const stored = () =>
    Object.values(kinds).map(({ at, codes }) => {
      const inUse = settings.stored[150]?.[at]
      return [0, 1, 2, 3].map((profile) =>
        codes.map((code) => {
          const place = profile === inUse ? code : `${code}/${profile}`
          const bytes = settings.stored[place] ?? settings.asNew(code)
          // Any save switches sliders off that the gains do not follow.
          return String(code === 140 ? bytes.subarray(1) : bytes)
        }),
      )
    })
  return { board, select, stored }
}

/** The status bar asks for the profiles in use all the time. */
async function pass() {
  for (let i = 0; i < 3; i++) {
    void MSP.promise(MspCode.MSP_STATUS_EX)
    await vi.advanceTimersByTimeAsync(250)
  }
}

const other = (profile: number) => (profile === 2 ? 0 : 2)
/** What a pilot does before he saves. */
const work = {
  edits({ board, pidTuning }) {
    board.rcTuning.RC_EXPO = 0.44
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

async function tune(what: Work, first: Profiles, change?: { message: number; kind: Kind }) {
  const { board, select, stored } = await createBoard(first)
  const before = stored()
  board.on('request', () => {
    if (change && board.requests.length === change.message) select(change.kind, 2)
  })
  useNavigationStore().activeTab = 'pid_tuning'
  useLogStore().clear()
  const scope = effectScope()
  const tab = scope.run(() => usePidTuning(() => {}))
  if (!tab) throw new Error('The tab does not start')
  const { frame, profiles } = tab
  void frame.onLoad()
  await pass()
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
    (Object.keys(kinds) as Kind[]).map((kind) => ({ what, kind })),
  ),
)(
  'a pilot $what a profile, and saves: whenever the radio changes the $kind profile, nothing is lost',
  async ({ what, kind }) => {
    const { messages } = await tune(what, { pid: 0, rate: 0 })
    expect(messages).toBeGreaterThan(30)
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
      expect.soft({ message, isDirty, after }).toEqual({ message, isDirty: isTold, after: wanted })
      if (!isTold) expect.soft([message, ...shown]).toEqual([message, ...inUse])
    }
  },
)
