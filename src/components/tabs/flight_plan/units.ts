/*
 * Turns the plan's feet and knots into the units shown and back, and writes them as text. The
 * chosen system is kept once for the whole module, so a change through one caller reaches the
 * values computed for all others. It is read from the settings at the start and stored again on
 * each change.
 */
import { computed, ref } from 'vue'
import { getConfig, setConfig } from '@/shell/settings'

/** What the pilot reads and types. The plan itself is in feet and knots, whatever is shown. */

const systems = {
  imperial: { altitudeUnit: 'ft', speedUnit: 'kts', perFoot: 1, perKnot: 1 },
  metric: { altitudeUnit: 'm', speedUnit: 'km/h', perFoot: 0.3048, perKnot: 1.852 },
}
export type UnitSystem = keyof typeof systems

const setting = 'flightPlanUnits'
/**
 * Anything but 'metric', even a missing setting, means imperial.
 */
const unitSystem = ref<UnitSystem>(getConfig(setting)[setting] === 'metric' ? 'metric' : 'imperial')

export function useFlightPlanUnits() {
  const units = computed(() => systems[unitSystem.value])

  const altitudeToDisplay = (feet: number) => feet * units.value.perFoot
  const speedToDisplay = (knots: number) => knots * units.value.perKnot

  return {
    unitSystem,
    altitudeUnit: computed(() => units.value.altitudeUnit),
    speedUnit: computed(() => units.value.speedUnit),
    setUnitSystem(system: UnitSystem) {
      unitSystem.value = system
      setConfig({ [setting]: system })
    },

    altitudeToDisplay,
    // Not rounded: 100 m becomes about 328.08 feet.
    altitudeFromDisplay: (altitude: number) => altitude / units.value.perFoot,
    speedToDisplay,
    speedFromDisplay: (speed: number) => speed / units.value.perKnot,

    formatAltitude: (feet: number) =>
      `${Math.round(altitudeToDisplay(feet))}${units.value.altitudeUnit}`,
    // The detour through a number drops a trailing zero: 10 knots give "10kts", not "10.0kts", and
    // 18.5km/h in metric.
    formatSpeed: (knots: number) =>
      `${Number(speedToDisplay(knots).toFixed(1))}${units.value.speedUnit}`,
    // Takes metres in either system. Imperial means nautical miles here: 1852 gives "1.00nm".
    formatDistance(metres: number) {
      if (unitSystem.value === 'imperial') return `${(metres / 1852).toFixed(2)}nm`
      return metres < 1000 ? `${metres.toFixed(0)}m` : `${(metres / 1000).toFixed(2)}km`
    },
  }
}
