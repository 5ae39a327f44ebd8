import { degToRad, radToDeg } from '@/shell/utilities'

/**
 * Where the sun stands, to a hundredth of a degree for centuries around now. The formulas are those
 * of astronomical almanacs: polynomials in days or centuries since noon of 1 January 2000.
 */

const DAY = 86_400_000
const { sin, cos, tan, asin, atan2 } = Math

/** The value of a polynomial, its lowest coefficient first. */
const polynomial = (x: number, coefficients: number[]) =>
  coefficients.reduceRight((sum, coefficient) => sum * x + coefficient, 0)

export const daysSinceJ2000 = (time: number) => time / DAY - 0.5 + 2440588 - 2451545

/** By how many seconds the turning Earth lags behind a steady clock. */
function deltaT(days: number): number {
  const year = 2000 + days / 365.2425
  if (year < 1920)
    return polynomial(year - 1900, [-2.79, 1.494119, -0.0598939, 0.0061966, -0.000197])
  if (year < 1941) return polynomial(year - 1920, [21.2, 0.84493, -0.0761, 0.0020936])
  if (year < 1961) return polynomial(year - 1950, [29.07, 0.407, -1 / 233, 1 / 2547])
  if (year < 1986) return polynomial(year - 1975, [45.45, 1.067, -1 / 260, -1 / 718])
  if (year < 2005)
    return polynomial(
      year - 2000,
      [63.86, 0.3345, -0.060374, 0.0017275, 0.000651814, 0.00002373599],
    )
  if (year < 2050) return polynomial(year - 2000, [62.92, 0.32217, 0.005589])
  return polynomial((year - 1820) / 100, [-20, 0, 32]) - 0.5628 * (2150 - year)
}

/** Its place among the stars, in radians. */
function sunCoordinates(days: number) {
  const t = days / 36525
  const meanLongitude = polynomial(t, [280.46646, 36000.76983, 0.0003032])
  const anomaly = degToRad(polynomial(t, [357.52911, 35999.05029, -0.0001537]))
  const centre =
    polynomial(t, [1.914602, -0.004817, -0.000014]) * sin(anomaly) +
    polynomial(t, [0.019993, -0.000101]) * sin(2 * anomaly) +
    0.000289 * sin(3 * anomaly)
  const node = degToRad(125.04 - 1934.136 * t)
  const longitude = degToRad(meanLongitude + centre - 0.00569 - 0.00478 * sin(node))
  const obliquity = degToRad(
    polynomial(t, [23.439291, -0.0130042, -0.00000016, 0.000000504]) + 0.00256 * cos(node),
  )
  return {
    rightAscension: atan2(cos(obliquity) * sin(longitude), cos(longitude)),
    declination: asin(sin(obliquity) * sin(longitude)),
  }
}

/** By how many degrees the air lifts what stands at a true altitude. */
export function refraction(altitude: number): number {
  const h = Math.max(0, degToRad(altitude))
  return radToDeg(0.0002967 / tan(h + 0.00312536 / (h + 0.08901179)))
}

/** How many degrees above the horizon the sun is seen. */
export function sunAltitude(time: number, latitude: number, longitude: number): number {
  const days = daysSinceJ2000(time)
  const { rightAscension, declination } = sunCoordinates(days + deltaT(days) / 86400)
  const hourAngle = degToRad(280.46061837 + 360.98564736629 * days + longitude) - rightAscension
  const phi = degToRad(latitude)
  const altitude = radToDeg(
    asin(sin(phi) * sin(declination) + cos(phi) * cos(declination) * cos(hourAngle)),
  )
  return altitude + refraction(altitude)
}
