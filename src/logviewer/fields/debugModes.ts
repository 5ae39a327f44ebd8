import { isAtLeast } from '@/shell/versions'
import { debugModeLists } from '@/msp/board/debugModeLists'

export type DebugListVersion = keyof typeof debugModeLists

type ApiVersion = string | null | undefined

const listVersions = Object.keys(debugModeLists) as DebugListVersion[]

/** Names under which the firmware has carried a mode, each to the one that the tables use. */
const debugModeAliases = new Map([
  ['D_MIN', 'D_MAX'],
  ['DUAL_GYRO_RAW', 'MULTI_GYRO_RAW'],
  ['DUAL_GYRO_DIFF', 'MULTI_GYRO_DIFF'],
  ['DUAL_GYRO_SCALED', 'MULTI_GYRO_SCALED'],
  ['FF_INTERPOLATED', 'FEEDFORWARD'],
  ['FF_LIMIT', 'FEEDFORWARD_LIMIT'],
])

/**
 * The newest of `versions` (oldest first) that an API version has reached; none when it is missing,
 * older than all, or not three plain numbers.
 */
export function newestReached<V extends string>(versions: V[], apiVersion: ApiVersion) {
  if (!/^\d+\.\d+\.\d+$/.test(apiVersion ?? '')) return undefined
  return versions.findLast((version) => isAtLeast(apiVersion, version))
}

export const debugModeListVersion = (apiVersion?: ApiVersion): DebugListVersion =>
  newestReached(listVersions, apiVersion) ?? '1.44.0'

/** The debug modes of a firmware; a name's position is the firmware's number for the mode. */
export const getDebugModeNames = (apiVersion?: ApiVersion): string[] => [
  ...debugModeLists[debugModeListVersion(apiVersion)],
]

export const getDebugModeIndex = (modeName: string, apiVersion?: ApiVersion): number =>
  getDebugModeNames(apiVersion).indexOf(modeName)

/** Every name under which a mode may be filed, its own first. */
function getDebugModeAliasGroup(modeName: string): string[] {
  const target = debugModeAliases.get(modeName) ?? modeName
  const siblings = [...debugModeAliases].filter(([, to]) => to === target).map(([from]) => from)
  return [modeName, target, ...siblings]
}

/** A mode's entry in a table by mode name, under its own name or another that it has had. */
export function pickDebugModeEntry<T>(
  table: Readonly<Record<string, T>> | undefined,
  modeName: string | null | undefined,
): T | undefined {
  const names = modeName ? getDebugModeAliasGroup(modeName) : []
  return names.map((name) => table?.[name]).find((entry) => entry !== undefined)
}
