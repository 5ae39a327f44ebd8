/*
 * Runs the pieces of a save one by one and checks what they leave behind: the texts in the log,
 * the state of the tab and the messages that reached the board. The tracker and the runner get
 * plain tasks, while the tests of sending connect a simulated board, set its `faults` and look
 * through its `requests`. The restart is a mock, so it is counted and not carried out. Timers are
 * fake, and a timeout passes only when a test advances them. The log and the mock are shared,
 * hence cleared before each test.
 */
import '@/shell/storeRoot'
import { beforeEach, expect, it, vi } from 'vitest'
import { ref } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import type { Faults } from '../../../../test/board/faults'
import { expectErrors } from '../../../../test/console'
import { FeatureSet } from '@/msp/board/featureSet'
import { MspCode } from '@/msp/protocol/codes'
import { MspCancelledError } from '@/msp/protocol/errors'
import { MSP } from '@/msp/protocol/MSP'
import { useConnectionStore } from '@/shell/connection'
import { i18n } from '@/shell/i18n'
import { useLogStore } from '@/shell/log/store'
import { withSaveFailureMessage } from './saveFailure'
import {
  read,
  runIgnoringCancel,
  send,
  sendFeatures,
  useDirtyTracker,
  useSaveAndReboot,
  useSaveRunner,
} from './saveRoad'

/**
 * `vi.mock` is moved above the imports, so its factory could meet a plain constant before it has a
 * value. `vi.hoisted` moves this one along.
 */
const reboot = vi.hoisted(() => vi.fn())
vi.mock('@/msp/session/reboot', () => ({ reinitializeConnection: reboot }))

vi.useFakeTimers()
i18n.addResources({
  armingDisabled: 'arming off',
  configurationEepromSaved: 'saved',
  configurationSaveFailed: 'failed',
  saveUnconfirmed: 'not confirmed',
})
const log = useLogStore()
const told = () => log.entries.map(({ message }) => message)

beforeEach(() => {
  log.clear()
  reboot.mockClear()
})

it('calls a tab changed only while it differs from what was loaded or saved', async () => {
  const value = ref(1)
  const { dirty, takeSnapshot, markClean } = useDirtyTracker(() => JSON.stringify(value.value))
  // Nothing has been marked clean yet, so there is no baseline, and even a changed value does not
  // count.
  value.value = 2
  expect(dirty.value).toBe(false)
  markClean()
  value.value = 3
  expect(dirty.value).toBe(true)
  value.value = 2
  expect(dirty.value).toBe(false)

  value.value = 3
  // This is a save during which the pilot goes on typing: 3 was sent, 4 is on the screen. A
  // snapshot taken only at the end would hide that 4 is still unsaved.
  const saved = takeSnapshot()
  value.value = 4
  markClean(saved)
  expect(dirty.value).toBe(true)
  value.value = 3
  expect(dirty.value).toBe(false)
})

it('saves once, however often the button is pressed', async () => {
  const { isSaving, runSave } = useSaveRunner()
  const save = vi.fn(() => new Promise((done) => setTimeout(done, 10)))
  // Without a question, `runSave` sets `isSaving` before its first await, so the second call
  // already finds it set and gives false.
  const saves = [runSave(save), runSave(save)]
  expect([save.mock.calls.length, isSaving.value]).toEqual([1, true])
  await vi.advanceTimersByTimeAsync(10)
  await Promise.all(saves)
  expect(isSaving.value).toBe(false)
  void runSave(save)
  expect(save).toHaveBeenCalledTimes(2)
})

const named = () => withSaveFailureMessage(new Error('no answer'), 'The ports failed')
// The text set first wins, as `withSaveFailureMessage` adds one only where none is there. A bare
// text cannot carry one and is wrapped in an error. `undefined` passes through `Object()` and gets
// the general text.
it.each([
  { what: 'an error', error: new Error('no answer'), expected: ['failed'] },
  { what: 'a text', error: 'no answer', expected: ['failed'] },
  { what: 'nothing', error: undefined, expected: ['failed'] },
  { what: 'a named step', error: named(), expected: ['The ports failed'] },
  {
    what: 'a named step within another',
    error: withSaveFailureMessage(named(), 'All failed'),
    expected: ['The ports failed'],
  },
  {
    what: 'a named text',
    error: withSaveFailureMessage('no', 'It failed'),
    expected: ['It failed'],
  },
])('tells that a save has failed with $what', async ({ error, expected }) => {
  expectErrors(/^Save failed/)
  const onError = vi.fn()
  const { isSaving, runSave } = useSaveRunner()
  await runSave(() => Promise.reject(error), { onError })
  expect(told()).toEqual(expected)
  expect(onError.mock.calls).toEqual(expected.map(() => [error]))
  expect(isSaving.value).toBe(false)
})

it('holds the link while it saves, but not while it asks', async () => {
  const connection = useConnectionStore()
  const { isSaving, runSave } = useSaveRunner()
  const task = vi.fn(async () => expect(connection.connectLock).toBe(true))
  // Another dialog may come up in place of the question, which is then never answered.
  void runSave(task, { confirm: () => new Promise(() => {}) })
  // Both are set only after the answer, so the runs below can go ahead although this one never
  // ends.
  expect([isSaving.value, connection.connectLock]).toEqual([false, false])
  expect(await runSave(task, { confirm: async () => false })).toBe(false)
  expect(task).not.toHaveBeenCalled()
  expect(await runSave(task, { confirm: async () => true })).toBe(true)
  expect(task).toHaveBeenCalledOnce()
  expect(connection.connectLock).toBe(false)
})

