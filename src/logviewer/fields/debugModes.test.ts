/*
 * Checks which debug mode list an API version selects, how the lists number their modes, and how a
 * table entry is found under an alias. The numbering checks run over the shared `debugModeLists`
 * themselves, so a change to that data can fail here without any change to the functions.
 */
import { describe, expect, it } from 'vitest'
import { debugModeLists } from '@/msp/board/debugModeLists'
import {
  debugModeListVersion,
  getDebugModeIndex,
  getDebugModeNames,
  pickDebugModeEntry,
} from './debugModes'

describe('debug modes', () => {
  it.each([
    [undefined, '1.44.0'],
    ['abc', '1.44.0'],
    ['1.46', '1.44.0'],
    ['v1.46.0', '1.44.0'],
    ['1.46.0-rc1', '1.44.0'],
    ['1.43.0', '1.44.0'],
    ['1.44.7', '1.44.0'],
    ['1.48.3', '1.48.0'],
    ['1.52.0', '1.49.0'],
    ['2.0.0', '1.49.0'],
  ])('API version %s uses the list of %s', (apiVersion, listVersion) => {
    // 1.48.3 has reached 1.48.0 but not 1.49.0, so it takes the former. Text that is not three
    // plain numbers falls back to 1.44.0, even where it looks newer, like 1.46.0-rc1.
    expect(debugModeListVersion(apiVersion)).toBe(listVersion)
  })

  it('number the modes as the firmware does, as far as its numbers are known', () => {
    const lists = Object.values(debugModeLists)
    expect(lists[0]).toHaveLength(71)
    expect(lists[0]?.[47]).toBe('D_MIN')
    expect(lists[0]?.[70]).toBe('RX_STATE_TIME')
    for (const list of lists) {
      expect(list.slice(0, 6)).toEqual(lists[0]?.slice(0, 6))
      // A duplicate would leave its second position out of reach, because the index is looked up
      // with `indexOf`.
      expect(new Set(list).size).toBe(list.length)
    }
    for (const list of lists.slice(3)) expect(list[6]).toBe('RC_INTERPOLATION')
    const lengths = lists.map((list) => list.length)
    // Dropping repeats and sorting changes nothing only if every list is longer than the one
    // before it.
    expect(lengths).toEqual([...new Set(lengths)].sort((a, b) => a - b))
  })

  it('are found by their exact name only', () => {
    expect(getDebugModeIndex('CHIRP', '1.44.0')).toBe(-1)
    expect(getDebugModeIndex('CHIRP', '1.47.0')).toBeGreaterThan(0)
    expect(getDebugModeIndex('D_MAX', '1.44.0')).toBe(-1)
  })

  it('are handed out as copies', () => {
    // Emptying the result would empty the shared list too if it were not a copy.
    getDebugModeNames('1.44.0').length = 0
    expect(getDebugModeNames('1.44.0')).toHaveLength(71)
  })

  it('find their entry in a table under any name that they have had', () => {
    const table = { D_MAX: 1, MULTI_GYRO_RAW: 2, DUAL_GYRO_RAW: 3 }
    expect(pickDebugModeEntry(table, 'D_MIN')).toBe(1)
    // The table holds both names, and the mode's own is tried before the one it is an alias of, so
    // this gives 3 and not 2.
    expect(pickDebugModeEntry(table, 'DUAL_GYRO_RAW')).toBe(3)
    expect(pickDebugModeEntry({ DUAL_GYRO_RAW: 3 }, 'MULTI_GYRO_RAW')).toBe(3)
    expect(pickDebugModeEntry(table, 'CHIRP')).toBeUndefined()
    expect(pickDebugModeEntry(table, undefined)).toBeUndefined()
  })
})
