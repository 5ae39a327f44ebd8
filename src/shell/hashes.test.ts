/*
 * Compares both digests with Node's own over the same 1000 bytes; numbers above 255 wrap, so 256
 * becomes 0.
 */
import { createHash } from 'node:crypto'
import { expect, it } from 'vitest'
import { md5, sha256 } from './hashes'

it('gives digests as hexadecimal text', () => {
  const bytes = Uint8Array.from({ length: 1000 }, (_, i) => i)
  expect(md5(bytes)).toBe(createHash('md5').update(bytes).digest('hex'))
  expect(sha256(bytes)).toBe(createHash('sha256').update(bytes).digest('hex'))
})
