// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { i18n } from '@/shell/i18n'
import { useLogStore } from '@/shell/log/store'
import { MspCode, mspCodeName } from '../protocol/codes'
import { MspDataView } from '../protocol/dataView'
import { MspTimeoutError } from '../protocol/errors'
import { connectedBoard } from './roundTrip'
import { createMspHelper } from './mspHelper'

let board: ReturnType<typeof connectedBoard>
let sent: string[]
/** What the board does with a request; by default it takes it. */
let answer: (code: number) => Promise<{ unsupported?: number }>

const helper = createMspHelper({
  promise: async (code, payload = []) => {
    sent.push([mspCodeName(code), ...payload].join(' '))
    return {
      command: code,
      data: new MspDataView(new ArrayBuffer()),
      length: 0,
      crcError: false,
      unsupported: 0,
      ...(await answer(code)),
    }
  },
  send_message: (code, payload = []) => sent.push([mspCodeName(code), ...payload].join(' ')) > 0,
})

beforeEach(() => {
  i18n.addResources({
    armingDisabled: 'off',
    armingEnabled: 'on',
    runawayTakeoffPreventionDisabled: 'may run away',
    runawayTakeoffPreventionEnabled: 'held',
    configurationEepromSaved: 'saved',
  })
  board = connectedBoard('1.48.0')
  sent = []
  answer = async () => ({})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const log = () => useLogStore().entries.map(({ message }) => message)

test('a list goes element by element, and ends with the first that fails', async () => {
  board.rxFailConfig = [1, 2, 3].map((mode) => ({ mode, value: 1500 }))
  await helper.sendRxFailConfig()
  expect(sent).toEqual([
    'MSP_SET_RXFAIL_CONFIG 0 1 220 5',
    'MSP_SET_RXFAIL_CONFIG 1 2 220 5',
    'MSP_SET_RXFAIL_CONFIG 2 3 220 5',
  ])

  answer = async (code) => {
    if (sent.length === 5) throw new MspTimeoutError(code)
    return {}
  }
  await expect(helper.sendRxFailConfig()).rejects.toThrow(MspTimeoutError)
  expect(sent).toHaveLength(5)
})

test('without colours and channels nothing is sent', async () => {
  await helper.sendLedStripColors()
  await helper.sendRxFailConfig()
  expect(sent).toEqual([])
  board.ledColors = [{ h: 1, s: 2, v: 3 }]
  await helper.sendLedStripColors()
  helper.setRawRx([1500, 1000])
  expect(sent).toEqual(['MSP_SET_LED_COLORS 1 0 2 3', 'MSP_SET_RAW_RC 220 5 232 3'])
})

test('arming is switched once, and the pilot is told when it is done', async () => {
  await helper.disableArming()
  await helper.disableArming()
  await helper.enableArmingForMotorTest()
  await helper.enableArming()
  expect(sent).toEqual([
    'MSP_SET_ARMING_DISABLED 1 0',
    'MSP_SET_ARMING_DISABLED 0 1',
    'MSP_SET_ARMING_DISABLED 0 0',
  ])
  expect(log()).toEqual(['off', 'on', 'may run away', 'on', 'held'])
})

test.each([
  { what: 'is refused', fail: async () => ({ unsupported: 1 }) },
  { what: 'gets no answer', fail: () => Promise.reject(new MspTimeoutError(99)) },
])('an arming request that $what is made again', async ({ fail }) => {
  answer = fail
  await expect(helper.disableArming()).rejects.toThrow()
  expect(log()).toEqual([])
  answer = async () => ({})
  await helper.disableArming()
  expect(sent).toEqual(Array(2).fill('MSP_SET_ARMING_DISABLED 1 0'))
  expect(board.config.runawayTakeoffPreventionDisabled).toBe(false)
})

test('settings are stored 100 ms after arming was switched off, answered or not', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'info').mockImplementation(() => {})
  answer = (code) =>
    code === MspCode.MSP_EEPROM_WRITE ? Promise.resolve({}) : new Promise(() => {})
  const saved = helper.writeConfiguration()
  await vi.advanceTimersByTimeAsync(99)
  expect(sent).toEqual(['MSP_SET_ARMING_DISABLED 1 0'])
  await vi.advanceTimersByTimeAsync(1)
  await saved
  expect([sent.at(-1), log()]).toEqual(['MSP_EEPROM_WRITE', ['saved']])
})

test('settings that the board refuses to store are not saved', async () => {
  answer = async (code) => ({ unsupported: Number(code === MspCode.MSP_EEPROM_WRITE) })
  await expect(helper.writeConfiguration()).rejects.toThrow('refused MSP_EEPROM_WRITE')
  expect(log()).toEqual(['off'])
})
