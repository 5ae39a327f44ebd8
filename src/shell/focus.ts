/** The button of the menu that has the focus. The menu closes after a choice, and the button stays. */
export function menuButton(): HTMLElement | null {
  const menu = document.activeElement?.closest('[role="menu"]')
  return document.getElementById(menu?.getAttribute('aria-labelledby') ?? '')
}

/** Gives the focus also to what has none by itself, without scrolling. */
export function focusOn(place?: EventTarget | null) {
  if (!(place instanceof HTMLElement)) return
  if (place.tabIndex < 0 && !place.hasAttribute('tabindex')) {
    place.tabIndex = -1
    place.addEventListener('blur', () => place.removeAttribute('tabindex'), { once: true })
  }
  place.focus({ preventScroll: true })
}

/**
 * A control that is disabled or removed would drop the focus to the page's begin. What is around it
 * takes the focus instead, and never another button: a held Enter would press that.
 */
export function keepFocusNear(event: FocusEvent) {
  const [target, ...around] = event.composedPath()
  if (event.relatedTarget || !(target instanceof Element)) return
  setTimeout(() => {
    const isGone = !target.isConnected || target.matches(':disabled')
    if (!isGone || document.activeElement !== document.body) return
    focusOn(around.find((place) => place instanceof Element && place.isConnected))
  })
}
