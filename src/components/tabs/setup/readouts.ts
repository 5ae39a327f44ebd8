import type { FlightController } from '@/msp/board/flightController'
import { API_VERSION_1_46, API_VERSION_1_47 } from '@/msp/board/versions'
import { t } from '@/shell/i18n'
import type { InfoItem } from '@/shell/ui/InfoGrid.vue'

/** What the setup tab shows of a board, as text. */

/** Without the rows for which an older board has no value. */
export const withValue = (items: InfoItem[]) => items.filter(({ value }) => value !== '')

const rate = (hertz: number) => (hertz < 1000 ? String(hertz) : `${(hertz / 1000).toFixed(1)}k`)

/** How often a second the gyro is read, and how often the motors are told what to do. */
export function loopRates(cycleTime: number, pidDenominator: number): string {
  if (cycleTime <= 0) return ''
  const pidRate = Math.round(1_000_000 / cycleTime)
  return `${rate(pidRate * (pidDenominator || 1))} / ${rate(pidRate)}`
}

/** Some boards tell nothing of their battery. */
export function systemItems(board: FlightController, hasAnalog = true): InfoItem[] {
  const { analogData, config, isApiVersionSupported, mcuInfo, pidAdvancedConfig } = board
  const { cpuTemp } = config
  const { voltage, mAhdrawn, amperage, rssi } = analogData
  const hasTemperature = isApiVersionSupported(API_VERSION_1_46) && cpuTemp !== 0
  const analog: InfoItem[] = [
    { i18n: 'initialSetupBattery', value: t('initialSetupBatteryValue', voltage.toFixed(2)) },
    { i18n: 'initialSetupDrawn', value: t('initialSetupBatteryMahValue', mAhdrawn) },
    { i18n: 'initialSetupDrawing', value: t('initialSetupBatteryAValue', amperage.toFixed(2)) },
    { i18n: 'initialSetupRSSI', value: `${Math.round((rssi / 1023) * 100)} %` },
  ]
  return withValue([
    { i18n: 'initialSetupArmingDisableFlags', slotName: 'armingFlags' },
    ...analog.map((item) => ({ ...item, class: hasAnalog ? '' : 'invisible' })),
    {
      i18n: 'initialSetupMCU',
      value: isApiVersionSupported(API_VERSION_1_47) ? mcuInfo.name : '',
    },
    { i18n: 'initialSetupCpuLoad', value: `${config.cpuload} %` },
    {
      i18n: 'initialSetupLoopTime',
      value: loopRates(config.cycleTime, pidAdvancedConfig.pid_process_denom),
    },
    {
      i18n: 'initialSetupCpuTemp',
      value: hasTemperature ? `${Math.round(cpuTemp)} ℃` : t('initialSetupCpuTempNotSupported'),
    },
  ])
}
