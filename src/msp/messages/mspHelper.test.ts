/*
 * Runs the helper against a board made by `connectMsp` and checks which requests went out, what
 * the pilot reads in the log, and how the promise ends. Each test starts with a new board, whose
 * `faults` let it stay silent or refuse, and with an empty log. Time is faked and moves only with
 * `wait`, so whatever needs a timer has to be waited for that way.
 */
import '@/shell/storeRoot'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { connectMsp } from '../../../test/board/connectMsp'
import type { Faults } from '../../../test/board/faults'
import { useConnectionStore } from '@/shell/connection'
import { i18n } from '@/shell/i18n'
import { useLogStore } from '@/shell/log/store'
import { MspCode, mspCodeName } from '../protocol/codes'
import { MSP } from '../protocol/MSP'
import { mspHelper as helper } from './sharedMspHelper'

const ARMING = MspCode.MSP_SET_ARMING_DISABLED

vi.useFakeTimers()
i18n.addResources({
  armingDisabled: 'off',
  armingEnabled: 'on',
  runawayTakeoffPreventionDisabled: 'may run away',
  runawayTakeoffPreventionEnabled: 'held',
  configurationEepromSaved: 'saved',
})

let board: Awaited<ReturnType<typeof connectMsp>>
beforeEach(async () => {
  board = await connectMsp()
  useLogStore().clear()
})

/**
 * Takes the requests out of the list, so each call gives only what came since the last. Payload
 * bytes are decimal, low byte first: 1500 is `220 5`, as 5 * 256 + 220.
 */
const sent = () =>
  board.requests.splice(0).map(({ code, payload }) => [mspCodeName(code), ...payload].join(' '))
const log = () => useLogStore().entries.map(({ message }) => message)
const wait = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)

test('a list goes element by element, and ends with the first that the board refuses', async () => {
  const { store } = board
  store.rxFailConfig = Array.from({ length: 18 }, () => ({ mode: 1, value: 1500 }))
  await helper.sendRxFailConfig()
  expect(sent().slice(-2)).toEqual([
    'MSP_SET_RXFAIL_CONFIG 16 1 220 5',
    'MSP_SET_RXFAIL_CONFIG 17 1 220 5',
  ])
  // The board has no more channels.
  store.rxFailConfig.push({ mode: 1, value: 1500 }, { mode: 1, value: 1500 })
  await expect(helper.sendRxFailConfig()).rejects.toThrow('refused MSP_SET_RXFAIL_CONFIG')
  // Places 0 to 17 are taken and 18 is refused; 19 is never sent.
  expect(sent()).toHaveLength(19)
  board.check()
})

test('without channels nothing is sent', async () => {
  await helper.sendRxFailConfig()
  expect(sent()).toEqual([])
})

test('motors and sticks get two bytes for each value', async () => {
  expect(await helper.setMotors([1000, 2000])).toBe('taken')
  helper.setRawRx([1500, 1000])
  await wait(0)
  expect(sent()).toEqual(['MSP_SET_MOTOR 232 3 208 7', 'MSP_SET_RAW_RC 220 5 232 3'])
})

test('arming is switched once, and the pilot is told when it is done', async () => {
  await helper.disableArming()
  // The store already holds this state, so nothing is sent: four calls make three requests.
  await helper.disableArming()
  await helper.enableArmingForMotorTest()
  await helper.enableArming()
  expect(sent()).toEqual([
    'MSP_SET_ARMING_DISABLED 1 0',
    'MSP_SET_ARMING_DISABLED 0 1',
    'MSP_SET_ARMING_DISABLED 0 0',
  ])
  expect(log()).toEqual(['off', 'on', 'may run away', 'on', 'held'])
  // News of a motor test would lie over the switch that ends it.
  const news = useLogStore().entries.filter(({ quiet }) => !quiet)
  expect(news.map(({ message }) => message)).toEqual(['on', 'held'])
})

test('an arming request that is refused is made again', async () => {
  board.faults.unsupported = { times: 1 }
  await expect(helper.disableArming()).rejects.toThrow('refused MSP_SET_ARMING_DISABLED')
  expect(log()).toEqual([])
  // After the refusal the store holds a pair that no call asks for, true and true. So this call
  // does not pass for done already, and sends the same request again.
  await helper.disableArming()
  expect(sent()).toEqual(Array(2).fill('MSP_SET_ARMING_DISABLED 1 0'))
  expect(board.store.config.runawayTakeoffPreventionDisabled).toBe(false)
})

test('a tab that is left does not keep the board from being locked', async () => {
  board.faults.silent = { times: 1 }
  const locked = helper.disableArming()
  await wait(0)
  MSP.callbacks_cleanup()
  await wait(100)
  await locked
  expect([sent().length, log()]).toEqual([2, ['off']])
})

