/**
 * Follows the pointer from a press on a canvas until it is let go, wherever that is. `press` gets the
 * press and gives what to do with each movement. Gives what ends all that.
 */
export function followDrags(
  canvas: HTMLCanvasElement,
  press: (event: PointerEvent) => (event: PointerEvent) => void,
): () => void {
  let letGo: AbortController | undefined
  const onPress = (event: PointerEvent) => {
    if (event.button !== 0 || !event.isPrimary) return
    event.preventDefault()
    letGo?.abort()
    letGo = new AbortController()
    const { signal } = letGo
    const move = press(event)
    const end = () => letGo?.abort()
    document.addEventListener('pointermove', move, { signal })
    document.addEventListener('pointerup', end, { signal })
    document.addEventListener('pointercancel', end, { signal })
  }
  // Else a finger would scroll the page.
  canvas.style.touchAction = 'none'
  canvas.addEventListener('pointerdown', onPress)
  return () => {
    letGo?.abort()
    canvas.removeEventListener('pointerdown', onPress)
  }
}
