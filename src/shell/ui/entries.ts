import { computed, onScopeDispose, ref, shallowReactive, shallowRef, watch } from 'vue'
import type { Ref } from 'vue'
import { pointAt, unfoldAround } from './reveal'

/**
 * What a pilot typed and the board cannot hold is neither changed behind his back nor saved: it
 * stands in its field, marked `aria-invalid`, until he puts it right, other limits allow it, or it gives
 * way to what is read from the board.
 */

/** What typed text means: a value, a reason why it is none, or nothing yet. */
export type Reading<T> = { value: T } | { refusal: string } | undefined

/** The refused entries, each by what drops it. */
const refused = shallowReactive(new Set<() => void>())

/** The entry that is being typed, by what drops it. */
const typing = shallowRef<() => void>()

/** Whether something on the screen keeps the settings from being saved. */
export const hasRefusedEntry = (): boolean => refused.size > 0

/** Puts back the values in place of refused entries, for when they have just been read anew. */
export const dropRefusedEntries = (): void => refused.forEach((drop) => drop())

/** Goes to the first refused entry, if there is one; then nothing may be saved yet. */
export function goToRefusedEntry(): boolean {
  const field = [...document.querySelectorAll<HTMLElement>('[aria-invalid="true"]')].find(
    // What lies behind an open dialog is not its business.
    (one) => !one.closest('[aria-hidden="true"]'),
  )
  if (!field) return false
  unfoldAround(field)
  // The box is drawn open first.
  requestAnimationFrame(() => pointAt(field))
  return true
}

/** The entry into one field: what stands in it, as long as that is not simply its value. */
export function useEntry<T>(value: Ref<T>, read: (text: string) => Reading<T>) {
  const typed = ref<string>()
  let before = value.value
  const isTyping = () => typing.value === drop

  const refusal = computed<string>((last = '') => {
    if (typed.value === undefined) return ''
    // Another field may be on its way to other limits for this one.
    if (typing.value && !isTyping()) return last
    const reading = read(typed.value)
    return reading && 'refusal' in reading ? reading.refusal : ''
  })

  function take(text: string) {
    // On the way to a refused 99 stood a 9, which nobody meant.
    const reading = read(text)
    value.value = reading && 'value' in reading ? reading.value : before
  }
  function type(text: string) {
    if (typed.value === undefined) before = value.value
    typed.value = text
    typing.value = drop
    take(text)
  }
  function settle() {
    if (isTyping()) typing.value = undefined
    if (!refusal.value) typed.value = undefined
  }
  function drop() {
    typed.value = undefined
    settle()
  }

  watch(refusal, () => {
    if (refusal.value) {
      refused.add(drop)
      return
    }
    refused.delete(drop)
    if (isTyping() || typed.value === undefined) return
    // Other limits allow it now. With them, another value may have come.
    if (value.value === before) take(typed.value)
    drop()
  })
  watch(value, () => !isTyping() && drop())
  onScopeDispose(() => {
    drop()
    refused.delete(drop)
  })

  return { typed, refusal, type, settle, drop }
}
