// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, vi } from 'vitest'
import { connectMsp } from '../../../../test/board/connectMsp'
import { connectProfiles } from '../../../../test/board/connectProfiles'
import { unsavedSettings } from '@/msp/board/memory'
import { i18n } from '@/shell/i18n'
import { applyAutotuneSliders } from './applySliders'

// Waiting for an answer that never comes then takes no real time.
vi.useFakeTimers()
i18n.addResources({
  autotuneNotAnswered: 'no answer',
  autotuneSlidersOff: 'sliders are off',
  autotuneCutoffsByHand: 'cutoffs by hand',
})

const proposed = {
  slider_master_multiplier: 130,
  slider_pi_gain: 100,
  slider_i_gain: 100,
  slider_d_gain: 100,
  slider_feedforward_gain: 100,
  slider_dterm_filter_multiplier: 120,
}

/** Gains and cutoffs are those that the sliders give. */
async function connect() {
  // The handler is called directly rather than by a request, because the tests take a 141 among
  // the requests as a sign that the sliders were written.
  const board = await connectMsp()
  const { settings, firmware } = board
  const tell = (code: number, payload: Iterable<number>) => {
    const handler = firmware.messages[code]
    if (typeof handler === 'function') handler(Uint8Array.from(payload), board)
  }
  // Hands the board its own sliders as if they were newly set, so that it works out matching
  // values. Saving then makes the stored state equal to the live one.
  tell(141, settings.read(140))
  settings.save()
  return { board, settings }
}

/** Gives what went wrong, if anything did. */
async function apply() {
  // Both outcomes are handled before the clock moves, so a rejection on the way is never left
  // unhandled.
  const outcome = applyAutotuneSliders(proposed).then(
    () => 'applied',
    (error: Error) => error.message,
  )
  await vi.advanceTimersByTimeAsync(10_000)
  return outcome
}

// A changed byte in 112 gives the same message as sliders that are off, since one condition covers
// both.
it.each([
  { outcome: 'applied', setUp: () => {} },
  { outcome: 'no answer', setUp: ({ board }) => (board.faults.silent = { codes: [145] }) },
  { outcome: 'sliders are off', setUp: ({ settings }) => (settings.read(140)[0] = 0) },
  { outcome: 'sliders are off', setUp: ({ settings }) => (settings.read(112)[0] = 99) },
  { outcome: 'cutoffs by hand', setUp: ({ settings }) => (settings.read(92)[1] = 99) },
] as { outcome: string; setUp: (board: Awaited<ReturnType<typeof connect>>) => unknown }[])(
  'says what is in the way: $outcome',
  async ({ outcome, setUp }) => {
    const board = await connect()
    setUp(board)
    expect(await apply()).toBe(outcome)
    // A refusal has to come before the first write, so that there is nothing to undo.
    const hasWritten = board.board.requests.some(({ code }) => code === 141)
    expect(hasWritten).toBe(outcome === 'applied')
  },
)

it.each([
  ['does not take the proposal', 'did not pass', undefined],
  ['has stored it, but nobody hears so', 'not confirmed', { codes: [250], times: 2 }],
])('leaves nothing behind when the board %s', async (_, message, badChecksum) => {
  const { board, settings } = await connect()
  board.store.config.deviceIdentifier = 'one'
  const before = String(settings.read(140))
  board.faults.badChecksum = badChecksum
  // The verdict turns bad only once the sliders arrive. The check before the write still passes,
  // and the one after it fails.
  board.on('request', ({ code }) => {
    if (code === 141 && !badChecksum) settings.live[145] = Uint8Array.of(0, 1, 1)
  })
  expect(await apply()).toContain(message)
  // The live and the stored sliders must both be the old ones: a save whose answer was lost may
  // have taken place, so undoing only the live values would not do.
  const sliders = [settings.read(140), settings.stored[140]].map(String)
  expect([...sliders, unsavedSettings()]).toEqual([before, before, undefined])
})

it('changes no gains but those of the profile it was for, whenever the radio changes it', async () => {
  const run = async (first: number, message?: number) => {
    const { board, selectAt, stored } = await connectProfiles({ pid: first, rate: 0 })
    const before = stored()
    // Without a message number the profile stays put for the whole run.
    if (message) selectAt(message, 'pid', 2)
    const outcome = await apply()
    return { outcome, before, after: stored(), messages: board.requests.length }
  }
  const undisturbed = await run(0)
  expect(undisturbed.outcome).toBe('applied')
  expect(undisturbed.after).not.toEqual(undisturbed.before)
  // The undisturbed run tells how many messages there are, and the switch is then tried at each of
  // them.
  for (let message = 1; message <= undisturbed.messages; message++) {
    const { outcome, before, after } = await run(0, message)
    // Either the whole proposal is in place or nothing has changed; a mixture of the two fails.
    const wanted = outcome === 'applied' ? undisturbed.after : before
    // A soft check lets the remaining positions run too, and the message number in the comparison
    // tells which one failed.
    expect.soft([message, outcome, after]).toEqual([message, outcome, wanted])
  }
})
