import { computed, reactive, ref, watch } from 'vue'
import type { Ref } from 'vue'
import { dropRefusedEntries, hasRefusedEntry } from '@/shell/ui/entries'
import type { BoardProfiles, ProfileKind } from './boardProfiles'
import {
  runIgnoringCancel,
  tellFailure,
  useDirtyTracker,
  useSaveAndReboot,
  useSaveRunner,
} from './saveRoad'
import type { DirtyTracker } from './saveRoad'

/** What is special about a tab that edits settings of the board. */
export interface SettingsOptions<Settings> {
  /** What it loads, for the console. */
  content: string
  /** Reads everything from the board into the store, in order. */
  load: () => Promise<unknown>
  /** Makes the working copy from the store. A tab without one edits the store itself. */
  copy?: () => Settings
  /** What counts as an edit; by default the working copy. */
  edits?: (() => unknown) | DirtyTracker
  /** Asked before anything is sent. `false` ends the save without a word. */
  confirm?: () => boolean | Promise<boolean>
  /** Makes the settings ready to be sent. What it changes counts as saved, too. */
  prepare?: () => unknown
  /** Puts the working copy into the store, then sends it, command by command. */
  send: (settings: Settings) => Promise<unknown>
  /** Makes the board keep it; by default with a restart. */
  keep?: () => Promise<unknown>
  /** Reads all anew after a save without a restart: the board may have its own limits. */
  readBack?: boolean
  /** The profiles that the settings belong to. */
  profiles?: BoardProfiles
  /** The board has changed its profile by itself, and the tab now shows that one. */
  onFollow?: (kind: ProfileKind) => unknown
}

/** Loads, watches and saves the settings of a tab. `frame` is what `SettingsTab` is bound to. */
export function useSettingsTab<Settings = undefined>(options: SettingsOptions<Settings>) {
  const { content, load, copy, edits, confirm, prepare, send, readBack, profiles, onFollow } =
    options
  const { keep = useSaveAndReboot().saveAndReboot } = options

  const settings = ref(copy?.()) as Ref<Settings>
  const view = typeof edits === 'function' ? edits : () => settings.value
  const { dirty, takeSnapshot, markClean, forget } =
    typeof edits === 'object' ? edits : useDirtyTracker(() => JSON.stringify(view()))

  /** What the pilot typed and must still put right is his work, too. */
  const isEdited = computed(() => dirty.value || hasRefusedEntry())

  const { isSaving, runSave } = useSaveRunner()
  const hasOpened = ref(false)
  const hasFailed = ref(false)
  const isLoading = ref(false)
  /** What the pilot changed now would be lost. */
  const isLocked = ref(false)

  async function loadAll(keepsEdits: boolean) {
    isLocked.value = !keepsEdits
    if (!keepsEdits) {
      forget()
      profiles?.show()
    }
    if (profiles) await profiles.loadWhole(load)
    else await load()
    hasOpened.value = true
    hasFailed.value = false
    // He has begun to edit meanwhile. That stays, and belongs to the profile before.
    if (keepsEdits && isEdited.value) return
    profiles?.show()
    if (copy) settings.value = copy()
    markClean()
    dropRefusedEntries()
  }

  /** Gives whether all went well; does nothing while the tab loads or saves. */
  async function start(first?: () => Promise<unknown>, keepsEdits = false): Promise<boolean> {
    if (isLoading.value || isSaving.value) return false
    isLoading.value = true
    let isUntouched = true
    const isLoaded = await runIgnoringCancel(
      async () => {
        await first?.()
        isUntouched = false
        await loadAll(keepsEdits)
        return true
      },
      (error) => {
        console.error(`Failed to load ${content}`, error)
        if (isUntouched) tellFailure(error)
        else hasFailed.value = !keepsEdits || !isEdited.value
      },
    )
    isLoading.value = isLocked.value = false
    return isLoaded ?? false
  }

  /** Reads everything anew. An edit made meanwhile stays, if the tab has a copy to keep it in. */
  const catchUp = () => start(undefined, copy !== undefined)

  /**
   * Reads everything anew, and drops all edits. `first` does what makes that necessary; when it fails,
   * the pilot is told, and all stays as it is.
   */
  const reload = (first?: () => Promise<unknown>) => start(first)

  /** Gives whether the settings were saved. */
  async function save(): Promise<boolean> {
    // What was not read whole must not be written.
    if (isLoading.value || hasFailed.value || !hasOpened.value) return false
    const isSaved = await runSave(
      async () => {
        if (prepare) await prepare()
        // Taken first: what the pilot changes meanwhile still counts as a change.
        const saved = takeSnapshot()
        await profiles?.putBack()
        await send(settings.value)
        await keep()
        markClean(saved)
      },
      // The board may have changed its profile while the pilot was asked.
      { confirm: confirm && (async () => (await confirm()) && !isLoading.value) },
    )
    if (isSaved && readBack) await catchUp()
    return isSaved
  }

  if (profiles) {
    const strayed = computed(() =>
      hasOpened.value && !hasFailed.value && !isLoading.value && !isSaving.value && !isEdited.value
        ? profiles.strayed()
        : undefined,
    )
    watch(strayed, async (kind) => {
      if (kind && (await catchUp()) && !profiles.strayed()) onFollow?.(kind)
    })
  }

  return {
    settings,
    save,
    reload,
    /** Takes the board and the tab to another profile. */
    selectProfile: (kind: ProfileKind, profile: number) =>
      reload(() => profiles?.select(kind, profile) ?? Promise.resolve()),
    frame: reactive({
      hasOpened,
      hasFailed,
      loading: isLoading,
      locked: isLocked,
      dirty,
      saving: isSaving,
      onLoad: () => reload(),
      onSave: save,
    }),
  }
}
