/*
 * Builds status payloads byte by byte and checks what is made of them: values flagged as not
 * counting, types without a status, and the SmartAudio fields at the end.
 */
import { beforeAll, expect, test } from 'vitest'
import { i18n } from '@/shell/i18n'
import { MspBuffer } from '../protocol/buffer'
import { MspDataView } from '../protocol/dataView'
import { createVtxDeviceStatus } from './vtxDeviceStatus'

beforeAll(() =>
  i18n.addResources({ vtxType_255: 'Unknown', vtxSmartAudioUnlocked: '{{version}} (unlocked)' }),
)

/** Band 5, channel 0; power and status do not count; 5800 MHz; one power level. */
function payload(type: number, ...rest: number[]) {
  // The values flagged 0 are still filled, power with 9 and status with 77, so a parser that
  // ignored the flag would show them, and one that failed to step over them would get the power
  // levels wrong.
  const bytes = new MspBuffer().push8(type).push8(1)
  bytes.push8(1).push8(5).push8(0).push8(0).push8(9).push8(1).push16(5800).push8(0).push32(77)
  bytes.push8(1).push16(25).push16(14)
  return new MspDataView(new Uint8Array([...bytes, ...rest]).buffer)
}

test('a value that does not count is null', () => {
  expect(createVtxDeviceStatus(payload(4, 0))).toMatchObject({
    deviceStatusType: 4,
    deviceIsReady: 1,
    channel: { band: 5, channel: 0 },
    powerIndex: null,
    frequency: 5800,
    status: null,
    powerLevels: [{ level: 25, power: 14 }],
  })
  expect(createVtxDeviceStatus(payload(0)).deviceStatusType).toBe(255)
})

test.each([
  { version: 2, mode: 0, text: '2.0' },
  { version: 3, mode: 16, text: '2.1 (unlocked)' },
  { version: 7, mode: 0, text: 'Unknown' },
])('SmartAudio version $version in mode $mode is called $text', ({ version, mode, text }) => {
  // The rest is one skipped byte, the version, the mode, the frequency and the pit mode flag. 0xa8
  // 0x16, lowest byte first, is 0x16a8, or 5800.
  const status = createVtxDeviceStatus(payload(3, 0, version, mode, 0xa8, 0x16, 1))
  expect(status.smartAudioVersion).toBe(text)
  expect(status).toMatchObject({ smartAudioFrequency: 5800, bootsIntoPitMode: true })
})
