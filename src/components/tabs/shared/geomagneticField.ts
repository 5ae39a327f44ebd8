import geomagnetism from 'geomagnetism'

/** The Earth's magnetic field at a place: two angles in degrees, and its strength in nanotesla. */
export interface GeomagneticField {
  declination: number
  inclination: number
  fieldStrength: number
}

/** The field at sea level today. */
export function geomagneticField(latitude: number, longitude: number): GeomagneticField {
  // A model ends after five years. The last one is off by less than a degree for years to come.
  const model = geomagnetism.model(new Date(), { allowOutOfBoundsModel: true })
  const { decl: declination, incl: inclination, f } = model.point([latitude, longitude])
  if (!Number.isFinite(f)) throw new Error(`No magnetic field at ${latitude}, ${longitude}`)
  return { declination, inclination, fieldStrength: Math.round(f) }
}
