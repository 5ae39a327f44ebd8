/*
 * Keeps the places that presets come from, and which of them are active, in the settings. What
 * readSources finds is checked first: the official source is put in front, the other entries are
 * made whole, and unknown choices fall away. The settings hold the active ones as places in the
 * list while callers use ids, so reading and storing translate between the two.
 * restoreBackupSource changes the settings only, so it must run before readSources to show in its
 * result.
 */
import { addresses } from '@/shell/addresses'
import { getConfig, removeConfig, setConfig } from '@/shell/settings'
import { fieldsOf, listOf, textOf } from '@/shell/unknown'

/** Where presets come from: a folder of the web, or a page of a repository on GitHub. */
export interface PresetSource {
  id: string
  name: string
  url: string
  /** Empty for a plain folder. */
  gitHubBranch: string
  official: boolean
}
export type SourceChanges = Pick<PresetSource, 'name' | 'url'> & { gitHubBranch?: string }

const officialPresetSource = (): PresetSource => ({
  id: 'presets-official-source',
  name: 'Dravolinex Official Presets',
  url: addresses.firmwarePresets,
  gitHubBranch: '',
  official: true,
})
const backupPresetSource = (): PresetSource => ({
  id: 'presets-backup-source',
  name: 'Dravolinex Presets - GitHub BACKUP',
  url: addresses.firmwarePresetsBackup,
  gitHubBranch: 'backup',
  official: false,
})

let idCount = 0
/**
 * The count tells apart two ids made within the same millisecond.
 */
export const newPresetSourceId = () =>
  `presets-source-${Date.now().toString(36)}-${(++idCount).toString(36)}`

/**
 * The slash at the end keeps out a host that merely begins like this one.
 */
export const isUrlGithubRepo = (url = '') =>
  url.trim().toLowerCase().startsWith(`${addresses.gitHub.toLowerCase()}/`)
export const containsBranchName = (url = '') => url.includes('/tree/')

/** The branch that the address of a page names. */
export function getBranchName(url = ''): string | undefined {
  if (!url.startsWith(`${addresses.gitHub}/`)) return undefined
  const [, , tree, branch] = url.slice(addresses.gitHub.length + 1).split('/')
  return tree === 'tree' ? branch : undefined
}

/**
 * Nothing or an empty list gives the official source and the backup. A stored list of one gives
 * the official source alone, so a deleted backup stays deleted.
 */
export function normalizePresetSources(stored: unknown): PresetSource[] {
  const own = listOf(stored)
    .map(fieldsOf)
    .map(({ id, name, url, gitHubBranch }, place) => ({
      // The same each time that it is read.
      id: textOf(id) || `presets-source-${place}`,
      name: textOf(name),
      url: textOf(url),
      gitHubBranch: textOf(gitHubBranch),
      official: false,
    }))
  // The first is always the official one, whatever was stored there.
  return [officialPresetSource(), ...(own.length > 0 ? own.slice(1) : [backupPresetSource()])]
}

export function normalizeActiveSourceIndexes(stored: unknown, length: number): number[] {
  const kept = (Array.isArray(stored) ? stored : []).filter(
    (index): index is number => Number.isInteger(index) && index >= 0 && index < length,
  )
  return kept.length > 0 ? kept : [0]
}

export function normalizeActiveSourceIds(
  ids: readonly string[],
  sources: readonly PresetSource[],
): string[] {
  const known = ids.filter((id) => sources.some((source) => source.id === id))
  return known.length > 0 ? known : sources.slice(0, 1).map(({ id }) => id)
}

/** Brings the backup source back that a pilot has deleted, unless he has another one. */
export function restoreBackupSource(): void {
  const { PresetSources: stored } = getConfig('PresetSources')
  // With the key gone, the next read falls back to the two defaults.
  if (Array.isArray(stored) && stored.length === 1) removeConfig('PresetSources')
}

export function readSources() {
  const stored = getConfig(['PresetSources', 'PresetSourcesActiveIndexes'])
  const sources = normalizePresetSources(stored.PresetSources)
  const indexes = normalizeActiveSourceIndexes(stored.PresetSourcesActiveIndexes, sources.length)
  const ids = indexes.flatMap((index) => sources[index]?.id ?? [])
  return { sources, activeSourceIds: normalizeActiveSourceIds(ids, sources) }
}

export function storeSources(sources: PresetSource[], activeSourceIds: readonly string[]): void {
  // An id that is not in the list gives -1, which must not be stored; with none left, the next
  // read activates the first source.
  const indexes = activeSourceIds.map((id) => sources.findIndex((source) => source.id === id))
  setConfig({
    PresetSources: sources,
    PresetSourcesActiveIndexes: indexes.filter((index) => index >= 0),
  })
}
