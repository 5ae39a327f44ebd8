/*
 * Checks the text for an angle and the compass point for a heading.
 */
import { expect, it } from 'vitest'
import { i18n } from '@/shell/i18n'
import { attitudeText, compassPoint } from './attitude'

i18n.addResources({ initialSetupAttitude: '{{1}} deg' })

it.each([
  [3.04, ' 3.0 deg'],
  [-3.04, '-3.0 deg'],
  [270, ' 270.0 deg'],
])('keeps a place for the sign of %f degrees', (degrees, text) => {
  expect(attitudeText(degrees)).toBe(text)
})

// North reaches from 338 through 0 to 22, and -10 must wrap round to it.
it.each([
  [-10, 'N'],
  [22, 'N'],
  [23, 'NE'],
  [337, 'NW'],
  [338, 'N'],
])('a heading of %i degrees is %s', (heading, point) => {
  expect(compassPoint(heading)).toBe(point)
})
