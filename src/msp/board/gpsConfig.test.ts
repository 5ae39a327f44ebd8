import '@/shell/storeRoot'
import { expect, it, vi } from 'vitest'
import { connectMsp } from '../../../test/board/connectMsp'
import { MspCode } from '../protocol/codes'
import { MspTimeoutError } from '../protocol/errors'
import { gpsProtocolList, useGpsConfigSender } from './gpsConfig'

vi.useFakeTimers()
for (const level of ['log', 'warn'] as const) vi.spyOn(console, level).mockReturnValue()

it('knows the receivers that the firmware knows', async () => {
  await connectMsp({ api: '1.46' })
  expect(gpsProtocolList()).toEqual(['NMEA', 'UBLOX', 'MSP'])
  await connectMsp({ api: '1.47' })
  expect(gpsProtocolList().indexOf('VIRTUAL')).toBe(3)
})

it('sends the settings of GPS only after its feature', async () => {
  const { MSP_SET_FEATURE_CONFIG, MSP_SET_GPS_CONFIG } = MspCode
  const { faults, requests } = await connectMsp()
  const { sendGpsConfig } = useGpsConfigSender()
  await sendGpsConfig()
  expect(requests.map(({ code }) => code)).toEqual([MSP_SET_FEATURE_CONFIG, MSP_SET_GPS_CONFIG])

  requests.length = 0
  faults.silent = {}
  const failed = expect(sendGpsConfig()).rejects.toThrow(MspTimeoutError)
  await vi.advanceTimersByTimeAsync(3000)
  await failed
  expect(requests.map(({ code }) => code)).not.toContain(MSP_SET_GPS_CONFIG)
})