test('settings are stored 100 ms after arming was switched off, answered or not', async () => {
  board.faults.silent = { codes: [ARMING] }
  const saved = helper.writeConfiguration()
  // `writeConfiguration` does not wait for the answer about arming, only for its own pause of 100
  // ms.
  await wait(99)
  expect(sent()).toEqual(['MSP_SET_ARMING_DISABLED 1 0'])
  await wait(1)
  await saved
  expect(sent()).toContain('MSP_EEPROM_WRITE')
  // 'off' is absent because it is logged only once the board has taken the request.
  expect(log()).toEqual(['saved'])
})

test.each<{ what: string; faults: Faults; error: string }>([
  {
    what: 'the board refuses',
    faults: { unsupported: { codes: [MspCode.MSP_EEPROM_WRITE] } },
    error: 'refused MSP_EEPROM_WRITE',
  },
  {
    what: 'motors may still turn',
    faults: { silent: { codes: [MspCode.MSP_SET_MOTOR] } },
    error: 'timed out: 214',
  },
])('nothing is saved when $what', async ({ faults, error }) => {
  Object.assign(board.faults, faults)
  void helper.setMotors([1000])
  // The expectation is attached before time moves, or the rejection would come while nobody
  // handles it. The 4 seconds cover the 3 that the helper waits for the motors.
  const saved = expect(helper.writeConfiguration()).rejects.toThrow(error)
  await wait(4000)
  await saved
  expect([log(), board.settings.stored]).toEqual([['off'], board.settings.live])
})

/** Between the moment when the board has stored its settings and the pilot hears of it. */
async function saveTime() {
  const begin = Date.now()
  let saved = 0
  void helper.writeConfiguration().then(() => (saved = Date.now()))
  while (!saved && Date.now() - begin < 15_000) await wait(10)
  // What saving took beyond the board's own storing; the helper's pause of 100 ms is part of it.
  return saved - begin - board.options.storeMs
}
const writes = () => board.requests.filter(({ code }) => code === MspCode.MSP_EEPROM_WRITE).length

test.each(
  [undefined, 115_200].flatMap((baudRate) =>
    [0, 300, 1300, 2600, 4000, 9000].map((storeMs) => ({ baudRate, storeMs })),
  ),
)('settings are stored once, however long it takes: %o', async (options) => {
  // Not awaited yet: connecting may need time, which passes only in `wait`.
  const connected = connectMsp(options)
  await wait(100)
  board = await connected
  // The polling was under way.
  const polled = MSP.promise(MspCode.MSP_ANALOG)
  // With 9000 ms the 5 seconds of `askOnce` run out before the board has stored, and still the
  // order must go out just once.
  expect(await saveTime()).toBeLessThan(300)
  await polled
  expect([writes(), log()]).toEqual([1, ['off', 'saved']])
})

test('the order to store that was lost is given again, but not to a board that has restarted', async () => {
  await helper.disableArming()
  await MSP.promise(MspCode.MSP_STATUS_EX)
  board.options.storeMs = 6000
  board.faults.silent = { codes: [MspCode.MSP_EEPROM_WRITE], times: 1 }
  // The lost order costs the 5 seconds after which the helper asks for the status and repeats it.
  // With the pause of 100 ms that makes about 5100; the 6000 for storing are already taken off.
  expect(await saveTime()).toBeLessThan(5300)
  expect([writes(), log()]).toEqual([2, ['off', 'saved']])

  const saved = expect(helper.writeConfiguration()).rejects.toThrow('not confirmed')
  board.reboot('keep')
  await wait(7000)
  await saved
  // Both orders belong to the first save; none is added after the restart.
  expect(writes()).toBe(2)
})

test('a board whose restart nobody has noticed yet gets no new settings', async () => {
  await helper.disableArming()
  await MSP.promise(MspCode.MSP_STATUS_EX)
  useConnectionStore().link = { is: 'CONNECTED' }
  // The store outlives the test, so the link is put back even if an expectation fails.
  onTestFinished(() => void (useConnectionStore().link = { is: 'IDLE' }))
  board.reboot('keep')
  await wait(100)
  // The helper looks for a restart only if the board was silent, so a question has to meet it
  // while it restarts.
  const polled = MSP.promise(MspCode.MSP_ANALOG)
  await wait(2000)
  await polled
  sent()
  // Its next connection would take them for what it has started with.
  await expect(helper.command(MspCode.MSP_RESET_CONF)).rejects.toThrow('has restarted')
  // `command` asks for the status before it sends a change, and fails there, so the reset never
  // goes out.
  expect(sent()).toEqual(['MSP_STATUS_EX'])
})
