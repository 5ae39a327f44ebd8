import { coordinates, flightState, gpsFix, gpsHome } from './craft'
import { writeLog, type LogPlan, type MainField, type Moment } from './generator'

/** The craft stands at home, flies a circle that leads over a hilltop, and stands at home again. */
export const takeOff = 4
export const landing = 24
export const highest = 30

/** The flown share of the circle. */
const flown = (seconds: number) =>
  Math.min(Math.max((seconds - takeOff) / (landing - takeOff), 0), 1)

/** In metres. */
export function place(seconds: number) {
  const angle = 2 * Math.PI * flown(seconds)
  return {
    north: 40 * (1 - Math.cos(angle)),
    east: 40 * Math.sin(angle),
    height: (highest / 2) * (1 - Math.cos(angle)),
  }
}

const field = (name: string, value: (seconds: number) => number): MainField => ({
  name,
  intra: [0, 0],
  inter: [1, 0],
  value: ({ seconds }) => Math.round(value(seconds)),
})

/** High-resolution logs hold the throttle in tenths. */
export const tripFields = (scale = 1) => [
  field('rcCommand[3]', (at) => scale * (at < takeOff || at >= landing ? 1000 : 1400)),
  // Weather moves the barometer by three metres.
  field('baroAlt', (seconds) => 100 * (place(seconds).height + 12 + seconds / 10)),
  field('imuQuaternion[0]', () => 0),
  field('imuQuaternion[1]', () => 0),
  // Anticlockwise, seen from above; the craft looks to where it flies.
  field('imuQuaternion[2]', (seconds) => 32767 * Math.sin(Math.PI * (flown(seconds) - 0.25))),
]

export const tripGps = {
  ...gpsFix,
  fields: gpsFix.fields.map((each) => {
    const axis = ['GPS_coord[0]', 'GPS_coord[1]'].indexOf(each.name)
    const value = ({ seconds }: Moment) => Math.round(coordinates(place(seconds))[axis] ?? 0)
    return axis < 0 ? each : { ...each, value }
  }),
}

export const roundTrip = (plan: Partial<LogPlan> = {}) =>
  writeLog({
    seconds: 28,
    looptime: 2000,
    fields: tripFields(),
    slow: flightState,
    gps: tripGps,
    home: gpsHome,
    ...plan,
  })
