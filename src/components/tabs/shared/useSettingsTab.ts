import { computed, reactive, ref, watch } from 'vue'
import type { Ref } from 'vue'
import { unsavedSettings } from '@/msp/board/memory'
import { t } from '@/shell/i18n'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { dropRefusedEntries, hasRefusedEntry } from '@/shell/ui/entries'
import type { BoardProfiles, ProfileKind } from './boardProfiles'
import type { FeaturePort } from './featurePort'
import { usePortConflicts } from './portConflicts'
import { tellFailure } from './saveFailure'
import { runIgnoringCancel, useDirtyTracker, useSaveAndReboot, useSaveRunner } from './saveRoad'
import type { DirtyTracker } from './saveRoad'

/** Settings beside the others, which the board keeps under names of their own. */
export interface SettingsPart {
  load?: () => Promise<unknown>
  /** What counts as an edit. */
  readonly edits?: unknown
  /** Gives what sends the choice of this moment. */
  hold: () => () => Promise<unknown>
}

const isPort = (part: SettingsPart): part is FeaturePort => 'conflict' in part

/** A copy that no later edit reaches. */
function copied<Value>(value: Value): Value
function copied(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(copied)
  if (typeof value !== 'object' || value === null) return value
  if ('copy' in value && typeof value.copy === 'function') return value.copy()
  return Object.fromEntries(Object.entries(value).map(([name, entry]) => [name, copied(entry)]))
}

/** What is special about a tab that edits settings of the board. */
export interface SettingsOptions<Settings, Sent> {
  /** What it loads, for the console. */
  content: string
  /** Reads everything from the board into the store, in order. */
  load: () => Promise<unknown>
  /** Loaded after that, and written after `send`. The pilot is asked before two features get one port. */
  parts?: readonly SettingsPart[]
  /** Makes the working copy from the store. A tab without one edits the store itself. */
  copy?: () => Settings
  /** What counts as an edit; by default the working copy. */
  edits?: (() => unknown) | DirtyTracker
  /** Asked before anything is sent. `false` ends the save without a word. */
  confirm?: () => boolean | Promise<boolean>
  /** Waits for what is still on its way to the screen. */
  settle?: () => Promise<unknown>
  /**
   * Makes the settings ready to be sent. What it changes counts as saved, too. It may give what is to be
   * sent; by default, that is a copy of the working copy.
   */
  prepare?: () => Sent | undefined
  /** Puts the working copy into the store, then sends it, command by command. */
  send: (settings: Sent) => Promise<unknown>
  /** Whether the board must restart to go by what was changed; by default it always must. */
  restarts?: false | (() => boolean)
  /** The board has stored the settings, and may be about to restart. */
  kept?: (settings: Sent, isRestarting: boolean) => unknown
  /** Reads all anew after a save without a restart: the board may have its own limits. */
  readBack?: boolean
  /** The profiles that the settings belong to. */
  profiles?: BoardProfiles
  /** The board has changed its profile by itself, and the tab now shows that one. */
  onFollow?: (kind: ProfileKind) => unknown
}

