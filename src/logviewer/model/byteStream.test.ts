/*
 * Checks the log reader on small hand-made byte sequences: the limits of its window, single
 * numbers, packed groups and the pattern search. The tables name the method to call, so one test
 * body serves many readers.
 */
import { expect, test } from 'vitest'
import { EOF, LogByteStream } from './byteStream'

const streamOf = (...bytes: number[]) => new LogByteStream(Uint8Array.from(bytes))

test('stays inside its window', () => {
  const stream = new LogByteStream(
    Uint8Array.from({ length: 20 }, (_, i) => i),
    10,
    12,
  )
  // The end, 12, is exclusive, and reading the last byte does not set `eof` yet; only the next
  // read does.
  expect([stream.readByte(), stream.readByte(), stream.eof]).toEqual([10, 11, false])
  expect([stream.readByte(), stream.eof]).toEqual([EOF, true])
  stream.pos = 10
  stream.unreadChar()
  expect(stream.pos).toBe(10)
})

type Reader = 'readUnsignedVB' | 'readSignedVB' | 'readU32' | 'readS16' | 'readS8'
// Five bytes that all announce another give 0, as does input that ends too early. Signed 0x03 is
// 3: half of it, 1, with all bits flipped is -2.
test.each<[Reader, number[], number]>([
  ['readUnsignedVB', [0xff, 0xff, 0xff, 0xff, 0x0f], 4294967295],
  ['readUnsignedVB', [0x80, 0x80, 0x80, 0x80, 0x80], 0],
  ['readUnsignedVB', [0x80], 0],
  ['readSignedVB', [0x03], -2],
  ['readSignedVB', [0xff, 0xff, 0xff, 0xff, 0x0f], -2147483648],
  ['readU32', [0xff, 0xff, 0xff, 0xff], 4294967295],
  ['readS16', [0x00, 0x80], -32768],
  ['readS8', [0xf6], -10],
])('%s of %j', (read, bytes, value) => {
  expect(streamOf(...bytes)[read]()).toBe(value)
})

type GroupReader = 'readTag2_3S32' | 'readTag2_3SVariable' | 'readTag8_4S16_v1' | 'readTag8_4S16_v2'
// In the first v2 row the selectors, lowest pair first, ask for 4, 8, 4 and 16 bits, so -2 is 0xfe
// from the halves of two bytes.
test.each<[GroupReader, number[], number[]]>([
  ['readTag2_3S32', [0x2a], [-2, -2, -2]],
  ['readTag2_3S32', [0x47, 0x8f], [7, -8, -1]],
  ['readTag2_3S32', [0xa0, 0xdf, 0x01], [-32, 31, 1]],
  ['readTag2_3S32', [0b11_10_01_00, 0xff, 0xfe, 0xff, 0x00, 0x00, 0x80], [-1, -2, -8388608]],
  ['readTag2_3SVariable', [0b01_01111_1, 0b0000_1000], [15, -16, -8]],
  ['readTag2_3SVariable', [0b10_100000, 0b00_011111, 0b1_1000000], [-128, 63, -64]],
  ['readTag8_4S16_v1', [0b11_10_00_01, 0x7f, 0x80, 0x34, 0x12], [-1, 7, -128, 0x1234]],
  ['readTag8_4S16_v2', [0b11_01_10_01, 0x1f, 0xe2, 0x12, 0x34], [1, -2, 2, 0x1234]],
  ['readTag8_4S16_v2', [0b00_00_11_01, 0x81, 0x23, 0x40], [-8, 0x1234, 0, 0]],
])('%s of %j', (read, bytes, expected) => {
  const stream = streamOf(...bytes)
  const values = new Int32Array(8)
  stream[read](values)
  expect([...values].slice(0, expected.length)).toEqual(expected)
  // Each reader must use up its bytes without trying to read beyond them.
  expect([stream.pos, stream.eof]).toEqual([bytes.length, false])
})

test('leaves out the zeros of a group of numbers', () => {
  // The nines prove that an absent field is overwritten with 0.
  const values = new Int32Array(3).fill(9)
  streamOf(0b101, 2, 1).readTag8_8SVB(values, 3)
  expect([...values]).toEqual([1, 0, -1])
})

test('finds a pattern up to the very end of the window', () => {
  const stream = streamOf(1, 1, 2, 3, 1, 2)
  const pattern = Uint8Array.of(1, 2)
  expect(stream.nextOffsetOf(pattern)).toBe(1)
  stream.pos = 2
  expect(stream.nextOffsetOf(pattern)).toBe(4)
  // This cuts off the last byte of the match at 4.
  stream.end = 5
  expect(stream.nextOffsetOf(pattern)).toBe(-1)
})
