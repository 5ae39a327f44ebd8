/*
 * Feeds hand-written bytes to `readEvent` and checks the decoded data together with the place
 * where the stream stops.
 */
import { expect, test } from 'vitest'
import { LogByteStream } from './byteStream'
import { logEventCodes } from './enums'
import { readEvent } from './events'

// The signed 90 is zigzag for 45, which times 0.1 gives 4.5. Code 134 is 6 with the top bit set,
// so four float bytes follow. Function 21 is the first beyond the table.
test.each([
  ['SYNC_BEEP', [0xe8, 0x07], { time: 1000 }],
  ['AUTOTUNE_CYCLE_START', [2, 0x85, 40, 30, 20], { cycle: 5, rising: 1, d: 20 }],
  ['AUTOTUNE_TARGETS', [0xf6, 0xff, 0xff, 2, 10, 0, 20, 0], { currentAngle: -1, targetAngle: -1 }],
  ['INFLIGHT_ADJUSTMENT', [6, 90], { func: 6, name: 'Pitch & Roll P', value: 4.5 }],
  ['INFLIGHT_ADJUSTMENT', [134, 0, 0, 0x90, 0x40], { func: 6, value: 4.5 }],
  ['INFLIGHT_ADJUSTMENT', [8, 60], { name: 'Pitch & Roll D', value: 30 }],
  ['INFLIGHT_ADJUSTMENT', [21, 60], { name: 'Unknown', value: 30 }],
  ['GTUNE_CYCLE_RESULT', [1, 3, 0x10, 0x27], { axis: 1, gyroAVG: -2, newP: 10000 }],
  ['FLIGHT_MODE', [3, 1], { newFlags: 3, lastFlags: 1 }],
  ['TWITCH_TEST', [2, 0, 0, 0x80, 0x3f], { name: 'Half Setpoint Time->', value: 1 }],
] as const)('reads %s %j', (name, payload, data) => {
  const event = logEventCodes[name]
  const stream = new LogByteStream(Uint8Array.of(event, ...payload))
  expect(readEvent(stream)).toMatchObject({ event, data })
  // One byte for the code plus the payload: reading more or less would misplace whatever follows.
  expect([stream.pos, stream.eof]).toEqual([payload.length + 1, false])
})

test('passes over events of unknown layout', () => {
  const stream = new LogByteStream(Uint8Array.of(logEventCodes.CUSTOM, 1, 2))
  expect(readEvent(stream)).toBeUndefined()
  expect(stream.pos).toBe(1)
})
