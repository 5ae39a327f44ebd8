import { computed, onScopeDispose, ref, shallowReactive, watch } from 'vue'
import type { Ref } from 'vue'
import { pointAt, unfoldAround } from './reveal'

/**
 * What a pilot typed and the board cannot hold is neither changed behind his back nor saved: it
 * stands in its field, marked `aria-invalid`, until he puts it right or it gives way to what is read
 * from the board.
 */

/** What typed text means: a value, a reason why it is none, or nothing yet. */
export type Reading<T> = { value: T } | { refusal: string } | undefined

/** The refused entries, each by what drops it. */
const refused = shallowReactive(new Set<() => void>())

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
  const isTyping = ref(false)
  let before = value.value

  const refusal = computed(() => {
    const reading = typed.value === undefined ? undefined : read(typed.value)
    return reading && 'refusal' in reading ? reading.refusal : ''
  })
  const drop = () => (typed.value = undefined)

  function type(text: string) {
    if (typed.value === undefined) before = value.value
    typed.value = text
    isTyping.value = true
    // On the way to a refused 99 stood a 9, which nobody meant.
    const reading = read(text)
    value.value = reading && 'value' in reading ? reading.value : before
  }
  function settle() {
    isTyping.value = false
    if (!refusal.value) drop()
  }

  watch(refusal, () => {
    if (refusal.value) refused.add(drop)
    else refused.delete(drop)
    // Other limits may have come that allow it. It was not taken over, so it must not look as if.
    if (!refusal.value && !isTyping.value) drop()
  })
  watch(value, () => !isTyping.value && drop())
  onScopeDispose(() => refused.delete(drop))

  return { typed, refusal, type, settle, drop }
}
