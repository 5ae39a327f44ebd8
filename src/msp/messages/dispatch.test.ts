/*
 * Feeds hand-made frames to process_data and watches the places where they can leave a trace: the
 * board store, console.warn and the adapter of the logging tab. Every test starts on a newly
 * connected board with console.warn silenced and recorded, and frame fills in whatever a test
 * leaves out. The settling callbacks travel in the frame itself, so a test can see what the store
 * held at the moment they ran.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { connectedBoard } from '../../../test/payloads'
import { tabAdapters } from '@/shell/tabs/view'
import { MspCode } from '../protocol/codes'
import { MspDataView } from '../protocol/dataView'
import { process_data } from './dispatch'
import type { MspFrame } from './dispatch'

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
  settleCallbacks() {},
  _release_parked() {},
  ...rest,
})

test('a reply is stored before anybody is told, unless it is damaged', () => {
  const stored: number[] = []
  const settleCallbacks = () => stored.push(board.rssiConfig.channel)
  const _release_parked = vi.fn()
  process_data(frame([7], { settleCallbacks, _release_parked }))
  // A frame with a bad checksum is not decoded but still settles its callers, so the second entry
  // is the 7 left by the first frame.
  process_data(frame([], { settleCallbacks, crcError: true }))
  expect(stored).toEqual([7, 7])
  expect(_release_parked).toHaveBeenCalledWith(MspCode.MSP_RSSI_CONFIG)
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
  // The payload byte is 9, so a channel still at 0 shows that the refused RSSI reply never reached
  // its decoder.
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
