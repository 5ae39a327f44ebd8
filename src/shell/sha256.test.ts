/*
 * Compares the digest with that of Node.js, also at 55 and 56 bytes, where the padding starts to
 * need another block.
 */
import { createHash } from 'node:crypto'
import { expect, it } from 'vitest'
import { sha256 } from './sha256'

it.each(['', 'abc', 'x'.repeat(55), 'x'.repeat(56), 'ü'.repeat(64), 'x'.repeat(1000)])(
  'agrees with Node.js on %s',
  (text) => expect(sha256(text)).toBe(createHash('sha256').update(text).digest('hex')),
)
