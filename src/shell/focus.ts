/** The button of the menu that has the focus. The menu closes after a choice, and the button stays. */
export function menuButton(): HTMLElement | null {
  const menu = document.activeElement?.closest('[role="menu"]')
  return document.getElementById(menu?.getAttribute('aria-labelledby') ?? '')
}
