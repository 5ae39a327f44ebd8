/*
 * Works out the light windows of the current date at a place and holds what the pilot looks at
 * among them: one window, or all windows of a kind. Place, zone and clock lead to the day, the day
 * to the flight window, and each change of that drops the choice. Without place or valid zone the
 * helpers fall back to empty lists, zero positions and a dash.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import type { Ref } from 'vue'
import type { Place } from '@/shell/map/tiles'
import { now } from './clock'
import { computeFlightWindow, isTimeZone, localTime } from './flightWindow'
import type { LightKind, LightWindow } from './flightWindow'

/** The light of the current day at a place, and which part of it the pilot looks at. */
export function useFlightWindow(place: Readonly<Ref<Place | null>>, timeZone: () => string | null) {
  // The date stays equal from one tick of the clock to the next, so the windows and the pilot's
  // choice last until the date at the place changes.
  const day = computed(() => {
    const zone = timeZone()
    return zone && isTimeZone(zone) ? localTime(now.value, zone).date : null
  })
  const flightWindow = computed(() => {
    const zone = timeZone()
    if (!place.value || !zone || !day.value) return undefined
    return computeFlightWindow(place.value.latitude, place.value.longitude, day.value, zone)
  })

  const chosenWindow = shallowRef<LightWindow>()
  const selectedLightKind = ref<LightKind>()
  // A chosen window belongs to the calculation it came from and would be wrong for another place
  // or date.
  watch(flightWindow, () => {
    chosenWindow.value = undefined
    selectedLightKind.value = undefined
  })

  const windowsOf = (kind: LightKind): LightWindow[] =>
    (kind === 'day'
      ? flightWindow.value?.daylight
      : flightWindow.value?.periods.filter((period) => period.kind === kind)) ?? []

  // Undefined while a whole kind is selected. Otherwise the choice, then the first daylight, then
  // the first period where there is no daylight.
  const activeLightWindow = computed({
    get() {
      if (selectedLightKind.value) return undefined
      const { daylight, periods } = flightWindow.value ?? {}
      return chosenWindow.value ?? daylight?.[0] ?? periods?.[0]
    },
    set(window) {
      // Has to go, or the getter would go on answering undefined.
      selectedLightKind.value = undefined
      chosenWindow.value = window
    },
  })
  const activeLightWindows = computed(() => {
    if (selectedLightKind.value) return windowsOf(selectedLightKind.value)
    return activeLightWindow.value ? [activeLightWindow.value] : []
  })
  const daylightHighlights = computed(() =>
    activeLightWindows.value.filter(({ kind }) => kind === 'day'),
  )

  /** Who points at the day means all of it, from sunrise to sunset. */
  const displayLightWindow = (window: LightWindow) =>
    (window.kind === 'day' &&
      windowsOf('day').find(({ start, end }) => start <= window.start && end >= window.end)) ||
    window

  function selectKind(kind: LightKind) {
    // Keeps the current choice rather than showing an empty selection.
    if (windowsOf(kind).length === 0) return
    chosenWindow.value = undefined
    selectedLightKind.value = kind
  }

  /** A length of time as a part of the day, in percent. */
  function share(length: number): number {
    // Dividing by Infinity makes each finite length 0 percent while no window is known.
    const { start, end } = flightWindow.value ?? { start: 0, end: Infinity }
    return (length / (end - start)) * 100
  }
  // Clamped to the day's edges. Without a window the time stands in for the start, which gives 0%.
  const lightPosition = (time: number) =>
    `${Math.min(100, Math.max(0, share(time - (flightWindow.value?.start ?? time))))}%`
  const lightWidth = ({ start, end }: LightWindow) => `${share(end - start)}%`

  function formatLightTime(time: number): string {
    const { end, timeZone } = flightWindow.value ?? {}
    if (!timeZone) return '-'
    // The day's end would otherwise read like its start.
    return time === end ? '24:00' : localTime(time, timeZone).clock
  }

  return {
    flightWindow,
    selectedLightKind,
    activeLightWindow,
    activeLightWindows,
    daylightHighlights,
    windowsOf,
    displayLightWindow,
    selectKind,
    share,
    lightPosition,
    lightWidth,
    formatLightTime,
  }
}
