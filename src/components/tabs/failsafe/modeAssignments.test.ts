/*
 * Checks on one small board how mode ranges and the RSSI channel become the uses of AUX channels,
 * with the edge cases built into its data.
 */
import '@/shell/storeRoot'
import { expect, it } from 'vitest'
import { auxAssignments, hasRescueSwitch } from './modeAssignments'

const range = (id: number, auxChannelIndex: number, start: number, end: number) => ({
  id,
  auxChannelIndex,
  range: { start, end },
})
/**
 * Eight channels less four sticks leave four AUX channels. ARM has two ranges on one channel,
 * named once, and one on place 9, which is dropped.
 */
const board = {
  auxConfig: ['ARM', 'GPS RESCUE'],
  auxConfigIds: [0, 46],
  rc: { active_channels: 8, channels: [] },
  rssiConfig: { channel: 5 },
  modeRanges: [
    range(0, 1, 1300, 1700),
    range(0, 1, 1900, 2100),
    range(0, 9, 1300, 1700),
    range(46, 2, 900, 900),
  ],
}

it('tells what each AUX channel is for', () => {
  expect(auxAssignments(board)).toEqual([['RSSI'], ['ARM'], [], []])
  expect(auxAssignments({ ...board, rssiConfig: { channel: 0 } })[0]).toEqual([])
})

it('knows a rescue switch by a range that it can reach', () => {
  // A range from 900 to 900 is empty.
  expect(hasRescueSwitch(board)).toBe(false)
  expect(hasRescueSwitch({ ...board, modeRanges: [range(46, 2, 900, 1300)] })).toBe(true)
})
