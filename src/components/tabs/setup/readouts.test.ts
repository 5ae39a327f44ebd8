/*
 * Checks the loop rates and the temperature row as the text a pilot reads, the first from plain
 * numbers and the second from a whole board.
 */
import { expect, it } from 'vitest'
import { connectedBoard } from '../../../../test/payloads'
import { i18n } from '@/shell/i18n'
import { loopRates, systemItems } from './readouts'

i18n.addResources({
  initialSetupCpuTempNotSupported: 'unknown',
})

// A cycle of 125 µs gives 1,000,000 / 125 = 8000 loops a second, and a denominator of 2 doubles
// the first rate to 16.0k. A denominator of 0 counts as 1.
it.each([
  { cycleTime: 125, denominator: 2, rates: '16.0k / 8.0k' },
  { cycleTime: 125, denominator: 0, rates: '8.0k / 8.0k' },
  { cycleTime: 1250, denominator: 1, rates: '800 / 800' },
  { cycleTime: 0, denominator: 1, rates: '' },
])('loops of $cycleTime µs: "$rates"', ({ cycleTime, denominator, rates }) => {
  expect(loopRates(cycleTime, denominator)).toBe(rates)
})

it.each([
  { apiVersion: '1.45.0', cpuTemp: 41, temperature: 'unknown' },
  { apiVersion: '1.46.0', cpuTemp: 0, temperature: 'unknown' },
  { apiVersion: '1.46.0', cpuTemp: 41, temperature: '41 ℃' },
])(
  'API $apiVersion with $cpuTemp degrees: $temperature',
  ({ apiVersion, cpuTemp, temperature }) => {
    const board = connectedBoard(apiVersion)
    board.config.cpuTemp = cpuTemp
    // Relies on the temperature being the last row.
    expect(systemItems(board).at(-1)?.value).toBe(temperature)
  },
)
