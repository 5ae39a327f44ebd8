// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { formatBytes, loggingRates } from './recorderData'

test.each([
  [8000, 1, ['1/1 (8kHz)', '1/2 (4kHz)', '1/4 (2kHz)', '1/8 (1kHz)', '1/16 (500Hz)']],
  [3200, 1, ['1/1 (3200Hz)', '1/2 (1600Hz)', '1/4 (800Hz)', '1/8 (400Hz)', '1/16 (200Hz)']],
  [8000, 0, []],
])('a gyro at %i Hz and every %i. loop give the rates %j', (rate, denominator, labels) => {
  // Only whole thousands read as kHz: 8000 / 16 gives 500Hz. A denominator of 0 gives no rates.
  expect(loggingRates(rate, denominator).map(({ label }) => label)).toEqual(labels)
})

test.each([
  [1023, '1023B'],
  [1536, '2kB'],
  [5 * 2 ** 20, '5.0MB'],
  [950 * 2 ** 20, '0.9GB'],
])('%i bytes read %s', (size, text) => {
  // 1536 bytes are 1.5 kB, rounded to 2; from 900 MB on the unit is GB, so 950 / 1024 reads 0.9.
  expect(formatBytes(size)).toBe(text)
})
