import { useFlightControllerStore, type FlightController } from '@/msp/board/flightController'
import { REBOOT_TYPES } from '@/msp/board/firmwareTables'
import { API_VERSION_1_45, API_VERSION_1_47 } from '@/msp/board/versions'
import { MspCode } from '@/msp/protocol/codes'
import { MspTextType } from '@/msp/protocol/textField'
import { sendAway } from '@/msp/session/boardLink'
import { t } from '@/shell/i18n'
import { useAppInfo } from '@/shell/appInfo'
import { read, send } from '../shared/saveRoad'

/** How the recorder's settings and the board's log memories reach the tab. */

export const SdcardState = { NOT_PRESENT: 0, FATAL: 1, CARD_INIT: 2, FS_INIT: 3, READY: 4 }

export const device = { none: 0, flash: 1, sdCard: 2, serial: 3, virtual: 4 }

export async function loadOnboardLoggingData(): Promise<void> {
  const board = useFlightControllerStore()
  await read([
    MspCode.MSP_FEATURE_CONFIG,
    MspCode.MSP_DATAFLASH_SUMMARY,
    MspCode.MSP_SDCARD_SUMMARY,
    MspCode.MSP_BLACKBOX_CONFIG,
    MspCode.MSP_ADVANCED_CONFIG,
    MspCode.MSP_SENSOR_CONFIG,
  ])
  // The craft's name goes into the names of the files.
  if (board.isApiVersionSupported(API_VERSION_1_45)) {
    await read([[MspCode.MSP2_GET_TEXT, MspTextType.CRAFT_NAME]])
  } else await read([MspCode.MSP_NAME])
  if (board.isApiVersionSupported(API_VERSION_1_47)) {
    await read([MspCode.MSP2_SENSOR_CONFIG_ACTIVE])
  }
}

/** The tab's working copy. */
export const readSettings = (board: FlightController) => ({
  blackboxDevice: board.blackbox.blackboxDevice,
  /** Records every loop, every second, fourth, eighth or sixteenth. */
  blackboxRate: board.blackbox.blackboxSampleRate,
  debugMode: board.pidAdvancedConfig.debugMode,
  /** The fields that are left out, those of newer firmware included. */
  disabledMask: board.blackbox.blackboxDisabledMask,
})
export type RecorderSettings = ReturnType<typeof readSettings>

export async function sendLoggingConfig(settings: RecorderSettings): Promise<void> {
  const board = useFlightControllerStore()
  Object.assign(board.blackbox, {
    blackboxDevice: settings.blackboxDevice,
    // The firmware takes the index in both places.
    blackboxSampleRate: settings.blackboxRate,
    blackboxPDenom: settings.blackboxRate,
    blackboxDisabledMask: settings.disabledMask,
  })
  board.pidAdvancedConfig.debugMode = settings.debugMode
  await send(MspCode.MSP_SET_BLACKBOX_CONFIG, MspCode.MSP_SET_ADVANCED_CONFIG)
}

/** Restarts the board as a drive of the pilot's computer. */
export function rebootToMassStorage(): void {
  // Linux takes the times of its files for UTC.
  const isLinux = useAppInfo().operatingSystem === 'Linux'
  sendAway(isLinux ? REBOOT_TYPES.MSC_UTC : REBOOT_TYPES.MSC)
}

export function deviceOptions(board: FlightController, hasVirtualGyro: boolean) {
  const options = [
    { value: device.none, label: t('blackboxLoggingNone'), offered: true },
    { value: device.flash, label: t('blackboxLoggingFlash'), offered: board.dataflash.supported },
    { value: device.sdCard, label: t('blackboxLoggingSdCard'), offered: board.sdcard.supported },
    { value: device.serial, label: t('blackboxLoggingSerial'), offered: true },
    { value: device.virtual, label: t('blackboxLoggingVirtual'), offered: hasVirtualGyro },
  ]
  return options.filter(({ offered }) => offered).map(({ value, label }) => ({ value, label }))
}

/** What each choice of the rate means for a loop of so many Hz. */
export function loggingRates(sampleRateHz: number, pidDenominator: number) {
  if (!sampleRateHz || !pidDenominator) return []
  return [0, 1, 2, 3, 4].map((value) => {
    const rate = Math.round(sampleRateHz / pidDenominator / 2 ** value)
    const text = rate % 1000 === 0 ? `${rate / 1000}kHz` : `${rate}Hz`
    return { value, label: `1/${2 ** value} (${text})` }
  })
}

export function formatKilobytes(size: number): string {
  if (size < 1024) return `${Math.round(size)}kB`
  const megabytes = size / 1024
  return megabytes < 900 ? `${megabytes.toFixed(1)}MB` : `${(megabytes / 1024).toFixed(1)}GB`
}
export const formatBytes = (size: number) =>
  size < 1024 ? `${size}B` : formatKilobytes(size / 1024)