/** Loads, watches and saves the settings of a tab. `frame` is what `SettingsTab` is bound to. */
export function useSettingsTab<Settings = undefined, Sent = Settings>(
  options: SettingsOptions<Settings, Sent>,
) {
  const { content, parts = [], copy, edits, confirm, settle, prepare, send } = options
  const { restarts = () => true, kept, readBack, profiles } = options
  const navigation = useNavigationStore()

  const settings = ref(copy?.()) as Ref<Settings>
  const view = typeof edits === 'function' ? edits : () => settings.value
  const { dirty, takeSnapshot, markClean, forget } =
    typeof edits === 'object'
      ? edits
      : useDirtyTracker(() => JSON.stringify([view(), parts.map((part) => part.edits)]))

  /** What the pilot typed and must still put right is his work, too. */
  const isEdited = computed(() => dirty.value || hasRefusedEntry())
  /** The board holds settings of this tab that it has not stored. */
  const isUnsaved = computed(() => unsavedSettings()?.tab === navigation.activeTab)

  const ports = parts.filter(isPort)
  const { confirmPortConflicts } = usePortConflicts(ports)
  /** Nothing is waited for unless there may be a question: what is on the screen now is saved. */
  const asks = confirm !== undefined || ports.length > 0

  const { isSaving, runSave } = useSaveRunner()
  const { saveToEeprom, saveAndReboot } = useSaveAndReboot()
  /**
   * The last save was to end with one, but failed, or the pilot has put it off. The store has the edits
   * since, and may no longer tell.
   */
  const owesRestart = ref(false)
  /** Of a save that was broken off, nobody knows which part waits for a restart. */
  const needsRestart = () =>
    restarts !== false && (owesRestart.value || isUnsaved.value || restarts())
  /** The button keeps its words while a save runs. */
  const saysRestart = computed(
    (before?: boolean) => (isSaving.value ? before : undefined) ?? needsRestart(),
  )
  const hasOpened = ref(false)
  const hasFailed = ref(false)
  const isLoading = ref(false)
  /** What the pilot changed now would be lost. */
  const isLocked = ref(false)

  async function loadAll(keepsEdits: boolean) {
    const load = async () => {
      await options.load()
      if (!keepsEdits) for (const part of parts) await part.load?.()
    }
    isLocked.value = !keepsEdits
    if (!keepsEdits) {
      forget()
      // First: limits that are read anew may allow them, but the board does not have them.
      dropRefusedEntries()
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
    owesRestart.value = false
    markClean()
  }

  /**
   * Gives whether all went well; does nothing while the tab loads or saves. What `isKnown`
   * stays on the screen when it cannot be read.
   */
  async function start(
    first?: () => Promise<unknown>,
    { keepsEdits = false, isKnown = false } = {},
  ): Promise<boolean> {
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
        else if (!isKnown) hasFailed.value = !keepsEdits || !isEdited.value
      },
    )
    isLoading.value = isLocked.value = false
    return isLoaded ?? false
  }

  /** Reads everything anew. An edit made meanwhile stays, if the tab has a copy to keep it in. */
  const catchUp = ({ isKnown = false } = {}) =>
    start(undefined, { keepsEdits: copy !== undefined, isKnown })

  /**
   * Reads everything anew, and drops all edits. `first` does what makes that necessary; when it fails,
   * the pilot is told, and all stays as it is.
   */
  const reload = (first?: () => Promise<unknown>) => start(first)

  /** Gives whether the settings were saved. The pilot may choose himself whether the board restarts. */
  async function save({ restart }: { restart?: boolean } = {}): Promise<boolean> {
    // What was not read whole must not be written.
    if (isLoading.value || hasFailed.value || !hasOpened.value) return false
    let isRestarting = false
    const isSaved = await runSave(
      async () => {
        if (settle) await settle()
        const prepared = prepare?.()
        // What is on the screen now is saved. All that the pilot changes meanwhile is for the next save.
        const saved = takeSnapshot()
        const sent = (prepared ?? copied(settings.value)) as Sent
        const writes = parts.map((part) => part.hold())
        owesRestart.value = needsRestart()
        isRestarting = restart ?? owesRestart.value
        const write = async () => {
          await send(sent)
          for (const writePart of writes) await writePart()
        }
        await (profiles ? profiles.write(write) : write())
        const onStored = () => kept?.(sent, isRestarting)
        await (isRestarting ? saveAndReboot(onStored) : saveToEeprom().then(onStored))
        markClean(saved)
      },
      {
        confirm: asks
          ? async () =>
              (!confirm || (await confirm())) &&
              (await confirmPortConflicts()) &&
              // The board may have changed its profile while the pilot was asked.
              !isLoading.value
          : undefined,
      },
    )
    if (isSaved && readBack && !isRestarting) await catchUp({ isKnown: true })
    return isSaved
  }

  const isAtRest = computed(
    () => hasOpened.value && !hasFailed.value && !isLoading.value && !isSaving.value,
  )
  if (profiles) {
    const strayed = computed(() =>
      isAtRest.value && !isEdited.value ? profiles.strayed() : undefined,
    )
    watch(strayed, async (kind) => {
      if (kind && (await catchUp()) && !profiles.strayed()) options.onFollow?.(kind)
    })
  }

  return {
    settings,
    save,
    reload,
    /** Takes the board and the tab to another profile. */
    async selectProfile(kind: ProfileKind, profile: number) {
      const isLoaded = await reload(() => profiles?.select(kind, profile) ?? Promise.resolve())
      // The radio may have had the last word.
      if (isLoaded && profiles?.shown[kind] !== profile) options.onFollow?.(kind)
      return isLoaded
    },
    frame: reactive({
      hasOpened,
      hasFailed,
      loading: isLoading,
      locked: isLocked,
      dirty: computed(() => dirty.value || isUnsaved.value),
      saving: isSaving,
      notice: computed(() =>
        isAtRest.value && isEdited.value ? profiles?.strayedNotice() : undefined,
      ),
      saveLabel: computed(() => t(saysRestart.value ? 'saveAndReboot' : 'save')),
      onLoad: () => reload(),
      onSave: () => save(),
    }),
  }
}
