import { expect, it, vi } from 'vitest'
import { connectedBoard } from '../../../../test/payloads'
import { i18n } from '@/shell/i18n'
import { gpsItems } from './gpsItems'

vi.mock('@/shell/addresses', () => ({ addresses: { map: 'https://map' } }))

i18n.addResources({ gpsPositionUnit: 'deg' })

it('links the position to the map, as exact as it is known', () => {
  const board = connectedBoard('1.48.0')
  Object.assign(board.gpsData, { latitude: 462044123, longitude: -61431587 })
  const href = 'https://map?q=46.2044123,-6.1431587'
  expect(gpsItems(board).slice(-2)).toEqual([
    { i18n: 'gpsLatitude', value: '46.2044 deg', href },
    { i18n: 'gpsLongitude', value: '-6.1432 deg', href },
  ])
})
