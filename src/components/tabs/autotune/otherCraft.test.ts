/*
 * Checks when findOtherCraft names two craft and when it returns undefined. Each case writes a
 * board number and a craft name into a small log, reads its header back and compares it with one
 * connected board.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { readChirpLogHeader } from '@/autotune/chirpLog'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { smallLog } from '../../../../test/logs/smallLog'
import { findOtherCraft } from './otherCraft'

// A store used outside an app needs an active Pinia, and a new one keeps the config of one case
// out of the next.
beforeEach(() => setActivePinia(createPinia()))

/**
 * The three words of the uid below, each padded to eight hex digits.
 */
const moth = '0x000000010000002000000abc'
const wasp = '0x00000002000000200000ABC0'

it.each([
  ['the connected board, whose craft was renamed', moth, 'Wasp', undefined],
  ['the connected board, written without zeros', '0x120abc', 'Wasp', undefined],
  ['another board with a craft of the same name', wasp, 'Moth', { log: 'Moth', board: 'Moth' }],
  ['a craft without a name', wasp, '', { log: '–', board: 'Moth' }],
  ['an unknown board with a craft of another name', '', 'Wasp', { log: 'Wasp', board: 'Moth' }],
  ['an unknown board with a craft of the same name', '', 'Moth', undefined],
  ['a board without a number', '0x000000000000000000000000', 'Moth', undefined],
  ['nobody knows where', '', '', undefined],
])('knows whether a log comes from %s', (_, deviceUID, craftName, expected) => {
  const { config } = useFlightControllerStore()
  // These words give the pattern 0*10*200*abc, which matches 120abc as well as the padded form.
  Object.assign(config, { uid: [0x1, 0x20, 0xabc], craftName: 'Moth' })
  const lines = { DeviceUID: deviceUID, 'Craft name': craftName }
  const bytes = smallLog({ I: ['time'] }, [], lines)
  expect(findOtherCraft(readChirpLogHeader(bytes, 0, bytes.length))).toEqual(expected)
})
