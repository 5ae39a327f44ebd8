/*
 * Measures the two steps that bytes of a flash download go through: the frame decoder and the
 * Huffman decompression. Both build their input once, when the module loads, and check the output
 * after the clock has stopped.
 */
import { createPinia, setActivePinia } from 'pinia'
import { Decoder } from '../src/msp/protocol/decoder'
import {
  dataflashHuffmanTable,
  huffmanCodeLengthIndex,
  huffmanDecode,
} from '../src/msp/flash/huffman'
import { milliseconds } from './measure'
import type { Bench } from './measure'

/** What a flash download is made of: 4,096 bytes and what tells their address. */
const frame = new Uint8Array(4103 + 8).fill(0x55)
// Starts with the characters $M>. The length comes low byte first: 4103 is 7 + 16 × 256.
frame.set([0x24, 0x4d, 0x3e, 255, 71, 4103 & 0xff, 4103 >> 8])
// The checksum is the XOR of what lies between those three characters and the last byte, so it
// must be set after the header.
frame[frame.length - 1] = frame.subarray(3, -1).reduce((sum, byte) => sum ^ byte)
/**
 * A frame has 4,111 bytes, which makes 16,324 of them.
 */
const frames = Math.round((64 * 1024 * 1024) / frame.length)

const decoder: Bench = {
  title: '64 MB of flash replies through the decoder',
  unit: 'ms',
  bar: 1500,
  async run() {
    setActivePinia(createPinia())
    const msp = new Decoder({ connected: true, send: async () => ({ bytesSent: 0 }) })
    let heard = 0
    msp.listen(({ dataView, crcError }) => (heard += crcError ? 0 : dataView.byteLength))
    const time = await milliseconds(() => {
      for (let i = 0; i < frames; i++) msp.read(frame)
    })
    // A frame with a wrong checksum adds nothing, so this fails if even one was lost or damaged.
    if (heard !== frames * 4103) throw new Error(`${heard} bytes came through.`)
    return time
  },
}

/** Most bytes of a flight log are small. */
const block = Uint8Array.from({ length: 4096 }, (_, i) => (i % 5 === 0 ? (i * 31) % 256 : i % 7))
/**
 * Padding keeps the leading zeros: code 1 of length 3 is 001.
 */
const codes = new Map(
  dataflashHuffmanTable.map(({ value, code, codeLen }) => [
    value,
    code.toString(2).padStart(codeLen, '0'),
  ]),
)
const bits = [...block, -1].map((value) => codes.get(value)).join('')
/**
 * The last piece is filled up on its right, so 101 becomes 10100000.
 */
const compressed = Uint8Array.from(bits.match(/.{1,8}/g) ?? [], (byte) =>
  parseInt(byte.padEnd(8, '0'), 2),
)

const huffman: Bench = {
  title: '256 compressed blocks of the flash',
  unit: 'ms',
  bar: 200,
  async run() {
    let last = new Uint8Array()
    const time = await milliseconds(() => {
      for (let i = 0; i < 256; i++) {
        last = huffmanDecode(compressed, 4096, dataflashHuffmanTable, huffmanCodeLengthIndex)
      }
    })
    if (last.join() !== block.join()) throw new Error('The block came out changed.')
    return time
  },
}

export default [decoder, huffman]
