import { t } from '@/shell/i18n'

/** Keeps a place for the sign, so that the digits stay where they are. */
export function attitudeText(degrees: number): string {
  const digits = degrees.toFixed(1)
  return t('initialSetupAttitude', Number(digits) < 0 ? digits : ` ${digits}`)
}

const compassPoints = ['N', 'NE', 'E', 'SE', 'S', 'SW', 'W', 'NW']

export const compassPoint = (heading: number) =>
  compassPoints.at(Math.round((((heading % 360) + 360) % 360) / 45) % 8) ?? ''
