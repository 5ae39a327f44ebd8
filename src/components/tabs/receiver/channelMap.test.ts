import { expect, test } from 'vitest'
import { channelMapText, readChannelMap } from './channelMap'

// Only a map that is not its own inverse shows whether function and channel are mixed up.
test.each([
  ['AETR1234', [0, 1, 3, 2, 4, 5, 6, 7]],
  ['TAER1234', [1, 2, 3, 0, 4, 5, 6, 7]],
])('%s and back', (text, map) => {
  expect(readChannelMap(text)).toEqual(map)
  expect(channelMapText(map)).toBe(text)
})

test.each(['AETR1233', 'AETR123', 'AETR12345', 'AETR123X', ''])('"%s" is no map', (text) => {
  expect(readChannelMap(text)).toBeUndefined()
})
