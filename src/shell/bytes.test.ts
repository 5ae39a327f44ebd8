/*
 * Compares the conversions with Node's `Buffer` over all 256 byte values in both directions, and
 * checks how empty, missing and odd-length text is treated.
 */
import { expect, it } from 'vitest'
import { base64ToBytes, bytesToBase64, bytesToHex, hexToBytes } from './bytes'

const everyByte = Uint8Array.from({ length: 256 }, (_, i) => i)

it('writes every byte as two hexadecimal digits, and reads them in either case', () => {
  const hex = Buffer.from(everyByte).toString('hex')
  expect(bytesToHex(everyByte)).toBe(hex)
  expect(hexToBytes(hex)).toEqual(everyByte)
  expect(hexToBytes(hex.toUpperCase())).toEqual(everyByte)
})

it('writes and reads every byte as Base64', () => {
  const text = Buffer.from(everyByte).toString('base64')
  expect(bytesToBase64(everyByte)).toBe(text)
  expect(base64ToBytes(text)).toEqual(everyByte)
})

// Missing text counts as empty and gives an array of length 0, not an error.
it.each(['', null, undefined])('reads no bytes from %j', (text) => {
  expect(hexToBytes(text)).toHaveLength(0)
  expect(base64ToBytes(text)).toHaveLength(0)
})

it('refuses half a byte', () => {
  expect(() => hexToBytes('abc')).toThrow('Hex string has odd length: 3')
})
