import type { TextKeyWith } from '@/shell/i18n'
import {
  doubt,
  getBatteryTempStatus,
  getDensityAltitude,
  getDensityAltitudeStatus,
  getKpStatus,
  getPrecipitationStatus,
  getVisibilityStatus,
  getWindStatus,
  grade,
  unknownGrade,
} from './grades'
import type { Level, StatusGrade } from './grades'
import { WMO_CODES } from './weather'
import type { CurrentWeather } from './weather'

export interface LaunchCheck extends StatusGrade {
  nameKey: TextKeyWith
}

export interface LaunchStatus extends StatusGrade {
  checks: LaunchCheck[]
  /** What the pilot should know beside it. */
  advice?: TextKeyWith
}

export interface Conditions {
  weather: CurrentWeather | null
  /** In metres above the sea. */
  elevation: number | null
  kp: number | null
  isWeatherOld: boolean
  isKpOld: boolean
}

type Verdict = readonly [Level, TextKeyWith]
const go: Verdict = ['good', 'preflightStatusGo']
const noData: Verdict = ['unknown', 'preflightStatusNoData']
/** What speaks against flying, each worse than the one before. */
const objections: Verdict[] = [
  ['moderate', 'preflightStatusCaution'],
  ['warning', 'preflightStatusWarning'],
  ['danger', 'preflightStatusNoGo'],
]

/** While one of these is unknown, nobody can say "Go". */
const vital = new Set<TextKeyWith>([
  'preflightCheckWind',
  'preflightCheckPrecipitation',
  'preflightForecastWeather',
])

/** From here on, the codes of the weather are thunderstorms. */
const THUNDERSTORM = 95
/** By its definition, one sees less than 1000 m in it. */
const isFog = (code: number | null) => code === 45 || code === 48

function checksOf({ weather, elevation, kp, ...are }: Conditions): LaunchCheck[] {
  const checks: LaunchCheck[] = []
  const check = (nameKey: TextKeyWith, grade: StatusGrade, isOld = are.isWeatherOld) =>
    checks.push({ nameKey, ...doubt(grade, isOld) })

  if (weather) {
    const { windSpeed, windGusts, precipitation, temperature, pressure, weatherCode } = weather
    const visibility = weather.visibility ?? (isFog(weatherCode) ? 0 : null)
    check('preflightCheckWind', getWindStatus(windSpeed, windGusts))
    check('preflightCheckVisibility', getVisibilityStatus(visibility))
    check('preflightCheckPrecipitation', getPrecipitationStatus(precipitation))
    check('preflightCheckBattery', getBatteryTempStatus(temperature))
    const altitude = getDensityAltitude(elevation, pressure, temperature)
    if (altitude !== null) {
      check('preflightCheckDensityAlt', getDensityAltitudeStatus(altitude))
    }
    // The rest of what a sky can do is in the other checks. A thunderstorm may be dry and calm.
    if (weatherCode !== null && weatherCode >= THUNDERSTORM) {
      check('preflightForecastWeather', grade('danger', 'preflightWmoThunderstorm'))
    } else if (!WMO_CODES[weatherCode ?? -1]) check('preflightForecastWeather', unknownGrade)
  }
  if (weather || kp !== null) check('preflightCheckSolar', getKpStatus(kp), are.isKpOld)
  return checks
}

function adviceOn({ weather, isWeatherOld }: Conditions, checks: LaunchCheck[]) {
  if (isWeatherOld) return 'preflightWeatherOld'
  const isMissing = checks.some(({ nameKey, level }) => level === 'unknown' && vital.has(nameKey))
  return !weather || isMissing ? 'preflightWeatherMissing' : undefined
}

/** Whether to fly: as the worst of all checks says. Only who knows the weather says "Go". */
export function getLaunchStatus(conditions: Conditions): LaunchStatus {
  const checks = checksOf(conditions)
  const advice = adviceOn(conditions, checks)
  const worst = objections.findLast(([level]) => checks.some((check) => check.level === level))
  const [level, label] = worst ?? (advice ? noData : go)
  return { ...grade(level, label), checks, advice }
}
