/*
 * Turns the payload of a video transmitter's status into a plain object by reading it once from
 * front to back. The order of the reads is the format itself, so no field can be moved, left out
 * or read twice. SmartAudio devices have more bytes at the end; for the others the version text is
 * empty.
 */
import { t } from '@/shell/i18n'
import type { MspDataView } from '../protocol/dataView'

export const VtxDeviceType = {
  VTXDEV_UNSUPPORTED: 0,
  VTXDEV_RTC6705: 1,
  VTXDEV_SMARTAUDIO: 3,
  VTXDEV_TRAMP: 4,
  VTXDEV_MSP: 5,
  VTXDEV_UNKNOWN: 255,
} as const

const { VTXDEV_RTC6705, VTXDEV_SMARTAUDIO, VTXDEV_TRAMP, VTXDEV_MSP, VTXDEV_UNKNOWN } =
  VtxDeviceType
/**
 * Any type not listed, 0 included, is reported as VTXDEV_UNKNOWN.
 */
const typesWithStatus: number[] = [VTXDEV_RTC6705, VTXDEV_SMARTAUDIO, VTXDEV_TRAMP, VTXDEV_MSP]

const smartAudioVersions = ['', '1.0', '2.0', '2.1']
const unlockedMode = 16

/** What the video transmitter says of itself; `null` where it does not say. */
export type VtxDeviceStatus = ReturnType<typeof createVtxDeviceStatus>

export function createVtxDeviceStatus(view: MspDataView) {
  /** A byte tells whether the value after it counts. */
  const optional = <Value>(read: () => Value) => {
    // The value is read even if the flag is 0, because its bytes are there all the same and the
    // next field starts after them.
    const counts = view.readU8()
    const value = read()
    return counts ? value : null
  }

  const type = view.readU8() ?? VTXDEV_UNKNOWN
  const status = {
    deviceStatusType: typesWithStatus.includes(type) ? type : VTXDEV_UNKNOWN,
    deviceIsReady: view.readU8(),
    channel: optional(() => ({ band: view.readU8(), channel: view.readU8() })),
    powerIndex: optional(() => view.readU8()),
    frequency: optional(() => view.readU16()),
    status: optional(() => view.readU32()),
    powerLevels: Array.from({ length: view.readU8() ?? 0 }, () => ({
      level: view.readU16(),
      power: view.readU16(),
    })),
  }
  if (type !== VTXDEV_SMARTAUDIO) return { ...status, smartAudioVersion: '' }

  // Steps over one byte; without this it would be taken for the version.
  view.readU8()
  const version = view.readU8() ?? 0
  const mode = view.readU8()
  return {
    ...status,
    smartAudioFrequency: view.readU16(),
    bootsIntoPitMode: Boolean(view.readU8()),
    /** Read when shown, so that it follows the language. */
    get smartAudioVersion(): string {
      // `||` and not `??`: version 0 finds an empty text and version 7 finds nothing, and both
      // should be called unknown.
      const text = smartAudioVersions[version] || t('vtxType_255')
      return mode === unlockedMode ? t('vtxSmartAudioUnlocked', { version: text }) : text
    },
  }
}
