/*
 * Checks how a receiver's channel lists become table rows, with and without systems, and how a
 * dilution becomes stars.
 */
import { expect, it } from 'vitest'
import { i18n } from '@/shell/i18n'
import { readPrecision, readSatellites } from './satellites'

i18n.addResources({ gnssQualityLocked: 'Locked', gnssQualityFullyLocked: 'Fully locked' })

/**
 * A quality of 15 has 7 in its low three bits, capped at 5 for fully locked, and the 8 that marks
 * a satellite in use.
 */
const channels = (length: number, chn: number) => ({
  chn: Array<number>(length).fill(chn),
  svid: Array.from({ length }, (_, i) => i + 1),
  quality: Array<number>(length).fill(0b1111),
  cno: Array<number>(length).fill(41),
})

it('reads the channels of each system', () => {
  const twenty = channels(20, 2)
  // No system has the number 255, so this channel gives the empty row.
  twenty.chn[1] = 255
  // 4 means locked; without the 8 the satellite is not in use.
  twenty.quality[2] = 4
  const [first, second, third, ...others] = readSatellites(twenty)
  expect(first).toEqual({
    system: 'Galileo',
    number: 1,
    isUsed: true,
    strength: 41,
    quality: 'Fully locked',
    color: 'success',
  })
  expect(second).toMatchObject({ system: '-', number: undefined, strength: 0, quality: '' })
  expect(third).toMatchObject({ isUsed: false, quality: 'Locked', color: 'warning' })
  expect(others).toHaveLength(17)
})

it('reads older receivers, whose channels have no system', () => {
  // Twelve channels are not above 16, so `chn` is ignored, the quality stays a bare number and
  // empty rows fill up to 32.
  const satellites = readSatellites(channels(12, 2))
  expect(satellites).toHaveLength(32)
  expect(satellites[11]).toMatchObject({ system: '-', number: 12, strength: 41, quality: '15' })
  expect(satellites[12]).toMatchObject({ number: undefined, quality: '' })
})

// Each limit is exclusive: 100 is a dilution of 1, no longer below 1, and loses a star.
it.each([
  [99, '★★★★★ 0.99'],
  [100, '★★★★☆ 1'],
  [1999, '★☆☆☆☆ 19.99'],
  [2000, '☆☆☆☆☆ 20'],
])('rates a dilution of %i hundredths', (hundredths, text) => {
  expect(readPrecision(hundredths).text).toBe(text)
})
