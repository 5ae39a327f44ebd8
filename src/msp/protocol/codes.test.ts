import { expect, test } from 'vitest'
import { findMspCode, MspCode, mspCodeName } from './codes'

test('every code leads to its name and back', () => {
  for (const [name, code] of Object.entries(MspCode)) {
    expect(mspCodeName(code)).toBe(name)
    expect(findMspCode(name)).toBe(code)
  }
  expect(mspCodeName(255)).toBeUndefined()
  expect(findMspCode('toString')).toBeUndefined()
})
