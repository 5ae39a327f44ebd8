/*
 * Checks byte order, missing fields and view bounds of the payload reader, and the byte order of
 * the buffer writer, with input built from literal bytes in each test.
 */
import { expect, test } from 'vitest'
import { MspBuffer } from './buffer'
import { MspDataView } from './dataView'

const view = (...bytes: number[]) => new MspDataView(new Uint8Array(bytes).buffer)

test('fields are read low byte first', () => {
  expect(view(0xff, 0xff, 0xff, 0xff).readU32()).toBe(0xffffffff)
  expect(view(0xff, 0xff, 0xff, 0xff).read32()).toBe(-1)
  expect(view(0xfe, 0xff).read16()).toBe(-2)
  expect(view(0x80).read8()).toBe(-128)
})

test('a field that the payload lacks is null, and only the signed ones step over it', () => {
  const unsigned = view(1, 2, 3)
  // 1 + 2 * 256 = 513, then one byte is left: the second readU16 stays at offset 2, so readU8
  // below still gets the 3.
  expect([unsigned.readU16(), unsigned.readU16(), unsigned.offset]).toEqual([513, null, 2])
  expect([unsigned.readU32(), unsigned.readU8(), unsigned.remaining()]).toEqual([null, 3, 0])

  const signed = view(1, 2, 3)
  // The failed read16 moves the offset from 2 to 4 in 3 bytes, hence -1, and the reads below find
  // nothing.
  expect([signed.read16(), signed.read16(), signed.remaining()]).toEqual([513, null, -1])
  expect([signed.readU8(), signed.read8(), signed.read32()]).toEqual([null, null, null])
})

test('a view of a part of a buffer does not read beyond it', () => {
  const part = new MspDataView(new Uint8Array([9, 1, 2, 9]).buffer, 1, 2)
  expect([part.readU16(), part.readU8()]).toEqual([513, null])
})

test('a buffer appends bytes, low byte first', () => {
  const bytes = new MspBuffer().push8(256).push16(-2).push32(0x12345678).push32(0xfffffffe)
  expect([...bytes]).toEqual([0, 0xfe, 0xff, 0x78, 0x56, 0x34, 0x12, 0xfe, 0xff, 0xff, 0xff])
})
