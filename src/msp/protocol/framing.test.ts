/*
 * Compares encoded requests with literal bytes, for both MSP versions and the command line,
 * including input that must be refused or replaced.
 */
import { expect, it } from 'vitest'
import {
  crc8_dvb_s2_data,
  encode_message_cli,
  encode_message_v1,
  encode_message_v2,
} from './framing'

const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString('hex')

it('frames requests', () => {
  expect(hex(encode_message_v1(1))).toBe('244d3c000101')
  // 0x5dc keeps only its low byte dc, and -1 becomes ff; the checksum is 02 ^ c8 ^ dc ^ ff = e9.
  expect(hex(encode_message_v1(200, [0x5dc, -1]))).toBe('244d3c02c8dcffe9')
  expect(hex(encode_message_v2(4105))).toBe('24583c00091000000b')
  // The end is exclusive, so both dashes stay out.
  expect(crc8_dvb_s2_data(Buffer.from('-123456789-'), 1, 10)).toBe(0xbc)
})

it('refuses a payload whose length would be read as something else', () => {
  // 254 bytes of payload and 6 of framing.
  expect(encode_message_v1(1, Array(254).fill(0))).toHaveLength(260)
  expect(() => encode_message_v1(1, Array(255).fill(0))).toThrow('too long: 255 bytes')
})

it.each([
  { command: 'set name = é', sent: 'set name = \xe9' },
  { command: 'Čuč, ășa', sent: '?u?, ??a' },
  { command: 'one\x03$M<two\x7f\r\nthree', sent: 'one?$M<two???three' },
  // Tag characters, which nobody sees: their low bytes are "save".
  { command: '\u{e0073}\u{e0061}\u{e0076}\u{e0065}', sent: '????' },
  { command: 'a\tb', sent: 'a\tb' },
])('keeps the command $command in one piece', ({ command, sent }) => {
  expect(Buffer.from(encode_message_cli(command)).toString('latin1')).toBe(`\x02${sent}\n\x03`)
})
