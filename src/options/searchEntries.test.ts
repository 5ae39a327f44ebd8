// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { BeeperSet, dshotBeaconNames } from '@/msp/board/beeperSet'
import { FeatureSet } from '@/msp/board/featureSet'
import { i18n } from '@/shell/i18n'
import { tabDefinitions, openedTab } from '@/shell/tabs/registry'
import {
  buildConfigurationSearchEntries,
  filterSearchEntries,
  rankSearchEntries,
} from './searchEntries'
import type { ShownEntry } from './searchEntries'
import { settingsSearchIndex } from './settingsSearchIndex'
import { showSearchEntry } from './showSearchEntry'

/**
 * The default key and tab contain neither `gps` nor `motor`, so an entry is found only by the
 * words that a test gives it.
 */
const entry = (words: Partial<ShownEntry>): ShownEntry => ({
  tab: 'power',
  searchId: '',
  labelKey: 'craftName',
  sectionKey: null,
  label: '',
  tabLabel: '',
  sectionLabel: '',
  ...words,
})

it('puts the closest match first, and equal ones in the order of the alphabet', () => {
  const entries = [
    entry({ searchId: 'tab key', tab: 'gps' }),
    entry({ searchId: 'label key', labelKey: 'gpsSerialPort', tab: 'gps' }),
    entry({ searchId: 'in tab', tabLabel: 'The GPS' }),
    entry({ searchId: 'tab', tabLabel: 'GPS tab' }),
    entry({ searchId: 'in section', sectionLabel: 'The GPS' }),
    entry({ searchId: 'section', sectionLabel: 'GPS section', tabLabel: 'GPS' }),
    entry({ searchId: 'inside z', label: 'z GPS' }),
    entry({ searchId: 'inside a', label: 'a GPS' }),
    entry({ searchId: 'inside É', label: 'É GPS' }),
    entry({ searchId: 'start', label: 'GPS rescue' }),
    entry({ searchId: 'equal', label: 'gps' }),
    entry({ searchId: 'nothing', label: 'G P S' }),
  ]
  const found = (query: string) => rankSearchEntries(entries, query).map((one) => one.searchId)
  // The three labels that merely contain the word tie, and the collator puts É between a and z,
  // where a comparison by character code would put it last. `section` also has a matching tab
  // label, but the better of its two places counts.
  expect(found('  GpS ')).toEqual([
    ...['equal', 'start', 'inside a', 'inside É', 'inside z', 'section', 'in section', 'tab'],
    ...['in tab', 'label key', 'tab key'],
  ])
  // Every label starts with an empty text, so a blank query has to be stopped before the scoring.
  expect(found('   ')).toEqual([])
})

it('gives no more than thirty', () => {
  const many = Array.from({ length: 40 }, (_, i) => entry({ label: `Motor ${i}` }))
  expect(rankSearchEntries(many, 'motor')).toHaveLength(30)
})

it('knows every setting by an id of its own, in a tab that exists', () => {
  const ids = settingsSearchIndex.map(({ searchId }) => searchId)
  expect(new Set(ids).size).toBe(ids.length)
  const tabs = new Set(tabDefinitions.map(openedTab))
  // Compares the offending entries with an empty list, so that a failure prints them.
  expect(settingsSearchIndex.filter(({ tab }) => !tabs.has(tab))).toEqual([])
  // A tab without parts leaves its second place empty, hence the two colons after `vtx`.
  expect(ids).toEqual(
    expect.arrayContaining(['pid_tuning:filter:pidTuningGyroLowpass:1', 'vtx::vtxPower:1']),
  )
})

it('offers expert settings to experts only', () => {
  const entries = [entry({ label: 'For all' }), entry({ label: 'For experts', expert: true })]
  const offered = (expert: boolean) =>
    filterSearchEntries([...entries, entry({ tab: 'gps' })], new Set(['power']), expert)
  // The entry in `gps` is missing from both results, because expert mode does not open a tab that
  // is not allowed.
  expect([offered(false), offered(true)]).toEqual([entries.slice(0, 1), entries])
})

it('adds what the board has: its other features and its beepers, one of them in two boxes', () => {
  const entries = buildConfigurationSearchEntries({
    features: new FeatureSet({ apiVersion: '1.46.0', buildOptions: [] }).features,
    dshotConditions: new BeeperSet(dshotBeaconNames).items,
    beepers: new BeeperSet().items,
  })
  const ids = entries.map(({ searchId }) => searchId)
  // RX_LOST stands in both beeper boxes. The section in the id is what keeps the two rows apart.
  expect(ids).toEqual(
    expect.arrayContaining([
      'configuration:configurationFeatures:featureAIRMODE:dynamic',
      'configuration:configurationDshotBeeper:beeperRX_LOST:dynamic',
      'configuration:configurationBeeper:beeperRX_LOST:dynamic',
    ]),
  )
  // Joined into one text, so that a single pattern covers all ids.
  expect(ids.join()).not.toMatch(/MULTI_BEEPS|featureRX_SERIAL|featureGPS/)
  expect(buildConfigurationSearchEntries({})).toEqual([])
})

it('shows words, not markup', () => {
  // The texts are replaced before `shown` runs, as `showSearchEntry` makes the words from the keys
  // at the time of the call.
  i18n.addResources({
    featureESC_SENSOR: 'Telemetry &amp; more <b>over a wire</b>',
    telemetryInstanceTitle: 'Telemetry output {{1}}',
  })
  const shown = (labelKey: string) => {
    const found = settingsSearchIndex.find((one) => one.labelKey === labelKey)
    return found && showSearchEntry(found)
  }
  // The entity becomes its character, and the tags go while the words between them stay.
  expect(shown('featureESC_SENSOR')?.label).toBe('Telemetry & more over a wire')
  // The entry has no number for the title, so the placeholder and the space before it must vanish.
  expect(shown('telemetryInstanceBaud')?.sectionLabel).toBe('Telemetry output')
})
