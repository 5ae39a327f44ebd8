import { useEventListener } from '@vueuse/core'

/** They move a slider or the focus; every other key stops the motors. */
const harmlessKeys = [
  'PageUp',
  'PageDown',
  'End',
  'Home',
  'ArrowUp',
  'ArrowDown',
  'AltLeft',
  'AltRight',
  'Tab',
]

/**
 * Has almost any key call `stop` while motors turn. A key that was down before goes on with what it does:
 * it may be the one that holds a button.
 */
export function useStopKeys(areTurning: () => boolean, stop: () => void): void {
  /** The key that has stopped them; until it is released, it does nothing else. */
  let stopKey: string | undefined

  function onKey(event: KeyboardEvent) {
    const isPressed = event.type === 'keydown'
    if (isPressed && !event.repeat) {
      stopKey = undefined
      if (areTurning() && !harmlessKeys.includes(event.code)) {
        stop()
        // It also closes the dialog that the motors turn for.
        if (event.code !== 'Escape') stopKey = event.code
      }
    }
    if (event.code !== stopKey) return
    // On the button that has the focus, it would start them again.
    event.preventDefault()
    event.stopImmediatePropagation()
    if (!isPressed) stopKey = undefined
  }
  useEventListener(['keydown', 'keyup'], onKey, { capture: true })
}
