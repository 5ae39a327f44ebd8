/*
 * Holds the state behind choosing presets: the list of sources, the indexes loaded from the active
 * ones, the filters, the favorites and the presets picked for sending. Changes to sources are
 * read, made and stored again, and a reload turns the active ones into repositories, from which
 * the computed values derive the visible list. Picked presets gather separately until their CLI
 * lines are fetched as one list. Initialize before the first reload, as the sources start out
 * empty; a changed source does not trigger a reload here.
 */
import { defineStore } from 'pinia'
import { computed, reactive, ref, shallowRef } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { useDialog } from '@/shell/dialogs/useDialog'
import { i18n, t } from '@/shell/i18n'
import { getConfig, setConfig } from '@/shell/settings'
import { addFavorite, loadFavorites, removeFavorite, storeFavorites } from './favoritePresets'
import {
  filterChoices,
  listPresets,
  matchingFirmwareVersions,
  noFilters,
  prepareListing,
} from './presetListing'
import {
  newPresetSourceId,
  normalizeActiveSourceIds,
  readSources,
  restoreBackupSource,
  storeSources,
  type PresetSource,
  type SourceChanges,
} from './presetSources'
import { PresetsRepository, type Preset } from './presetsRepository'

/** A preset that is to be applied, with the pilot's choice of its options. */
export interface PickedPreset {
  /** The preset's page; a backup file has none. */
  key?: string
  preset?: Preset
  presetCli: string[]
}

/**
 * Caps what is handed out for display, not what is found: 61 matches show 60 and set
 * hasTooManyResults, while exactly 60 do not.
 */
const mostShown = 60

/** The index says how its presets are written; of another kind, not all may be understood. */
async function confirmIndexVersions(repositories: readonly PresetsRepository[]): Promise<boolean> {
  // The first index of another major version decides, so several of them still lead to one
  // question. The minor version is not compared: 1.7 passes, 2.0 is asked about.
  const other = repositories.find(({ index }) => index.majorVersion !== 1)
  if (!other) return true
  const { majorVersion, minorVersion } = other.index
  const text = i18n.getMessage('presetsVersionMismatch', {
    versionRequired: '1.X',
    versionSource: `${majorVersion}.${minorVersion}`,
  })
  return useDialog().showYesNo(t('presetsWarningDialogTitle'), text, {
    yesText: t('yes'),
    noText: t('no'),
  })
}

