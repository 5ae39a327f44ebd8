import type { Beeper } from '@/msp/board/beeperSet'
import type { Feature } from '@/msp/board/featureSet'
import type { SearchEntry } from './settingsSearchIndex'

/** A setting as the search shows it. */
export interface ShownEntry extends SearchEntry {
  label: string
  tabLabel: string
  sectionLabel: string
}

/** The mark of a row that the configuration tab makes from the board's features and beepers. */
export const configurationDynamicSearchId = (sectionKey: string, labelKey: string) =>
  ['configuration', sectionKey, labelKey, 'dynamic'].join(':')

const configurationSearchEntry = (
  labelKey: SearchEntry['labelKey'],
  sectionKey: NonNullable<SearchEntry['sectionKey']>,
): SearchEntry => ({
  tab: 'configuration',
  searchId: configurationDynamicSearchId(sectionKey, labelKey),
  labelKey,
  sectionKey,
})

/** What the board at hand adds to the settings that every board has. */
export const buildConfigurationSearchEntries = ({
  features = [],
  dshotConditions = [],
  beepers = [],
}: {
  features?: Feature[]
  dshotConditions?: Beeper[]
  beepers?: Beeper[]
}): SearchEntry[] => [
  ...features
    .filter(({ mode, group }) => mode !== 'select' && group === 'other')
    .map(({ name }) => configurationSearchEntry(`feature${name}`, 'configurationFeatures')),
  ...dshotConditions.map(({ name }) =>
    configurationSearchEntry(`beeper${name}`, 'configurationDshotBeeper'),
  ),
  ...beepers
    .filter(({ visible }) => visible)
    .map(({ name }) => configurationSearchEntry(`beeper${name}`, 'configurationBeeper')),
]

export const filterSearchEntries = <E extends SearchEntry>(
  entries: readonly E[],
  allowedTabs: ReadonlySet<string>,
  expertMode: boolean,
): E[] => entries.filter(({ tab, expert }) => allowedTabs.has(tab) && (expertMode || !expert))

/** How well an entry fits, 0 being best; -1 when it does not. */
function score(entry: ShownEntry, query: string): number {
  const label = entry.label.toLowerCase()
  const section = entry.sectionLabel.toLowerCase()
  const tab = entry.tabLabel.toLowerCase()
  return [
    label === query,
    label.startsWith(query),
    label.includes(query),
    section.startsWith(query),
    section.includes(query),
    tab.startsWith(query),
    tab.includes(query),
    entry.labelKey.toLowerCase().includes(query),
    entry.tab.toLowerCase().includes(query),
  ].indexOf(true)
}

const { compare } = new Intl.Collator()

/** The entries that fit what the pilot has typed, the best first. */
export function rankSearchEntries<E extends ShownEntry>(
  entries: readonly E[],
  query: string,
  limit = 30,
): (E & { matchScore: number })[] {
  const wanted = query.trim().toLowerCase()
  if (!wanted) return []
  return entries
    .map((entry) => ({ ...entry, matchScore: score(entry, wanted) }))
    .filter(({ matchScore }) => matchScore >= 0)
    .sort((a, b) => a.matchScore - b.matchScore || compare(a.label, b.label))
    .slice(0, limit)
}
