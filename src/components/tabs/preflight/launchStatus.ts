import type { TextKeyWith } from '@/shell/i18n'
import type { CurrentWeather } from './weather'
import {
  getBatteryTempStatus,
  getDensityAltitude,
  getDensityAltitudeStatus,
  getKpStatus,
  getPrecipitationStatus,
  getVisibilityStatus,
  getWindStatus,
  grade,
} from './grades'
import type { Level, StatusGrade } from './grades'

export interface LaunchCheck extends StatusGrade {
  nameKey: TextKeyWith
}

/** The levels that count, each worse than the one before, and what they say of the whole. */
const verdicts = [
  ['good', 'preflightStatusGo'],
  ['moderate', 'preflightStatusCaution'],
  ['warning', 'preflightStatusWarning'],
  ['danger', 'preflightStatusNoGo'],
] as const satisfies [Level, TextKeyWith][]

/** Whether to fly: as the worst of all checks says. What is unknown is listed, and decides nothing. */
export function getLaunchStatus(
  weather: CurrentWeather | null,
  elevation: number | null,
  kp: number | null,
): StatusGrade & { checks: LaunchCheck[] } {
  const checks: LaunchCheck[] = []
  const check = (nameKey: TextKeyWith, grade: StatusGrade) => checks.push({ nameKey, ...grade })

  if (weather) {
    const { windSpeed, windGusts, visibility, precipitation, temperature, pressure } = weather
    check('preflightCheckWind', getWindStatus(windSpeed, windGusts))
    check('preflightCheckVisibility', getVisibilityStatus(visibility))
    check('preflightCheckPrecipitation', getPrecipitationStatus(precipitation))
    check('preflightCheckBattery', getBatteryTempStatus(temperature))
    const altitude = getDensityAltitude(elevation, pressure, temperature)
    if (altitude !== null) {
      check('preflightCheckDensityAlt', getDensityAltitudeStatus(altitude))
    }
  }
  if (kp !== null) check('preflightCheckSolar', getKpStatus(kp))
  if (checks.length === 0) return { ...grade('unknown', 'preflightStatusNoData'), checks }

  const worst = verdicts.findLast(([level]) => checks.some((check) => check.level === level))
  const [level, label] = worst ?? verdicts[0]
  return { ...grade(level, label), checks }
}
