import type { useFlightPlanUnits } from './units'
import { uses } from './waypoint'
import type { Waypoint } from './waypoint'

/** What the editor shows of a waypoint, in the units of the pilot. */

type Units = Pick<
  ReturnType<typeof useFlightPlanUnits>,
  'altitudeToDisplay' | 'altitudeFromDisplay' | 'speedToDisplay' | 'speedFromDisplay'
>

const round = (value: number, decimals: number) => Number(value.toFixed(decimals))

export function showForm(waypoint: Waypoint, units: Units) {
  const { latitude, longitude, altitude, speed, type, duration, pattern } = waypoint
  return {
    type,
    duration,
    pattern,
    latitude: round(latitude, 6),
    longitude: round(longitude, 6),
    altitude: round(units.altitudeToDisplay(altitude), 0),
    speed: type === 'yaw_rate' ? speed : round(units.speedToDisplay(speed), 1),
  }
}
export type WaypointForm = ReturnType<typeof showForm>

/**
 * The waypoint that the form describes. What still stands there as it was shown keeps its exact value:
 * opening and saving must not move a waypoint by a rounding. What its type does not use is 0.
 */
export function readForm(form: WaypointForm, before: Waypoint, units: Units) {
  const { type } = form
  const shown = showForm(before, units)
  const wasYawRate = before.type === 'yaw_rate'

  function value(
    field: 'latitude' | 'longitude' | 'altitude' | 'speed' | 'duration',
    convert = (shown: number) => shown,
  ) {
    if (!uses(type, field)) return 0
    const isSameKind = field !== 'speed' || (type === 'yaw_rate') === wasYawRate
    return isSameKind && form[field] === shown[field] ? before[field] : convert(form[field])
  }
  return {
    type,
    latitude: value('latitude'),
    longitude: value('longitude'),
    altitude: value('altitude', units.altitudeFromDisplay),
    speed: value('speed', type === 'yaw_rate' ? undefined : units.speedFromDisplay),
    duration: value('duration'),
    pattern: uses(type, 'pattern') ? form.pattern : ('circle' as const),
  }
}
