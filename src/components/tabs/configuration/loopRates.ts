import { t } from '@/shell/i18n'

/** How often the board reads its gyro and runs its PID loop. A rate of 0 means that no gyro was found. */

const kilohertz = (hertz: number) =>
  t('configurationKHzUnitLabel', { value: (hertz / 1000).toFixed(2) })

export const gyroFrequency = (gyroRate: number): string =>
  gyroRate === 0 ? t('configurationSpeedGyroNoGyro') : kilohertz(gyroRate)

/** The loop may run at every reading of the gyro, at every second one, and so on. */
export const pidFrequencies = (gyroRate: number): { label: string; value: number }[] =>
  [1, 2, 3, 4, 5, 6, 7, 8].map((value) => ({
    value,
    label:
      gyroRate === 0 ? t('configurationSpeedPidNoGyro', { value }) : kilohertz(gyroRate / value),
  }))
