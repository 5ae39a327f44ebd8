import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { tabAdapters } from '@/shell/tabs/view'
import { MspCode } from '../protocol/codes'
import { MspDataView } from '../protocol/dataView'
import { process_data } from './dispatch'
import type { MspFrame } from './dispatch'
import { MspCrcError } from '../protocol/errors'
import { connectedBoard } from './roundTrip'

let board: ReturnType<typeof connectedBoard>
beforeEach(() => {
  board = connectedBoard('1.48.0')
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => vi.restoreAllMocks())

const frame = (bytes: number[], rest: Partial<MspFrame> = {}): MspFrame => ({
  code: MspCode.MSP_RSSI_CONFIG,
  dataView: new MspDataView(new Uint8Array(bytes).buffer),
  crcError: false,
  unsupported: 0,
  callbacks: [],
  ...rest,
})

test('a reply is stored, then told to all who wait for its code, the newest first', () => {
  const heard: unknown[] = []
  const { MSP_RSSI_CONFIG: code, MSP_RX_MAP: otherCode } = MspCode
  const request = (name: string) => ({
    code,
    errorAware: true,
    callback: () => heard.push([name, board.rssiConfig.channel]),
  })
  const other = { ...request('other'), code: otherCode }
  const callbacks = [request('old'), other, request('new')]
  // One who asks again at once must wait for the next reply.
  const again = request('again')
  callbacks.unshift({ ...again, callback: () => callbacks.push(again) })
  const _release_parked = vi.fn(() => heard.push('released'))

  process_data(frame([7], { callbacks, _release_parked }))
  expect(heard).toEqual([['new', 7], ['old', 7], 'released'])
  expect(callbacks).toEqual([other, again])
  expect(_release_parked).toHaveBeenCalledWith(code)
})

test('a broken reply is not stored; only those who can hear of failures do', () => {
  const [plain, aware] = [vi.fn(), vi.fn()]
  const code = MspCode.MSP_RSSI_CONFIG
  const callbacks = [
    { code, errorAware: false, callback: plain },
    { code, errorAware: true, callback: aware },
  ]
  process_data(frame([], { crcError: true, callbacks }))
  expect(board.rssiConfig.channel).toBe(0)
  expect(aware).toHaveBeenCalledWith(undefined, new MspCrcError(code))
  expect(plain).toHaveBeenCalledWith(expect.objectContaining({ crcError: true, length: 0 }))
})

test('one callback that throws does not keep the others waiting', () => {
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  const heard = vi.fn()
  const fail = () => {
    throw new Error('no')
  }
  const code = MspCode.MSP_RSSI_CONFIG
  const callbacks = [heard, fail].map((callback) => ({ code, errorAware: false, callback }))
  process_data(frame([1], { callbacks }))
  expect(heard).toHaveBeenCalledOnce()
  expect(error).toHaveBeenCalledOnce()
})

test.each([
  {
    code: MspCode.MSP_RSSI_CONFIG,
    unsupported: 1,
    line: 'unsupported message error: 50 (MSP_RSSI_',
  },
  { code: MspCode.MSP2_CLI_SETTING_INFO, unsupported: 1, line: '' },
  { code: MspCode.MSP_WP, unsupported: 0, line: 'Unknown code detected: 118 (MSP_WP)' },
])('code $code, refused $unsupported, says "$line"', ({ code, unsupported, line }) => {
  process_data(frame([9], { code, unsupported }))
  expect(board.rssiConfig.channel).toBe(0)
  expect(vi.mocked(console.warn).mock.calls.join()).toContain(line)
  expect(console.warn).toHaveBeenCalledTimes(line ? 1 : 0)
})

test('the logging tab hears when the board does not start as a drive', () => {
  const mscRebootFailedCallback = vi.fn()
  tabAdapters.onboard_logging = { mscRebootFailedCallback }
  process_data(frame([], { code: MspCode.MSP_REBOOT, unsupported: 1 }))
  expect(mscRebootFailedCallback).toHaveBeenCalledOnce()
  tabAdapters.onboard_logging = undefined
})
