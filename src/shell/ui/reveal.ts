import { focusOn } from '../focus'

/** Unfolds the boxes around an element; gives whether any was folded. */
export function unfoldAround(element: Element): boolean {
  let unfolded = false
  let box = element.closest('[data-ui-box]')
  while (box) {
    const toggle = box.querySelector<HTMLElement>('[data-ui-box-toggle]')
    // A box without a title may hold others that have one.
    if (toggle?.ariaExpanded === 'false' && toggle.closest('[data-ui-box]') === box) {
      toggle.click()
      unfolded = true
    }
    box = box.parentElement?.closest('[data-ui-box]') ?? null
  }
  return unfolded
}

/** Brings an element into view, gives it the focus and draws the eye to it. */
export function pointAt(element: HTMLElement): void {
  element.scrollIntoView({ behavior: 'smooth', block: 'center' })
  focusOn(element)
  const ring = { boxShadow: '0 0 0 3px var(--ink-primary)' }
  const none = { boxShadow: '0 0 0 0 transparent' }
  element.animate([none, ring, none], { duration: 600, iterations: 3, easing: 'ease-out' })
}
