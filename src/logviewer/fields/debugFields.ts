import type { DebugFieldAnnotation } from './debugAnnotations'
import { debugFieldEnums, debugFieldMetadata } from './debugFieldMetadata'
import { getDebugModeNames, newestReached, pickDebugModeEntry } from './debugModes'
import { debugUnits, type UnitConversion } from './debugUnits'
import { setBitNames } from './flags'

/** What is known of one debug field, from the log's header or from the firmware's tables. */
export interface DebugFieldInfo extends DebugFieldAnnotation {
  /** Names by value. */
  values?: readonly string[]
}

type FieldInfos = Readonly<Record<number, DebugFieldInfo | undefined>>

/** What identifies a debug field's meaning, besides its name. */
export interface DebugLookup {
  apiVersion?: string | null
  modeName?: string | null
  /** The log's own annotations by field number. */
  headerFields?: FieldInfos | null
}

/** How one log's debug fields are to be read. */
export interface DebugContext extends DebugLookup {
  modeIndex?: number
  /** The mode's name by its number. */
  tableName?: string
  modeNameSource: 'header' | 'table'
}

/** The header settings that describe a log's debug fields. */
interface DebugSettings {
  apiVersion?: string | null
  debug_mode?: number | null
  debug_mode_name?: string | null
  debugFields?: FieldInfos | null
}

interface DebugFieldConverter extends UnitConversion {
  values?: readonly string[]
  flags?: readonly (string | null)[]
  suffix: string
  decimals: number
}

type DebugFieldRange =
  { range: { min: number; max: number } } | { dynamic: 'gyro' | 'acc' } | { fit: string[] }

const metadataVersions = Object.keys(debugFieldMetadata)
const contexts = new WeakMap<DebugSettings, DebugContext>()

function makeDebugContext(settings: DebugSettings): DebugContext {
  const modeIndex = settings.debug_mode ?? undefined
  const tableName =
    modeIndex === undefined ? undefined : getDebugModeNames(settings.apiVersion)[modeIndex]
  return {
    apiVersion: settings.apiVersion,
    modeIndex,
    tableName,
    modeName: settings.debug_mode_name ?? tableName,
    modeNameSource: settings.debug_mode_name ? 'header' : 'table',
    headerFields: settings.debugFields,
  }
}

/** The context of a log's header settings, made once for each settings object. */
export function getDebugContext(settings?: DebugSettings | null): DebugContext {
  if (!settings) return makeDebugContext({})
  const context = contexts.get(settings) ?? makeDebugContext(settings)
  contexts.set(settings, context)
  return context
}

/** A mode name that the record carries wins over the one given. */
export const makeDebugLookup = (
  record: DebugLookup | null | undefined,
  modeName: string | null | undefined,
): DebugLookup => ({
  apiVersion: record?.apiVersion,
  modeName: record?.modeName ?? modeName,
  headerFields: record?.headerFields,
})

export const debugMetadataVersion = (apiVersion: string | null | undefined) =>
  newestReached(metadataVersions, apiVersion)

function getDebugEnumValues(
  enumTag: string | undefined,
  apiVersion: string | null | undefined,
): readonly string[] | undefined {
  const version = debugMetadataVersion(apiVersion)
  return version && enumTag ? debugFieldEnums[version]?.get(enumTag) : undefined
}

/** The tables' entries of a mode, by field number. */
const getDebugModeMetadata = ({ apiVersion, modeName }: DebugLookup): FieldInfos | undefined =>
  pickDebugModeEntry(debugFieldMetadata[debugMetadataVersion(apiVersion) ?? ''], modeName)

export function getDebugFieldInfo(
  fieldName: string,
  lookup: DebugLookup,
): DebugFieldInfo | undefined {
  const [, digit] = /^debug\[([0-7])\]$/.exec(fieldName) ?? []
  if (digit === undefined) return undefined
  const annotation = lookup.headerFields?.[Number(digit)]
  if (!annotation) return getDebugModeMetadata(lookup)?.[Number(digit)]
  if (!annotation.enumTag) return annotation
  return { ...annotation, values: getDebugEnumValues(annotation.enumTag, lookup.apiVersion) }
}

const unchanged: UnitConversion = { toDisplay: (raw) => raw, toRaw: (display) => display }

function decimalsForScale(scale: number): number {
  const places = Math.round(-Math.log10(Math.abs(scale)))
  return Math.min(Math.max(places, 0), 3)
}

/** How a debug field's values are shown and entered; nothing when the field is not described. */
export function getDebugFieldConverter(
  fieldName: string,
  lookup: DebugLookup,
): DebugFieldConverter | undefined {
  const info = getDebugFieldInfo(fieldName, lookup)
  if (!info) return undefined
  const unit = info.unit ? debugUnits[info.unit] : undefined
  const scale = info.scale * (unit?.factor ?? 1)
  const conversion = unit?.conversion ?? unchanged
  return {
    values: info.values,
    flags: info.flags,
    suffix: unit?.suffix ?? '',
    decimals: unit?.decimals ?? decimalsForScale(scale),
    toDisplay: (raw, context) => conversion.toDisplay(raw * scale, context),
    toRaw: (display, context) => conversion.toRaw(display, context) / scale,
  }
}

/** The names of the set bits among the 16 that a debug value has. */
export const formatDebugFlags = (value: number, flags: readonly (string | null)[]): string =>
  setBitNames(value & 0xffff, flags).join(' | ') || 'none'

/** The fields of the same mode that share a field's unit and scale, and so its graph range. */
function getDebugFitGroup(fieldName: string, lookup: DebugLookup): string[] {
  const info = getDebugFieldInfo(fieldName, lookup)
  if (!info?.unit) return [fieldName]
  const described = { ...getDebugModeMetadata(lookup), ...lookup.headerFields }
  return Object.entries(described)
    .filter(([, other]) => other?.unit === info.unit && other.scale === info.scale)
    .map(([index]) => `debug[${index}]`)
}

/** A debug field's default graph range: fixed, from the log's rates, or fitted to some fields. */
export function getDebugFieldRange(
  fieldName: string,
  lookup: DebugLookup,
): DebugFieldRange | undefined {
  const info = getDebugFieldInfo(fieldName, lookup)
  if (!info) return undefined
  if (info.values) return { range: { min: 0, max: Math.max(1, info.values.length - 1) } }
  if (info.flags) return { range: { min: 0, max: 2 ** info.flags.length - 1 } }
  const range = info.unit ? debugUnits[info.unit].range : undefined
  if (typeof range === 'string') return { dynamic: range }
  return range ? { range } : { fit: getDebugFitGroup(fieldName, lookup) }
}