/** Where presets come from, which of them are shown, and which are picked. */
export const usePresetsStore = defineStore('presets', () => {
  const sources = ref<PresetSource[]>([])
  const activeSourceIds = ref<string[]>([])
  // Shallow, so only a new array is noticed; changing the list in place would not refresh the
  // listing.
  const repositories = shallowRef<PresetsRepository[]>([])
  const failedRepositoryNames = ref<string[]>([])
  const isLoading = ref(false)
  const hasLoadError = ref(false)
  const backupWarningVisible = ref(true)
  // Stays one and the same object, as the listing and the callers hold on to it. Resets therefore
  // copy fresh values into it.
  const filters = reactive(noFilters())
  const favorites = shallowRef(loadFavorites())
  const pickedPresetList = shallowRef<PickedPreset[]>([])

  const favoriteDates = computed(
    () => new Map(favorites.value.map((entry) => [entry.presetPath, entry.lastPickDate])),
  )
  // A picked backup adds undefined to this set, since it has no key.
  const pickedKeys = computed(() => new Set(pickedPresetList.value.map(({ key }) => key)))
  // Kept apart from the listing so that a changed filter or favorite does not prepare all presets
  // again; that happens only when the repositories are replaced.
  const prepared = computed(() => prepareListing(repositories.value))
  const listed = computed(() => listPresets(prepared.value, filters, favoriteDates.value))

  /** One without an address has nothing to load. */
  const activeSources = computed(() =>
    sources.value.filter(({ id, url }) => url.trim() && activeSourceIds.value.includes(id)),
  )

  /** The newest reload; what an older one still hears counts for nothing. */
  let latest = 0

  async function reloadRepositories(): Promise<void> {
    // If a second call starts while the first still loads, latest is 2 and the first returns at
    // its next check, leaving alone the state that the second has reset.
    const own = ++latest
    Object.assign(filters, noFilters())
    pickedPresetList.value = []
    repositories.value = []
    failedRepositoryNames.value = []
    hasLoadError.value = false
    isLoading.value = true
    // Collected locally, so that a superseded reload cannot add its names to those of the newer
    // one.
    const failed: string[] = []
    const loaded = await Promise.all(
      activeSources.value.map(async (source) => {
        // Each source catches its own failure and gives an empty array, which flat() drops below.
        // Otherwise one unreadable source would reject Promise.all and lose the others, too.
        try {
          return [await PresetsRepository.load(source)]
        } catch (error) {
          console.warn(`The presets of "${source.name}" cannot be read:`, error)
          failed.push(source.name)
          return []
        }
      }),
    )
    if (own !== latest) return
    const whole = loaded.flat()
    failedRepositoryNames.value = failed
    const isWanted = await confirmIndexVersions(whole)
    // The question may stay open for long, and another reload may have started meanwhile.
    if (own !== latest) return
    isLoading.value = false
    hasLoadError.value = !isWanted
    // A refusal leaves the repositories empty and shows as a load error. Sources that merely
    // failed to load are told by failedRepositoryNames instead.
    if (!isWanted) return
    repositories.value = whole
    const { flightControllerVersion } = useFlightControllerStore().config
    // Preselects the versions that fit the board. This has to follow the loading, because the
    // choices come from the loaded presets.
    filters.firmwareVersions = matchingFirmwareVersions(
      filterChoices(whole).firmwareVersions,
      flightControllerVersion,
    )
  }

  /** Before each change, for another window may have changed them, too. */
  const readAnew = () =>
    ({ sources: sources.value, activeSourceIds: activeSourceIds.value } = readSources())

  // The last step of each change to the sources. Active ids are put in the order of the list and
  // lose those without a source: with sources a, b, c and active c, a, normalizing gets a, c; once
  // a is deleted, it gets c.
  function keepSources(changed: PresetSource[], active: readonly string[] = activeSourceIds.value) {
    sources.value = changed
    // In the order of the list.
    const ids = changed.map(({ id }) => id).filter((id) => active.includes(id))
    activeSourceIds.value = normalizeActiveSourceIds(ids, changed)
    storeSources(changed, activeSourceIds.value)
  }

  function keepFavorites(changed: ReturnType<typeof loadFavorites>) {
    favorites.value = changed
    storeFavorites(changed)
  }

  return {
    sources,
    activeSourceIds,
    repositories,
    isLoading,
    hasLoadError,
    backupWarningVisible,
    filters,
    pickedPresetList,
    favoriteDates,
    pickedKeys,
    failedRepositoryNames,
    filterOptions: computed(() => filterChoices(repositories.value)),
    visiblePresetEntries: computed(() => listed.value.slice(0, mostShown)),
    hasTooManyResults: computed(() => listed.value.length > mostShown),
    hasNoResults: computed(() => repositories.value.length > 0 && listed.value.length === 0),
    hasNoSource: computed(() => activeSources.value.length === 0),
    isThirdPartyActive: computed(() =>
      sources.value.some(({ id, official }) => !official && activeSourceIds.value.includes(id)),
    ),

    initialize() {
      favorites.value = loadFavorites()
      Object.assign(filters, noFilters())
      restoreBackupSource()
      // Comes after restoreBackupSource, so that whatever that changes in the stored sources is
      // seen here.
      readAnew()
      backupWarningVisible.value = Boolean(
        getConfig('showPresetsWarningBackup', true).showPresetsWarningBackup,
      )
    },
    reloadRepositories,
    hideBackupWarning() {
      backupWarningVisible.value = false
      setConfig({ showPresetsWarningBackup: false })
    },

    addSource() {
      const name = t('presetsSourcesDialogDefaultSourceName')
      const id = newPresetSourceId()
      readAnew()
      // The new id is not added to the active ones here, and without an address activeSources
      // would leave it out anyway.
      keepSources([...sources.value, { id, name, url: '', gitHubBranch: '', official: false }])
    },
    updateSource(id: string, { name, url, gitHubBranch = '' }: SourceChanges) {
      readAnew()
      // Official sources stay as they are, and an unknown id changes none. A branch that is left
      // out is stored as an empty string, which clears an earlier one.
      keepSources(
        sources.value.map((source) =>
          source.id === id && !source.official ? { ...source, name, url, gitHubBranch } : source,
        ),
      )
    },
    deleteSource(id: string) {
      readAnew()
      keepSources(sources.value.filter((source) => source.official || source.id !== id))
    },
    setSourceActive(id: string, active: boolean) {
      readAnew()
      // Taken out before it is added, so activating a source twice leaves one entry. Its place at
      // the end does not matter, as keepSources sorts by the list.
      const others = activeSourceIds.value.filter((other) => other !== id)
      keepSources(sources.value, active ? [...others, id] : others)
    },

    toggleFavorite(key: string) {
      // What this window shows decides between adding and removing, but the change is made to
      // freshly loaded favorites, so that it does not overwrite them with an old list.
      const change = favoriteDates.value.has(key) ? removeFavorite : addFavorite
      keepFavorites(change(loadFavorites(), key))
    },
    markPickedPresetsAsFavorites() {
      // Backups have no key and drop out here.
      const keys = pickedPresetList.value.flatMap(({ key }) => key ?? [])
      keepFavorites(keys.reduce((list, key) => addFavorite(list, key), loadFavorites()))
    },

    /** One that is picked already keeps its place. */
    appendPickedPreset(picked: PickedPreset) {
      const list = pickedPresetList.value
      // Backups are never matched, so each is appended. With a, b, c picked, picking b again puts
      // the new choice at index 1, and the lines are still sent in the order a, b, c.
      const place = picked.key ? list.findIndex(({ key }) => key === picked.key) : -1
      pickedPresetList.value = place === -1 ? [...list, picked] : list.with(place, picked)
    },
    /** Backups are not shown among the presets: one that was not applied must not wait there. */
    dropPickedBackups: () =>
      (pickedPresetList.value = pickedPresetList.value.filter(({ key }) => key)),
    clearPickedPresets: () => (pickedPresetList.value = []),
    getPickedPresetsCli: () =>
      pickedPresetList.value
        .flatMap(({ presetCli }) => presetCli)
        .filter((line) => line.trim() !== ''),
  }
})
