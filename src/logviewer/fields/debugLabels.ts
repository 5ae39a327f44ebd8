/*
 * Builds the labels of one firmware version in three passes whose order matters: the mode table
 * first, then the metadata, which replaces a mode's field labels but keeps its title, then the
 * names that borrow another entry. The record is new on each call, though its label objects may be
 * the table's own.
 */
import { debugFieldMetadata } from './debugFieldMetadata'
import { debugMetadataVersion } from './debugFields'
import { debugModeListVersion, getDebugModeNames, pickDebugModeEntry } from './debugModes'
import { debugModeTable, makeDebugLabels, type DebugLabels } from './debugModeTable'

/** "GPS_RESCUE_HEADING" as "Debug Gps Rescue Heading". */
const defaultDebugModeTitle = (modeName: string) =>
  ['debug', ...modeName.toLowerCase().split('_')]
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ')

/** The labels of every debug mode that a firmware offers, by mode name. */
export function getDebugFieldLabels(apiVersion?: string | null): Record<string, DebugLabels> {
  const version = debugModeListVersion(apiVersion)
  const modes: Record<string, DebugLabels> = {}
  for (const [name, { labels }] of Object.entries(debugModeTable[version]))
    if (labels) modes[name] = labels

  const described = debugFieldMetadata[debugMetadataVersion(version) ?? ''] ?? {}
  for (const [name, fields] of Object.entries(described))
    modes[name] = makeDebugLabels(
      modes[name]?.['debug[all]'] ?? defaultDebugModeTitle(name),
      Array.from({ length: 8 }, (_, index) => fields[index]?.label ?? ''),
    )

  // Runs last so that a borrowed name gets the final labels; D_MIN then shares D_MAX's object.
  for (const name of getDebugModeNames(version)) {
    const labels = pickDebugModeEntry(modes, name)
    if (labels) modes[name] = labels
  }
  return modes
}
