// @vitest-environment jsdom
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { setConfig } from '@/shell/settings'
import { addFavorite, loadFavorites, type FavoritePreset } from './favoritePresets'
import { settings } from '../../../../test/services/presets'
import { isVersionFor } from './presetListing'
import { chooseOptions, PresetParser } from './presetParser'
import { normalizeActiveSourceIndexes, readSources } from './presetSources'
import { PresetsRepository, rootsOf } from './presetsRepository'
import { usePresetsStore } from './presetsStore'

// What follows the match decides: 2025.1 is followed by a 2 in 2025.12.0, so that is another
// version, while 4.5 is followed by a dot in 4.5.2. An empty version suits no board, although
// every text begins with it.
test.each([
  ['4.5', '4.5.2', true],
  ['2025.1', '2025.12.0', false],
  ['2025.12', '2025.12.0', true],
  ['2026.6', '2026.06.1', true],
  ['4.5', '4.50.1', false],
  ['', '4.5.2', false],
])('a preset for %s suits a board with %s: %s', (version, board, suits) => {
  expect(isVersionFor(version, board)).toBe(suits)
})

const idsOf = (sources: { id: string }[]) =>
  sources.map(({ id }) => id.replace(/presets-|-source/g, ''))

// The third row stores a single entry, which normalizePresetSources alone would turn into just the
// official source. The backup returns because a list of one is forgotten, as restoreBackupSource
// does.
test.each([
  ['nothing', undefined, ['official', 'backup']],
  ['an empty list', [], ['official', 'backup']],
  ['another one in the first place', [{ id: 'x', name: 'Own' }], ['official', 'backup']],
  ['one beside the official', [{ id: 'o' }, { id: 'x', name: 'Own' }], ['official', 'x']],
])('where %s is stored, the official source comes first', (_, stored, expected) => {
  setConfig({ PresetSources: stored })
  const presets = usePresetsStore(createPinia())
  presets.initialize()
  expect(idsOf(presets.sources)).toEqual(expected)
})

test('the backup source, once deleted, comes back with the next visit, not with the next click', () => {
  setConfig({ PresetSources: undefined })
  const presets = usePresetsStore(createPinia())
  presets.initialize()
  presets.deleteSource('presets-backup-source')
  presets.setSourceActive('presets-official-source', true)
  expect(idsOf(presets.sources)).toEqual(['official'])
  // The next visit: the stored list of one is dropped and the defaults apply again.
  presets.initialize()
  presets.setSourceActive('presets-backup-source', true)
  expect(presets.activeSourceIds).toContain('presets-backup-source')
})

test('a stored choice of sources that are gone gives the official one', () => {
  // 7 lies beyond three sources, 'a' is no number and -1 is below zero, so the first place is all
  // that remains.
  expect(normalizeActiveSourceIndexes([7, 'a', -1], 3)).toEqual([0])
  expect(normalizeActiveSourceIndexes([2, 0], 3)).toEqual([2, 0])
})

test('files on GitHub lie elsewhere than their pages', () => {
  // The slashes around the branch are dropped and one is added after the address, so none is
  // doubled or missing.
  expect(rootsOf({ url: 'https://github.com/wren/Presets', gitHubBranch: '/dev/' })).toEqual({
    raw: 'https://raw.githubusercontent.com/wren/Presets/dev/',
    online: 'https://github.com/wren/Presets/blob/dev/',
  })
  expect(rootsOf({ url: ' https://a.example/p ', gitHubBranch: '' }).raw).toBe(
    'https://a.example/p/',
  )
})

test('a source is read no further than its index may be long', async () => {
  const cancel = vi.fn()
  // The stream has no end: each pull adds 1 MiB, so only the limit can stop the reading.
  const pull = vi.fn((stream: ReadableStreamDefaultController) =>
    stream.enqueue(new Uint8Array(2 ** 20).fill(32)),
  )
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(
    new Response(new ReadableStream({ pull, cancel })),
  )
  const source = { id: 'a', name: 'A', url: 'https://a.example', gitHubBranch: '', official: false }
  await expect(PresetsRepository.load(source)).rejects.toThrow('larger than 8 MiB')
  expect(cancel).toHaveBeenCalledOnce()
  // Eight chunks are exactly the limit and pass; the ninth exceeds it. The stream may fill its
  // queue ahead of the reader, hence the room above nine.
  expect(pull.mock.calls.length).toBeLessThan(12)
})

