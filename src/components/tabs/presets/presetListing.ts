import { toSemantic } from '@/shell/versions'
import type { PresetEntry, PresetsRepository } from './presetsRepository'

export interface PresetFilters {
  categories: string[]
  keywords: string[]
  authors: string[]
  firmwareVersions: string[]
  status: string[]
  searchString: string
}
export type FilterList = Exclude<keyof PresetFilters, 'searchString'>

export const noFilters = (): PresetFilters => ({
  categories: [],
  keywords: [],
  authors: [],
  firmwareVersions: [],
  status: [],
  searchString: '',
})

/** Letters count as the same without their case and accents. */
const { compare } = new Intl.Collator(undefined, { sensitivity: 'base' })

const uniqueSortedValues = (lists: string[][]) => [...new Set(lists.flat())].sort(compare)

export function filterChoices(repositories: readonly PresetsRepository[]) {
  const indexes = repositories.map(({ index }) => index)
  const values = (name: keyof (typeof indexes)[number]['uniqueValues']) =>
    uniqueSortedValues(indexes.map(({ uniqueValues }) => uniqueValues[name]))
  return {
    categories: values('category'),
    keywords: values('keywords'),
    authors: values('author'),
    firmwareVersions: values('firmware_version'),
    status: uniqueSortedValues(indexes.map(({ statuses }) => statuses)),
  }
}

/** Whether a preset for one version of the firmware suits another: 4.5 suits 4.5.2, but not 4.50. */
export function isVersionFor(presetVersion: string, boardVersion: string): boolean {
  const version = toSemantic(presetVersion)
  const own = toSemantic(boardVersion)
  return version !== '' && own.startsWith(version) && !/^\d/.test(own.slice(version.length))
}

export const matchingFirmwareVersions = (versions: string[], boardVersion: string) =>
  versions.filter((version) => isVersionFor(version, boardVersion))

/** Inches are written as a quote or as two apostrophes. */
const searchable = (text: string) => text.toLowerCase().replace("''", '"')

export interface ListedPreset {
  /** The preset's page. */
  key: string
  preset: PresetEntry
  repository: PresetsRepository
  text: string
  /** For the order: text comparison is slow. */
  rank: number
}

/** Every preset with what the search looks through, made once for each load. */
export function prepareListing(repositories: readonly PresetsRepository[]): ListedPreset[] {
  const all = repositories.flatMap((repository) =>
    repository.index.presets.map((preset) => {
      const { description, keywords, title, author, firmware_version, category } = preset
      const parts = [
        description,
        keywords.join(' '),
        title,
        author,
        firmware_version.join(' '),
        category,
      ]
      const key = repository.getPresetOnlineLink(preset)
      return { key, preset, repository, text: searchable(parts.join('\n')), rank: 0 }
    }),
  )
  const ordered = all.toSorted(
    (a, b) => b.preset.priority - a.preset.priority || compare(a.preset.title, b.preset.title),
  )
  ordered.forEach((entry, rank) => (entry.rank = rank))
  return all
}

/** The presets that pass the filters: favourites first, the last picked before the others. */
export function listPresets(
  all: readonly ListedPreset[],
  filters: PresetFilters,
  favoriteDates: ReadonlyMap<string, number>,
): ListedPreset[] {
  const words = searchable(filters.searchString.trim()).split(' ')
  const authors = filters.authors.map((author) => author.toLowerCase())
  const allows = (chosen: readonly string[], values: readonly string[]) =>
    chosen.length === 0 || values.some((value) => chosen.includes(value))
  const taken = new Set<string>()
  const listed = all.filter(({ key, preset, text }) => {
    const passes =
      !preset.hidden &&
      allows(filters.status, [preset.status]) &&
      allows(filters.categories, [preset.category]) &&
      allows(filters.keywords, preset.keywords) &&
      allows(authors, [preset.author.toLowerCase()]) &&
      allows(filters.firmwareVersions, preset.firmware_version) &&
      words.every((word) => text.includes(word))
    // Only what is shown hides its copy in another repository.
    const identity = preset.hash ?? key
    if (!passes || taken.has(identity)) return false
    taken.add(identity)
    return true
  })
  const dateOf = ({ key }: ListedPreset) => favoriteDates.get(key) ?? 0
  return listed.sort((a, b) => dateOf(b) - dateOf(a) || a.rank - b.rank)
}
