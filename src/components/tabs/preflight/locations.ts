/*
 * Reads typed degrees, formats places and keeps a short list of them in the settings. Loading
 * checks each stored entry anew and drops those without a label or out of range, while saving
 * writes the list just as it is given. The length of a label is not checked in either direction;
 * trimLabel is there for callers.
 */
import { getConfig, setConfig } from '@/shell/settings'
import { fieldsOf, listOf, textOf } from '@/shell/unknown'

/** The places that a pilot flies at, as he keeps them. */
export interface SavedLocation {
  label: string
  latitude: number
  longitude: number
}

export const MAX_SAVED_LOCATIONS = 5
export const MAX_LABEL_LENGTH = 20

export const isValidCoordinate = (latitude: number, longitude: number) =>
  Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180

/**
 * Degrees as pilots write them: -47.95, 47,95 or 47.95° S. NaN for what cannot be read to its end: half
 * a number is another place.
 */
export function readCoordinate(
  text: string,
  [positive, negative]: ['N', 'S'] | ['E', 'W'],
): number {
  const form = /^([a-z]?)\s*([-+]?)(\d*[.,]?\d+)\s*°?\s*([a-z]?)$/i
  const [, before = '', sign, digits = '', after = ''] = form.exec(text.trim()) ?? []
  const letter = (before + after).toUpperCase()
  // A letter rules out a sign, and two letters match neither direction: "N 47.5 S" joins to "NS"
  // and ends as NaN.
  const isClear = !letter || (!sign && (letter === positive || letter === negative))
  const degrees = isClear && digits ? Number(digits.replace(',', '.')) : NaN
  return sign === '-' || letter === negative ? -degrees : degrees
}

export const formatPlace = (latitude: number, longitude: number) =>
  `${latitude.toFixed(4)}, ${longitude.toFixed(4)}`

/**
 * Trimmed again because the cut may leave a space at the end.
 */
export const trimLabel = (label: string) => label.trim().slice(0, MAX_LABEL_LENGTH).trim()

const key = 'preflight_saved_locations'

/**
 * An empty text becomes NaN first, since Number('') is 0 and would pass as a valid coordinate.
 */
export const loadSavedLocations = (): SavedLocation[] =>
  listOf(getConfig(key)[key])
    .map(fieldsOf)
    .map(({ label, latitude, longitude }) => ({
      label: textOf(label),
      latitude: Number(textOf(latitude) || NaN),
      longitude: Number(textOf(longitude) || NaN),
    }))
    .filter(({ label, latitude, longitude }) => label && isValidCoordinate(latitude, longitude))
    .slice(0, MAX_SAVED_LOCATIONS)

export const persistSavedLocations = (locations: SavedLocation[]) => setConfig({ [key]: locations })
