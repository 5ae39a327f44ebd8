import { useConnectionStore } from '@/shell/connection'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { bitCheck } from './bits'
import { createBoardNotes } from './boardNotes'
import { useFlightControllerStore } from './flightController'

/**
 * What a board holds in its memory only: settings that it has not stored, or that its motors do not go by yet,
 * and the order not to arm. It forgets all when it restarts, but not with the link: on a battery it runs on.
 */

/**
 * How far its settings have gone from those that it has stored:
 * - `whole`: each stands on its own, like a copied profile. Any save stores it.
 * - `part`: a save was broken off. Only the tab that sent it can send the rest.
 * - `mixed`: nobody can. Only a restart brings back what is stored.
 */
type Change = 'whole' | 'part' | 'mixed'
const order: readonly Change[] = ['whole', 'part', 'mixed']

interface Unsaved {
  change: Change
  /** The tab that changed them. */
  tab: string
  /** The PID profiles that have their defaults, counted from 0. */
  reset?: readonly number[]
  /** By kind, the profiles that were left for others. Only there while nothing else has changed. */
  left?: Readonly<Record<string, number>>
}
const unsaved = createBoardNotes<Unsaved>('unsavedSettings')

export const unsavedSettings = (): Unsaved | undefined => unsaved.get()

/** To be called before the board is told of a setting. What it gives takes that back, if the board refuses. */
export function noteChange(change?: Change): () => void {
  const before = unsaved.get()
  // While a save runs, no other tab can open.
  const now = change ?? (useConnectionStore().connectLock ? 'part' : 'whole')
  if (!before || order.indexOf(now) >= order.indexOf(before.change)) {
    unsaved.set({ ...before, change: now, tab: useNavigationStore().activeTab, left: undefined })
  }
  return () => unsaved.set(before)
}

/** To be called after a profile was selected, with the note from before: who goes back has changed nothing. */
export function noteSelection(
  before: Unsaved | undefined,
  kind: string,
  { from, to }: { from: number; to: number },
): void {
  const note = unsaved.get()
  if (!note || (before && !before.left)) return
  const { [kind]: first = from, ...others } = before?.left ?? {}
  const left = first === to ? others : { ...others, [kind]: first }
  unsaved.set(Object.keys(left).length > 0 ? { ...note, left } : undefined)
}

/** To be called after `noteChange`, before the board resets the PID profile that it uses. */
export function noteReset(): void {
  const note = unsaved.get()
  const { profile } = useFlightControllerStore().config
  if (note) unsaved.set({ ...note, reset: [...new Set(note.reset).add(profile)] })
}

/** Nobody knows any more whether the board still has them: it may have lost its power. */
export function forgetResets(): void {
  const note = unsaved.get()
  if (note?.reset) unsaved.set({ ...note, reset: undefined })
}

/** What the board was sent stands on its own. */
export function completeChange(): void {
  const note = unsaved.get()
  if (note?.change === 'part') unsaved.set({ ...note, change: 'whole' })
}

/** The board has stored its settings. */
export const forgetChanges = (): void => unsaved.set()

/** The board goes by settings that do not belong together. */
export const holdsHalfSave = (): boolean => (unsaved.get()?.change ?? 'whole') !== 'whole'

/** Whether a save in this tab would store them. */
export const isSaveBlocked = (tab: string): boolean =>
  holdsHalfSave() && (unsaved.get()?.change === 'mixed' || unsaved.get()?.tab !== tab)

/** Some of the motor settings were sent, and the board has not restarted since. */
const motorsChanged = createBoardNotes<true>('motorSettingsUnsettled')

/**
 * To be called before the board is told of settings by which it may drive its motors. What it gives takes
 * that back, if the board refuses.
 */
export function lockMotors(): () => void {
  const before = motorsChanged.get()
  motorsChanged.set(true)
  return () => motorsChanged.set(before)
}

/**
 * Whether nobody knows by which settings the board drives its motors: what stops one of them might
 * start another. Only a restart ends that, and no save.
 */
export const areMotorsLocked = (): boolean => motorsChanged.get() === true

/** Whether nobody may fly before the board has gone back to what it has stored. */
export const mustRestart = (): boolean => holdsHalfSave() || areMotorsLocked()

/** The board has restarted. */
export function noteRestart(): void {
  unsaved.set()
  motorsChanged.set()
}

/** The application has told the board not to arm, and never taken that back. */
const heldBack = createBoardNotes<true>('armingHeldBack')
/** The same on the open link: of a board without a number, there are no notes. */
let isTold = false
const toldNotToArm = 16

export function noteArming(isDisabled: boolean): void {
  const { config } = useFlightControllerStore()
  isTold = isDisabled
  heldBack.set(isDisabled || undefined)
  // As its next MSP_STATUS_EX will show: the last one may be from before.
  if (isDisabled) config.armingDisableFlags |= 1 << toldNotToArm
}

/** Whether the last word of all windows was that it must not arm. */
export const isArmingHeldBack = (): boolean => heldBack.get() === true

/** Whether the board, by its last MSP_STATUS_EX, knows that it was told not to arm. */
const isHeldBack = () =>
  bitCheck(useFlightControllerStore().config.armingDisableFlags, toldNotToArm)

/**
 * Whether it has restarted since it was told so, perhaps on another link. Nothing when that cannot be
 * known.
 */
export function hasRestarted(): boolean | undefined {
  const hasTold = useFlightControllerStore().config.armingDisableCount > 0
  return hasTold && heldBack.get() ? !isHeldBack() : undefined
}

/** To be asked after each MSP_STATUS_EX: whether the board has restarted on the open link. */
export const hasForgotten = (): boolean => isTold && !isHeldBack()
