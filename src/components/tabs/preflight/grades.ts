import type { TextKeyWith } from '@/shell/i18n'

/** How well a day suits a small craft, value by value. A value that nobody knows is null. */

export type Level = 'good' | 'moderate' | 'warning' | 'danger' | 'unknown'

export interface StatusGrade {
  level: Level
  label: TextKeyWith
  cssClass: `status-${Level}`
}

export const grade = (level: Level, label: TextKeyWith): StatusGrade => ({
  level,
  label,
  cssClass: `status-${level}`,
})

export const unknownGrade = grade('unknown', 'preflightLevelUnknown')

/** Judges by the first row that holds. */
function judge(...rows: [holds: boolean, level: Level, label: TextKeyWith][]): StatusGrade {
  const row = rows.find(([holds]) => holds)
  return row ? grade(row[1], row[2]) : unknownGrade
}

/** What was measured too long ago may still warn, but no longer reassure. */
export const doubt = (status: StatusGrade, isOld: boolean): StatusGrade =>
  isOld && status.level === 'good' ? unknownGrade : status

type Value = number | null

/** By the planetary K-index, from 0 to 9. */
export function getKpStatus(kp: Value): StatusGrade {
  if (kp === null) return unknownGrade
  return judge(
    [kp <= 2, 'good', 'preflightKpLow'],
    [kp <= 4, 'moderate', 'preflightKpModerate'],
    [kp <= 5, 'warning', 'preflightKpElevated'],
    [true, 'danger', 'preflightKpStorm'],
  )
}

/** What it does to satellite positions. */
export function getGnssKpStatus(kp: Value): StatusGrade {
  if (kp === null) return unknownGrade
  return judge(
    [kp <= 3, 'good', 'preflightKpMinimal'],
    [kp <= 5, 'warning', 'preflightKpDegraded'],
    [true, 'danger', 'preflightKpSevere'],
  )
}

/** Whether a craft would find home on its own. */
export function getGpsRescueStatus(kp: Value): StatusGrade {
  if (kp === null) return grade('unknown', 'preflightGpsRescueUnknown')
  return judge(
    [kp <= 4, 'good', 'preflightGpsRescueReliable'],
    [kp <= 5, 'warning', 'preflightGpsRescueUnreliable'],
    [true, 'danger', 'preflightGpsRescueNotRecommended'],
  )
}

/** By the figure of a storm scale, which comes as text. */
export function getStormLevel(scale: string): Level {
  const figure = parseInt(scale) || 0
  if (figure <= 0) return 'good'
  if (figure <= 2) return 'moderate'
  return figure === 3 ? 'warning' : 'danger'
}

/** In m/s. The stronger of the two counts. */
export function getWindStatus(speed: Value, gusts: Value): StatusGrade {
  const strongest = Math.max(speed ?? -1, gusts ?? -1)
  if (strongest < 0) return unknownGrade
  return judge(
    [strongest < 5, 'good', 'preflightWindCalm'],
    [strongest < 8, 'good', 'preflightWindLight'],
    [strongest < 11, 'moderate', 'preflightWindModerate'],
    [strongest < 14, 'warning', 'preflightWindStrong'],
    [true, 'danger', 'preflightWindDangerous'],
  )
}

/** In metres. */
export function getVisibilityStatus(visibility: Value): StatusGrade {
  if (visibility === null) return unknownGrade
  return judge(
    [visibility >= 10_000, 'good', 'preflightVisExcellent'],
    [visibility >= 5000, 'good', 'preflightVisGood'],
    [visibility >= 1000, 'moderate', 'preflightVisReduced'],
    [true, 'danger', 'preflightVisPoor'],
  )
}

/** In millimetres. */
export function getPrecipitationStatus(precipitation: Value): StatusGrade {
  if (precipitation === null || precipitation < 0) return unknownGrade
  return judge(
    [precipitation === 0, 'good', 'preflightPrecipNone'],
    [precipitation < 1, 'moderate', 'preflightPrecipLight'],
    [precipitation < 5, 'warning', 'preflightPrecipModerate'],
    [true, 'danger', 'preflightPrecipHeavy'],
  )
}

