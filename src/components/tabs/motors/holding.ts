import { useEventListener } from '@vueuse/core'
import { onScopeDispose } from 'vue'

/**
 * Handlers for an element that spins a motor only while it is held. It is let go by whatever may keep
 * the release from arriving, and by sliding off it.
 */
export function useHolding(press: (event: PointerEvent) => void, release: () => void) {
  let isHeld = false
  function letGo() {
    if (!isHeld) return
    isHeld = false
    release()
  }
  useEventListener('blur', letGo)
  onScopeDispose(letGo)

  return {
    onPointerdown(event: PointerEvent) {
      if (event.button !== 0 || isHeld) return
      // A finger holds what it has touched, wherever it slides; then nothing would tell that it left.
      const element = event.currentTarget as Element
      if (element.hasPointerCapture(event.pointerId)) element.releasePointerCapture(event.pointerId)
      isHeld = true
      press(event)
    },
    onPointerup: letGo,
    onPointerleave: letGo,
    onPointercancel: letGo,
    // A long touch would open it, and the release would go there.
    onContextmenu: (event: Event) => event.preventDefault(),
  }
}
