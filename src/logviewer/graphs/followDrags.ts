/**
 * Follows the pointer from a press on an element until it is let go, wherever that is. `press` gets
 * the press and gives what to do with each movement. Gives what ends all that.
 */
export function followDrags(
  element: HTMLElement,
  press: (event: PointerEvent) => (event: PointerEvent) => void,
  release?: () => void,
): () => void {
  let letGo: AbortController | undefined
  const onPress = (event: PointerEvent) => {
    if (event.button !== 0 || !event.isPrimary) return
    event.preventDefault()
    letGo?.abort()
    letGo = new AbortController()
    const { signal } = letGo
    const move = press(event)
    const end = () => {
      letGo?.abort()
      release?.()
    }
    document.addEventListener('pointermove', move, { signal })
    document.addEventListener('pointerup', end, { signal })
    document.addEventListener('pointercancel', end, { signal })
  }
  // Else a finger would scroll the page.
  element.style.touchAction = 'none'
  element.addEventListener('pointerdown', onPress)
  return () => {
    letGo?.abort()
    element.removeEventListener('pointerdown', onPress)
  }
}
