/*
 * Checks that the provider list grows at API 1.47, and that DRONECAN then takes index 4, on
 * request only.
 */
import { expect, it } from 'vitest'
import { connectedBoard } from '../../../test/payloads'
import { gpsProtocolList } from './gpsConfig'

it('knows the receivers that the firmware knows', () => {
  connectedBoard('1.46.0')
  expect(gpsProtocolList(true)).toEqual(['NMEA', 'UBLOX', 'MSP'])
  connectedBoard('1.47.0')
  expect(gpsProtocolList(true).indexOf('DRONECAN')).toBe(4)
  expect(gpsProtocolList()).toHaveLength(4)
})