/** By the air around the batteries, in °C. */
export function getBatteryTempStatus(temperature: Value): StatusGrade {
  if (temperature === null) return unknownGrade
  return judge(
    [temperature > 50, 'danger', 'preflightBatteryExtreme'],
    [temperature > 40, 'warning', 'preflightBatteryHot'],
    [temperature < 0, 'danger', 'preflightBatteryCold'],
    [temperature < 10, 'warning', 'preflightBatteryCool'],
    [true, 'good', 'preflightBatteryOk'],
  )
}

const FEET_PER_METRE = 3.28084

/**
 * The height, in whole feet, at which the standard air is as thin as it is here: from the elevation
 * in metres, the pressure at sea level in hPa and the temperature in °C.
 */
export function getDensityAltitude(elevation: Value, pressure: Value, temperature: Value): Value {
  if (elevation === null || pressure === null || temperature === null) return null
  const feet = elevation * FEET_PER_METRE
  const pressureAltitude = (1013.25 - pressure) * 30 + feet
  const standardTemperature = 15 - (2 * feet) / 1000
  return Math.round(pressureAltitude + 120 * (temperature - standardTemperature))
}

export function getDensityAltitudeStatus(feet: Value): StatusGrade {
  if (feet === null) return unknownGrade
  return judge(
    [feet < 3281, 'good', 'preflightDaNormal'],
    [feet < 6562, 'moderate', 'preflightDaReduced'],
    [feet < 9843, 'warning', 'preflightDaLow'],
    [true, 'danger', 'preflightDaPoor'],
  )
}

/** Fog needs damp air that hardly moves, close to its dew point. */
export function getFogRisk(
  temperature: Value,
  dewPoint: Value,
  humidity: Value,
  wind: Value,
): StatusGrade {
  if (temperature === null || dewPoint === null || humidity === null) return unknownGrade
  const spread = temperature - dewPoint
  return judge(
    [spread < 2 && humidity > 95 && Number(wind) < 3, 'danger', 'preflightFogHigh'],
    [spread < 4 && humidity > 90, 'warning', 'preflightFogModerate'],
    [spread < 6 && humidity > 85, 'moderate', 'preflightFogLow'],
    [true, 'good', 'preflightFogUnlikely'],
  )
}

export function getDewPointRisk(temperature: Value, dewPoint: Value): StatusGrade {
  if (temperature === null || dewPoint === null) return unknownGrade
  const spread = temperature - dewPoint
  return judge(
    [spread > 10, 'good', 'preflightDewNoRisk'],
    [spread > 4, 'moderate', 'preflightDewLowRisk'],
    [spread > 2, 'warning', 'preflightDewFogLikely'],
    [true, 'danger', 'preflightDewFogExpected'],
  )
}

export function getUvStatus(index: Value): StatusGrade {
  if (index === null) return unknownGrade
  return judge(
    [index < 3, 'good', 'preflightUvLow'],
    [index < 6, 'moderate', 'preflightUvModerate'],
    [index < 8, 'warning', 'preflightUvHigh'],
    [true, 'danger', 'preflightUvVeryHigh'],
  )
}

/** By how likely rain is, in percent. Little is worth no mark. */
export function getRainLevel(probability: Value): Level | undefined {
  if (Number(probability) > 50) return 'warning'
  return Number(probability) > 20 ? 'moderate' : undefined
}

/** What a whole day is like at its worst: wind and gusts in m/s, rain in percent. */
export function getDayLevel(wind: Value, gusts: Value, rain: Value): Level | undefined {
  const strongest = Math.max(wind ?? 0, gusts ?? 0)
  const likely = rain ?? 0
  if (strongest >= 14 || likely > 80) return 'danger'
  if (strongest >= 11 || likely > 50) return 'warning'
  return strongest >= 8 || likely > 30 ? 'moderate' : undefined
}
