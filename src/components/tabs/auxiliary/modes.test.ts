/*
 * Tests the mode conditions from the board's slots to the working copy and back, and the helpers
 * around them. The cases cover the rounding of ranges, the state of a mode, the search for a
 * flipped channel and the keys of the help texts. The channel finder remembers the previous reply,
 * so its test depends on the order of the calls.
 */
import { expect, it } from 'vitest'
import { normalizeRange } from '../shared/channelRange'
import type { ChannelRange } from '../shared/channelRange'
import type { RangeEntry } from '../shared/modeRanges'
import {
  createChannelFinder,
  entriesToModeRanges,
  modeHelpKey,
  modeState,
  readModes,
} from './modes'
import type { Mode } from './modes'

// The ends are expected in rising order, on steps of 25, within 900 to 2100 and at least 25 apart.
// So 1500 to 1510 would shrink to nothing and becomes 1475 to 1500.
it.each<[given: ChannelRange, held: ChannelRange]>([
  [
    [1500, 1510],
    [1475, 1500],
  ],
  [
    [900, 905],
    [900, 925],
  ],
  [
    [2100, 2100],
    [2075, 2100],
  ],
  [
    [1512.5, 1700],
    [1525, 1700],
  ],
  [
    [1700, 1300],
    [1300, 1700],
  ],
  [
    [0, 5000],
    [900, 2100],
  ],
])('brings the range %j to %j', (given, held) => {
  expect(normalizeRange(given)).toEqual(held)
})

const slot = (id: number, aux: number, start = 900, end = 900) => ({
  id,
  auxChannelIndex: aux,
  range: { start, end },
})
const extra = (id: number, modeLogic = 0, linkedTo = 0) => ({ id, modeLogic, linkedTo })

// The board offers modes 0 and 5, so the slot of mode 46 has to survive among the others. The last
// two slots are free ones: mode 0 has one entry, not three, and 1 + 2 + 1 slots are in use. The
// slots given are already in the order of saving, modes first and others after, so the lists can
// be compared whole.
it('gives the board back what it held, also for modes that it does not offer now', () => {
  const modeRanges = [
    slot(0, 0, 1700, 2100),
    slot(5, 255, 1300, 1700),
    slot(5, 0),
    slot(46, 3, 1300, 1700),
    slot(0, 0),
    slot(0, 0),
  ]
  const modeRangesExtra = [extra(0), extra(5, 1), extra(5, 0, 7), extra(46), extra(0), extra(0)]
  const board = { auxConfig: ['ARM', 'MAG'], auxConfigIds: [0, 5], modeRanges, modeRangesExtra }
  const settings = readModes(board)
  expect(settings.modes.map(({ entries }) => entries.length)).toEqual([1, 2])
  expect(entriesToModeRanges(settings)).toEqual({ modeRanges, modeRangesExtra, usedCount: 4 })
  // A link to no mode yet is nothing.
  settings.modes[1]?.entries.push({ kind: 'link', modeLogic: 0, linkedTo: 0 })
  expect(entriesToModeRanges(settings).usedCount).toBe(4)
})

const range = (auxChannelIndex: number): RangeEntry => ({
  kind: 'range',
  auxChannelIndex,
  modeLogic: 0,
  sliderRange: [1300, 1700],
})
const modeAt = (index: number): Mode => ({ id: index, index, name: '', entries: [range(0)] })

// Bits 0 and 1 are set. A shift by 32 would start over at bit 0 and wrongly report mode 32 as on.
// With a count of 30 the last reason is bit 29, and it blocks only the mode at index 0.
it('tells which mode is on, beyond the 32 that the board tells of, too', () => {
  const config = { mode: 0b11, armingDisableCount: 30, armingDisableFlags: 0 } as never
  const blocked = { mode: 0, armingDisableCount: 30, armingDisableFlags: 2 ** 29 } as never
  expect([0, 1, 2, 32, 33].map((index) => modeState(modeAt(index), config))).toEqual([
    'on',
    'on',
    'off',
    'off',
    'off',
  ])
  expect([0, 1].map((index) => modeState(modeAt(index), blocked))).toEqual(['disabled', 'off'])
  expect(modeState({ ...modeAt(0), entries: [] }, config)).toBeUndefined()
})

// A switch has to move by at least 100, so 99 isn't enough. Channels 0 to 3 are sticks, and RSSI
// channel 9, counted from 1, is index 8. Channel 5 is stored as 5 - 4 = 1.
it.each([
  ['a switch', 5, 1000, 2000, 1],
  ['a slow change', 5, 1000, 1099, -1],
  ['a stick', 2, 1000, 2000, -1],
  ['the signal strength', 8, 1000, 2000, -1],
  ['the first values of the receiver', 5, 2000, 2000, -1],
])('finds the channel by %s, or not', (_, channel, from, to, found) => {
  // The finder writes the channel into this very entry; the range beside it already has one.
  const waiting = range(-1)
  const modes = [{ ...modeAt(1), entries: [waiting, range(3)] }]
  const channels = Array<number>(10).fill(1500)
  const find = createChannelFinder()
  // An empty reply comes first, so the next value of a channel is its first and doesn't count as a
  // move.
  find(modes, [], 9)
  for (const value of [from, to]) find(modes, channels.with(channel, value), 9)
  expect(waiting.auxChannelIndex).toBe(found)
})

// The first word keeps its capitals and later ones keep only their first; spaces vanish and a
// slash becomes two colons.
it.each([
  ['POS_HOLD', 'POSHold'],
  ['ANTI GRAVITY', 'ANTIGRAVITY'],
  ['a/b_C', 'A::BC'],
])('finds the help of %s', (name, ending) => {
  expect(modeHelpKey(name)).toBe(`auxiliaryHelpMode_${ending}`)
})