it('ends a load quietly when its tab is left, and no other way', async () => {
  const onError = vi.fn()
  const leave = () => Promise.reject(new MspCancelledError('left'))
  expect(await runIgnoringCancel(async () => 5, onError)).toBe(5)
  expect(await runIgnoringCancel(leave, onError)).toBeUndefined()
  expect(onError).not.toHaveBeenCalled()
  await runIgnoringCancel(() => Promise.reject(new Error('no answer')), onError)
  expect(onError).toHaveBeenCalledOnce()
})

it('lets the application go by new features only once the board has them', async () => {
  const { faults, store } = await connectMsp()
  const features = new FeatureSet(store.config)
  features.enable('OSD')
  store.features.features = features
  const wanted = features.copy()
  wanted.updateData({ name: 'OSD', checked: false })
  const hasOsd = () => store.features.features?.isEnabled('OSD')
  expect(hasOsd()).toBe(true)

  // Without `times` the fault lasts until it is lifted below. `sendFeatures` puts the former set
  // back when it fails, so OSD stays on.
  faults.badChecksum = { codes: [MspCode.MSP_SET_FEATURE_CONFIG] }
  await expect(sendFeatures(wanted)).rejects.toThrow('CRC')
  expect(hasOsd()).toBe(true)
  faults.badChecksum = undefined
  await sendFeatures(wanted)
  expect(hasOsd()).toBe(false)
  // The store was given a copy, so what the tab changes after its save does not reach the
  // application.
  wanted.enable('OSD')
  expect(hasOsd()).toBe(false)
})

it('never writes what the board has not told, and fails when it refuses what it has told', async () => {
  const { faults, requests, store } = await connectMsp()
  faults.unsupported = { codes: [MspCode.MSP_RX_CONFIG, MspCode.MSP_RXFAIL_CONFIG] }
  await read([MspCode.MSP_RX_CONFIG, MspCode.MSP_RXFAIL_CONFIG, MspCode.MSP_FAILSAFE_CONFIG])
  expect([store.tells(MspCode.MSP_RX_CONFIG), store.tells(MspCode.MSP_FAILSAFE_CONFIG)]).toEqual([
    false,
    true,
  ])
  // Emptied in place, since the board goes on filling this same array.
  requests.length = 0
  const all = [
    MspCode.MSP_SET_RX_CONFIG,
    MspCode.MSP_SET_RXFAIL_CONFIG,
    MspCode.MSP_SET_FAILSAFE_CONFIG,
  ]
  await send(...all)
  expect(requests.map(({ code }) => code)).toEqual([MspCode.MSP_SET_FAILSAFE_CONFIG])

  // The board has told these settings, so its refusal makes `send` throw. The two that it never
  // told are still left out.
  faults.unsupported = { codes: [MspCode.MSP_SET_FAILSAFE_CONFIG] }
  await expect(send(...all)).rejects.toThrow('refused')
})

it('switches no features off on a board that has not told which are on', async () => {
  const { faults, requests, store } = await connectMsp()
  faults.unsupported = { codes: [MspCode.MSP_FEATURE_CONFIG] }
  await read([MspCode.MSP_FEATURE_CONFIG])
  requests.length = 0
  // Features go as a whole, so this new set would replace ones that the board never told.
  await sendFeatures(new FeatureSet(store.config))
  expect(requests).toEqual([])
})

const codes = [MspCode.MSP_EEPROM_WRITE]
// A refusal is a clear answer, so one write is enough. Silence or damage leaves open whether the
// board has saved, hence a second write, and `not confirmed` when that one stays unclear too.
it.each<{ board: string; faults: Faults; writes: number; told: string }>([
  { board: 'saves', faults: {}, writes: 1, told: 'saved' },
  { board: 'refuses', faults: { unsupported: { codes } }, writes: 1, told: 'failed' },
  { board: 'says nothing', faults: { silent: { codes } }, writes: 2, told: 'not confirmed' },
  {
    board: 'is misheard once',
    faults: { badChecksum: { codes, times: 1 } },
    writes: 2,
    told: 'saved',
  },
  {
    board: 'is never understood',
    faults: { badChecksum: { codes } },
    writes: 2,
    told: 'not confirmed',
  },
])('restarts the board only with its settings saved: it $board', async (expected) => {
  if (expected.told !== 'saved') expectErrors(/^Save failed/)
  const board = await connectMsp({ faults: expected.faults })
  const { dirty, markClean } = useDirtyTracker(() => 'new')
  // The tab starts as changed, `new` against `old`. The `markClean` in the task is reached only
  // when `saveAndReboot` has not thrown.
  markClean('old')
  const { isSaving, runSave } = useSaveRunner()
  const { saveAndReboot } = useSaveAndReboot()
  reboot.mockImplementation(() => {
    // No request may still wait for its answer when the restart begins.
    expect(MSP.callbacks).toEqual([])
    // The demo board leaves its link to restart.
    expect(useConnectionStore().connectLock).toBe(false)
  })

  void runSave(async () => {
    await saveAndReboot()
    markClean()
  })
  // Long enough for both writes to a silent board to time out.
  await vi.advanceTimersByTimeAsync(16_000)

  const saved = expected.told === 'saved'
  expect(isSaving.value).toBe(false)
  expect(dirty.value).toBe(!saved)
  expect(reboot).toHaveBeenCalledTimes(saved ? 1 : 0)
  expect(told()).toEqual(['arming off', expected.told])
  expect(board.requests[0]?.code).toBe(MspCode.MSP_SET_ARMING_DISABLED)
  expect(board.requests.filter(({ code }) => code === codes[0])).toHaveLength(expected.writes)
})
