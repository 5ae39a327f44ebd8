/*
 * Writes debug values as text and converts them to the units of that text and back. Both exported
 * functions look in the same order: first at the log's own description of the field, then at what
 * the mode records there according to `debugModeTable`. Keeping that order the same in both is
 * what makes text and number agree.
 */
import {
  formatDebugFlags,
  getDebugFieldConverter,
  makeDebugLookup,
  type DebugLookup,
} from './debugFields'
import { debugModeListVersion, pickDebugModeEntry } from './debugModes'
import { debugModeTable } from './debugModeTable'
import type { DebugUnitContext } from './debugUnits'

type ModeName = string | null | undefined

/** How a mode records one of its fields. */
function getQuantity(fieldName: string, { apiVersion, modeName }: DebugLookup) {
  // The lookup goes through the aliases, so a log that names its mode D_MIN finds an entry filed
  // under D_MAX.
  const mode = pickDebugModeEntry(debugModeTable[debugModeListVersion(apiVersion)], modeName)
  // A name without a single digit, such as "debug[all]", gives the index NaN and thereby no
  // quantity.
  return mode?.quantities[Number(/^debug\[(\d)\]$/.exec(fieldName)?.[1])]
}

/** The display text of one debug value. */
export function formatDebugValue(
  modeName: ModeName,
  fieldName: string,
  value: number,
  context: DebugUnitContext,
): string {
  const lookup = makeDebugLookup(context, modeName)
  const described = getDebugFieldConverter(fieldName, lookup)
  // An unknown mode or field still reads as a whole number: -12.5 becomes "-13".
  if (!described) return getQuantity(fieldName, lookup)?.format(value, context) ?? value.toFixed(0)
  if (described.values) return described.values[value] ?? value.toFixed(0)
  if (described.flags) return formatDebugFlags(value, described.flags)
  const text = described.toDisplay(value, context).toFixed(described.decimals)
  return described.suffix ? `${text} ${described.suffix}` : text
}

/** Converts a debug value to the units of its text, or back to those of the recorder. */
export function convertDebugValue(
  modeName: ModeName,
  fieldName: string,
  toDisplay: boolean,
  value: number,
  context: DebugUnitContext,
): number {
  const lookup = makeDebugLookup(context, modeName)
  const conversion =
    getDebugFieldConverter(fieldName, lookup) ?? getQuantity(fieldName, lookup)?.conversion
  // Quantities that only have text, such as the FFT step names, keep the raw number in both
  // directions.
  if (!conversion) return value
  return toDisplay ? conversion.toDisplay(value, context) : conversion.toRaw(value, context)
}
