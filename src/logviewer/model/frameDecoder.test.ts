/*
 * Feeds handmade bytes to a `FrameDecoder` and compares the finished frame, so reading a value and
 * adding its prediction are checked together. Cases give predictor and encoding numbers per field;
 * `decode` builds header and history around them and also fails when the decoder takes too few or
 * too many bytes. Expected numbers rest on the fixed history: -10 in the previous frame, 5 in the
 * one before.
 */
import { expect, test } from 'vitest'
import { LogByteStream } from './byteStream'
import { FrameDecoder } from './frameDecoder'
import { createHeader } from './header'
import { signed } from '../../../test/logs/smallLog'

function decode(fields: [predictor: number, encoding: number][], bytes: number[], skipped = 0) {
  const header = createHeader()
  const name = fields.map((_, i) => `motor[${i}]`)
  const definition = {
    name,
    nameToIndex: new Map(name.map((text, i) => [text, i])),
    count: fields.length,
    signed: [],
    predictor: fields.map(([predictor]) => predictor),
    encoding: fields.map(([, encoding]) => encoding),
  }
  header.frameDefs.I = definition
  header.sysConfig.minthrottle = 1070
  const decoder = new FrameDecoder(definition, header, new Float64Array())
  const history = {
    previous: new Float64Array(fields.length).fill(-10),
    secondPrevious: new Float64Array(fields.length).fill(5),
  }
  const stream = new LogByteStream(Uint8Array.from(bytes))
  decoder.decode(stream, 7000, history, skipped)
  expect(stream.pos).toBe(bytes.length)
  return [...decoder.frame]
}

/**
 * -10 as an unsigned 32-bit number, 4294967286; `| 0` in the decoder makes it -10 again, so 1070 -
 * 10 gives 1060.
 */
const minusTen = [0xf6, 0xff, 0xff, 0xff, 0x0f]

test.each<[string, [number, number][], number[], number[]]>([
  ['nothing', [[0, 0]], signed(4), [4]],
  ['the frame before', [[1, 0]], signed(4), [-6]],
  ['a straight line', [[2, 0]], signed(4), [-21]],
  // (-10 + 5) / 2, towards zero
  ['the last two frames', [[3, 0]], signed(4), [2]],
  ['the minimum throttle', [[4, 1]], minusTen, [1060]],
  [
    'the first motor',
    [
      [8, 0],
      [5, 0],
    ],
    [...signed(4), ...signed(-1)],
    [1504, 1503],
  ],
  ['the time', [[10, 1]], [5], [7005]],
])('adds what was predicted from %s', (_, fields, bytes, values) => {
  expect(decode(fields, bytes)).toEqual(values)
})

test('counts up without reading anything, whatever encoding the counter declares', () => {
  const fields: [number, number][] = [
    [0, 0],
    [6, 0],
    [0, 0],
    [0, 0],
  ]
  expect(decode(fields, [2, 4, 6], 3)).toEqual([1, -10 + 3 + 1, 2, 3])
})

test('lets the first field of a group decide about the others', () => {
  // The tag holds 1, -1 and 0. Encoding 99 raises no error because the first field's group already
  // covers it.
  expect(
    decode(
      [
        [0, 7],
        [8, 0],
        [0, 99],
      ],
      [0b00_01_11_00],
    ),
  ).toEqual([1, 1499, 0])
  expect(
    decode(
      [
        [0, 6],
        [0, 6],
        [0, 1],
      ],
      [0b10, 4, 9],
    ),
  ).toEqual([0, 2, 9])
  // The group holds four values but the frame has two fields: 3 and 4 are read and dropped, and
  // both bytes still count as taken.
  expect(
    decode(
      [
        [0, 8],
        [0, 8],
      ],
      [0b01_01_01_01, 0x12, 0x34],
    ),
  ).toEqual([1, 2])
})

test('reads 14-bit numbers that were negated', () => {
  // 0xff, 0x7f is 16383, which is -1 in 14 bits and so 1 once negated.
  expect(
    decode(
      [
        [0, 3],
        [0, 3],
      ],
      [5, 0xff, 0x7f],
    ),
  ).toEqual([-5, 1])
})
