/** The choices of the noise graph, and what it works out. */

export const samplingPeriods = [10, 20, 30, 40, 50, 100, 250, 500, 1000]

export const noiseSensors = {
  gyro: {
    label: 'Gyro',
    setting: 'motors_tab_gyro_settings',
    scales: [1, 2, 3, 4, 5, 10, 25, 50, 100, 200, 300, 400, 500, 1000, 2000],
    unit: 'deg/s',
    rate: 20,
    scale: 2000,
  },
  accel: {
    label: 'Accel',
    setting: 'motors_tab_accel_settings',
    scales: [0.05, 0.1, 0.2, 0.3, 0.4, 0.5, 1, 2],
    unit: 'g',
    rate: 20,
    scale: 2,
  },
} as const
export type NoiseSensor = keyof typeof noiseSensors

/** The root of the mean of the squares of all values. */
export function rootMeanSquare(lines: readonly (readonly number[])[]): number {
  let sum = 0
  let count = 0
  for (const line of lines) for (const value of line) sum += value * value
  for (const line of lines) count += line.length
  return count === 0 ? 0 : Math.sqrt(sum / count)
}

/** Of the two, the one that lies further from 0. */
export const furtherOut = (peak: number, value: number) =>
  Math.abs(value) > Math.abs(peak) ? value : peak
