/*
 * Feeds raw bytes to a decoder and compares what its listeners hear. Before each test a new store
 * and decoder are made, with a listener that notes each frame as its code and either its payload
 * length or what went wrong. Answers of the command line come out another way, through a callback
 * that their test sets.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { useConnectionStore } from '@/shell/connection'
import { crc8, encodeReply } from '../../../test/board/frames'
import { expectErrors } from '../../../test/console'
import { Decoder } from './decoder'

type Payload = Uint8Array

let msp: Decoder
let heard: (string | number)[]
/** What the module in between does to checksums. */
const _protocol = { shouldBypassCrc: (received: number) => received === 0xff }

beforeEach(() => {
  setActivePinia(createPinia())
  msp = new Decoder({ connected: true, _protocol, send: async () => ({ bytesSent: 0 }) })
  heard = []
  msp.listen(({ code, dataView, crcError, unsupported }) => {
    const what = crcError ? 'broken' : unsupported ? 'refused' : dataView.byteLength
    heard.push(`${code}: ${what}`)
  })
})

/**
 * Codes below 255 go into v1 frames, the others into v2. A number as payload stands for that many
 * counted bytes; no payload at all makes a refusal.
 */
const reply = (code: number, payload?: Payload | number) =>
  encodeReply(
    { version: code < 255 ? 1 : 2, code, payload: new Uint8Array() },
    typeof payload === 'number' ? Uint8Array.from({ length: payload }, (_, i) => i) : payload,
  )
const bytes = (text: string) => Buffer.from(text, 'latin1')

/** Two frames of each kind: without a payload, with one, jumbo, refused. */
const stream = Buffer.concat([
  reply(1, 0),
  reply(4105, 0),
  reply(1, 254),
  reply(1, 255),
  reply(4105, 70_000 & 0xffff),
  reply(68),
  reply(2, 3),
  reply(4105),
])
const told = [
  '1: 0',
  '4105: 0',
  '1: 254',
  '1: 255',
  '4105: 4464',
  '68: refused',
  '2: 3',
  '4105: refused',
]

it.each([stream.length, 1, 7, 64])('finds the frames in chunks of %i bytes', (size) => {
  for (let i = 0; i < stream.length; i += size) msp.read({ data: stream.subarray(i, i + size) })
  expect(heard).toEqual(told)
  expect(msp.packet_error).toBe(0)
})

it('gives each payload its own bytes', () => {
  const payloads: number[][] = []
  // This reads the whole underlying buffer, so one that was reused between frames would show [3,
  // 2] the second time.
  msp.listen(({ dataView }) => payloads.push([...new Uint8Array(dataView.buffer)]))
  msp.read(reply(1, Uint8Array.of(1, 2)))
  msp.read(reply(1, Uint8Array.of(3)))
  expect(payloads).toEqual([[1, 2], [3]])
})

it('reads a jumbo frame that needed not be one', () => {
  const frame = [255, 7, 1, 0, 9]
  msp.read(
    Uint8Array.of(
      ...bytes('$M>'),
      ...frame,
      frame.reduce((sum, byte) => sum ^ byte),
    ),
  )
  msp.read(Uint8Array.of(...bytes('$M>'), 255, 7, 0, 0, 255 ^ 7))
  expect(heard).toEqual(['7: 1', '7: 0'])
})

it('tells of broken frames, and counts them', () => {
  const broken = reply(1, 3)
  broken[6] = 77
  msp.read(Buffer.concat([broken, reply(2, 3)]))
  // The flag is 1 and counts in the checksum sent here, whereas the decoder leaves it out, so the
  // two differ.
  const flagged = Uint8Array.of(1, 5, 0, 0, 0)
  msp.read(Uint8Array.of(...bytes('$X>'), ...flagged, crc8(flagged)))
  expect(heard).toEqual(['1: broken', '2: 3', '5: broken'])
  expect(useConnectionStore().packetErrors).toBe(2)
  expect(msp.crcError).toBe(false)
})

it('accepts the checksum of a module that is known to replace it', () => {
  const frame = reply(1, 3)
  // The computed checksum is 3 ^ 1 ^ 0 ^ 1 ^ 2 = 1; 0xff passes only because the link's
  // shouldBypassCrc accepts it.
  frame[frame.length - 1] = 0xff
  msp.read(frame)
  expect(heard).toEqual(['1: 3'])
  expect(msp.packet_error).toBe(0)
})

it('is not led astray by what lies between frames', () => {
  // With no cli_callback set, the start-of-text byte is dropped like other noise. After a lone $
  // the decoder waits for the protocol letter, and the $ of the real frame keeps it waiting there
  // instead of ending the frame.
  for (const noise of ['\x02abc', '\x03', '$', '$A', '$$', 'M>']) {
    msp.read(Buffer.concat([bytes(noise), reply(1, 0)]))
  }
  expect(heard).toEqual(Array(6).fill('1: 0'))
})

it('goes on when a listener fails', () => {
  expectErrors(/^MSP listener failed/)
  msp.clearListeners()
  const fail = vi.fn(() => {
    throw new Error('no')
  })
  const hear = vi.fn()
  // Listening twice with the same function counts once, so two frames make two calls of hear, not
  // four.
  for (const listener of [fail, hear, hear]) msp.listen(listener)
  msp.read(Buffer.concat([reply(1, 2), reply(2, 2)]))
  expect(fail).toHaveBeenCalledTimes(2)
  expect(hear).toHaveBeenCalledTimes(2)
})

it('hears nothing while the demo board is in use', () => {
  useConnectionStore().link = { is: 'CONNECTED', path: 'virtual' }
  msp.read(reply(1, 0))
  expect([heard, msp.last_received_timestamp]).toEqual([[], null])
})

it('splits the answer of the command line into lines', () => {
  const lines: unknown[] = []
  msp.cli_callback = (answer) => lines.push(answer)
  msp.read(bytes('\x02ab\r\nc\x03\x02ab\n'))
  // The closing byte ends a line as well, so a text that ends in a line feed gives an empty last
  // line.
  msp.read(bytes('\x03'))
  expect(lines).toEqual([
    ['ab', 'c'],
    ['ab', ''],
  ])
})
