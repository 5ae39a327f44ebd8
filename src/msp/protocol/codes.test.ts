/*
 * Checks that each code in the table leads back to its own name, which fails if two names share a
 * code.
 */
import { expect, test } from 'vitest'
import { MspCode, mspCodeName } from './codes'

test('every code leads to its name', () => {
  for (const [name, code] of Object.entries(MspCode)) expect(mspCodeName(code)).toBe(name)
  expect(mspCodeName(255)).toBeUndefined()
})
