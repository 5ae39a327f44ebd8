import { expect, it, vi } from 'vitest'
import { connectedBoard } from '@/msp/messages/roundTrip'
import { i18n } from '@/shell/i18n'
import { gpsItems, loopRates, systemItems } from './readouts'

vi.mock('@/shell/addresses', () => ({ addresses: { map: 'https://map' } }))

i18n.addResources({
  initialSetupCpuTempNotSupported: 'unknown',
  gpsPositionUnit: 'deg',
})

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
    expect(systemItems(board).at(-1)?.value).toBe(temperature)
  },
)

it('links the position to the map, as exact as it is known', () => {
  const board = connectedBoard('1.48.0')
  Object.assign(board.gpsData, { latitude: 462044123, longitude: -61431587 })
  const links = gpsItems(board).slice(-2)
  const address = 'https://map?q=46.2044123,-6.1431587'
  expect(links.map(({ html }) => html)).toEqual([
    `<a href="${address}">46.2044 deg</a>`,
    `<a href="${address}">-6.1432 deg</a>`,
  ])
})