test('a preset brings in no more warnings than anybody would read', async () => {
  // Each such line adds a path, even the same one again, and 201 are one more than limits.files
  // allows.
  const warnings = '#$ INCLUDE_WARNING: warning.txt\n'
  const index = JSON.stringify({ settings, presets: [{ fullPath: 'preset.txt' }] })
  const fetched = vi
    .spyOn(globalThis, 'fetch')
    .mockImplementation(
      async (address) =>
        new Response(String(address).endsWith('json') ? index : warnings.repeat(201)),
    )
  const source = { id: 'a', name: 'A', url: 'https://a.example', gitHubBranch: '', official: false }
  const repository = await PresetsRepository.load(source)
  const [preset] = repository.index.presets
  await expect(preset && repository.loadPreset(preset)).rejects.toThrow('too many warnings')
  // The index and the preset take two fetches; the refusal must come before any warning is
  // fetched.
  expect(fetched.mock.calls.length).toBeLessThan(10)
})

test('a window changes one source or favourite, and none of those that another has changed', () => {
  const source = (id: string, name = id) => ({ id, name, url: `https://${name}`, gitHubBranch: '' })
  // The last one is from before they had ids.
  setConfig({ PresetSources: [source('official'), source('a'), source('', 'old')] })
  const presets = usePresetsStore(createPinia())
  presets.initialize()
  // An entry without an id is known by its place, here presets-source-2, so it must stay third in
  // the list stored next.
  const old = presets.sources[2]?.id ?? ''
  setConfig({
    PresetSources: [source('official'), source('a', 'club'), source('', 'old'), source('b')],
    FavoritePresetsList: [{ presetPath: 'x', lastPickDate: 1 }],
  })
  presets.updateSource(old, { name: 'new', url: 'https://new' })
  presets.setSourceActive('a', true)
  presets.toggleFavorite('y')
  const { sources } = readSources()
  expect(sources.slice(1).map(({ name }) => name)).toEqual(['club', 'new', 'b'])
  expect(loadFavorites().map(({ presetPath }) => presetPath)).toEqual(['x', 'y'])
})

test('the favourite not picked for the longest time makes room for a 52nd', () => {
  const many = Array.from({ length: 52 }, (_, i) => `preset${i}`)
  // The dates run from 1 to 52, so preset0 is the oldest and falls out when the last one is added.
  const list = many.reduce((list: FavoritePreset[], path, i) => addFavorite(list, path, i + 1), [])
  expect(list).toHaveLength(51)
  expect(list[0]?.presetPath).toBe('preset1')
})

test('an option is that of its group, whatever another group calls its own', () => {
  const option = (name: string, command: string) => [
    `#$ OPTION BEGIN (UNCHECKED): ${name}`,
    command,
    '#$ OPTION END',
  ]
  const group = (name: string) => [
    `#$ OPTION_GROUP BEGIN (EXCLUSIVE): ${name}`,
    ...option('Low', `set ${name} = 1`),
    ...option('High', `set ${name} = 2`),
    '#$ OPTION_GROUP END',
  ]
  const lines = [...group('rates'), ...group('filters'), ...option('Low', 'set low = 1')]
  // Those of an included file are chosen by their name alone.
  const included = option('high', 'set included = 1')
  const parser = new PresetParser(settings)
  const { options } = parser.readPresetProperties(lines)
  // 0.0 is Low of rates and 1.1 is High of filters; the Low outside the groups has the id 2 and
  // stays off.
  const chosen = chooseOptions(options, ['0.0', '1.1'])
  // The Low outside the groups is dropped although that of rates is on, since an option at the
  // same level goes first. The included high has no such match, so both groups are asked, and
  // filters has it on.
  expect(parser.removeUncheckedOptions([...lines, ...included], chosen)).toEqual([
    'set rates = 1',
    'set filters = 2',
    'set included = 1',
  ])
})
