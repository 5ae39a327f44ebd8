// The WGS84 ellipsoid.
const semiMajorAxis = 6378137
/**
 * How far the ellipsoid departs from a sphere; at 0 the radius below would be the same at every
 * latitude.
 */
const eccentricitySquared = 0.0066943799901413165

interface Point {
  x: number
  y: number
  z: number
}

/** Metres around a home point. */
export class GpsLocalFrame {
  /**
   * Home in earth-centred metres. The three directions below are unit vectors in the same axes, so
   * a dot product with them gives metres.
   */
  private readonly origin: Point
  private readonly north: Point
  private readonly east: Point
  private readonly up: Point
  private readonly cosHeading: number
  private readonly sinHeading: number

  /** Latitude, longitude and heading in degrees, altitude in metres. */
  constructor(latitude: number, longitude: number, altitude: number, heading = 0) {
    const [cosLat, sinLat] = cosAndSin(latitude)
    const [cosLon, sinLon] = cosAndSin(longitude)
    // At latitude 0, longitude 0 this gives north (0, 0, 1), east (0, 1, 0) and up (1, 0, 0).
    this.north = { x: -sinLat * cosLon, y: -sinLat * sinLon, z: cosLat }
    this.east = { x: -sinLon, y: cosLon, z: 0 }
    this.up = { x: cosLat * cosLon, y: cosLat * sinLon, z: sinLat }
    this.origin = earthCentred(latitude, longitude, altitude)
    ;[this.cosHeading, this.sinHeading] = cosAndSin(heading)
  }

  /** Metres north (x), up (y) and east (z) of home, the horizontal pair turned by the heading. */
  WGS_BS(latitude: number, longitude: number, altitude: number): Point {
    const { origin, cosHeading, sinHeading } = this
    const point = earthCentred(latitude, longitude, altitude)
    const offset = { x: point.x - origin.x, y: point.y - origin.y, z: point.z - origin.z }
    const north = dot(this.north, offset)
    const east = dot(this.east, offset)
    // With heading 90, a point 10 m due east gives x = 10 and z = 0. Height is measured from the
    // flat plane through home, so a distant point at the same altitude has a negative y.
    return {
      x: cosHeading * north + sinHeading * east,
      y: dot(this.up, offset),
      z: cosHeading * east - sinHeading * north,
    }
  }
}

function earthCentred(latitude: number, longitude: number, altitude: number): Point {
  const [cosLat, sinLat] = cosAndSin(latitude)
  const [cosLon, sinLon] = cosAndSin(longitude)
  // Distance along the vertical from the surface to the polar axis: 6378137 at the equator, about
  // 6399594 at the poles.
  const radius = semiMajorAxis / Math.sqrt(1 - eccentricitySquared * sinLat ** 2)
  const fromAxis = (radius + altitude) * cosLat
  return {
    x: fromAxis * cosLon,
    y: fromAxis * sinLon,
    z: (radius * (1 - eccentricitySquared) + altitude) * sinLat,
  }
}

const dot = (a: Point, b: Point): number => a.x * b.x + a.y * b.y + a.z * b.z

/**
 * Cosine comes first; callers destructure by position.
 */
function cosAndSin(degrees: number): [cos: number, sin: number] {
  const angle = (degrees * Math.PI) / 180
  return [Math.cos(angle), Math.sin(angle)]
}
