/** The button of the menu that has the focus. The menu closes after a choice, and the button stays. */
export function menuButton(): HTMLElement | null {
  const menu = document.activeElement?.closest('[role="menu"]')
  return document.getElementById(menu?.getAttribute('aria-labelledby') ?? '')
}

/**
 * A control that is disabled or removed would drop the focus to the page's begin. What is around it
 * takes the focus instead, and never another button: a held Enter would press that.
 */
export function keepFocusNear({ target, relatedTarget, currentTarget: content }: FocusEvent) {
  if (relatedTarget || !(target instanceof Element) || !(content instanceof Element)) return
  const around: Element[] = []
  for (let place = target.parentElement; place && place !== content; place = place.parentElement) {
    around.push(place)
  }
  setTimeout(() => {
    const isGone = !target.isConnected || target.matches(':disabled')
    const place = around.find(({ isConnected }) => isConnected)
    if (!isGone || document.activeElement !== document.body || !(place instanceof HTMLElement))
      return
    place.tabIndex = -1
    place.focus({ preventScroll: true })
    place.addEventListener('blur', () => place.removeAttribute('tabindex'), { once: true })
  })
}
