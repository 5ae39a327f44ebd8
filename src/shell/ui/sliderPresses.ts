import { onScopeDispose } from 'vue'

/** So far a finger moves before it shows its direction, in pixels. */
const DIRECTION = 8

/** So long it rests on the thumb of an upright slider before it has taken it, in milliseconds. */
const REST = 300

/**
 * The kit's sliders follow whatever presses them. These listeners let one hear only of what is meant
 * for it.
 *
 * A finger that scrolls changes nothing, wherever it begins: the slider hears of it once it has moved
 * along the slider. One that stands upright, as the page scrolls, has to be taken by its thumb.
 */
export function useSliderPresses() {
  /** How the last finger came down. */
  let press: PointerEvent | undefined
  let isSliding = false
  let rest: ReturnType<typeof setTimeout> | undefined

  const isUpright = ({ currentTarget }: Event) =>
    (currentTarget as HTMLElement).dataset.orientation === 'vertical'

  /** Tells the slider, as if the finger came down only now. */
  function slide(event: PointerEvent) {
    isSliding = true
    event.target?.dispatchEvent(new PointerEvent('pointerdown', event))
  }

  function onPress(event: PointerEvent) {
    const isMouse = event.pointerType === 'mouse'
    if (!event.isTrusted || (isMouse && event.button === 0)) return
    // A button that opens a menu is released there, and the slider, with a motor perhaps, would go on
    // following the pointer.
    event.stopImmediatePropagation()
    if (isMouse || !event.isPrimary) return
    event.preventDefault()
    press = event
    isSliding = false
    if (!isUpright(event) || !(event.target as Element).closest('[role=slider]')) return
    rest = setTimeout(() => {
      slide(event)
      navigator.vibrate?.(10)
    }, REST)
  }

  /** Whether the slider may hear of it. What it has not heard of is kept from it to the end. */
  function isHeard(event: PointerEvent) {
    if (!event.isTrusted || event.pointerType === 'mouse') return true
    if (isSliding && event.pointerId === press?.pointerId) return true
    event.stopImmediatePropagation()
    return false
  }

  function onMove(event: PointerEvent) {
    if (isHeard(event) || !press || event.pointerId !== press.pointerId) return
    const x = Math.abs(event.clientX - press.clientX)
    const y = Math.abs(event.clientY - press.clientY)
    if (Math.max(x, y) < DIRECTION) return
    clearTimeout(rest)
    if (x > y && !isUpright(event)) slide(event)
  }

  function onRelease(event: PointerEvent) {
    if (event.pointerId === press?.pointerId) clearTimeout(rest)
    // The kit would go on from here at the next touch, wherever the page is by then.
    if (isHeard(event) && event.type === 'pointercancel')
      event.target?.dispatchEvent(new PointerEvent('pointerup', event))
  }

  onScopeDispose(() => clearTimeout(rest))

  return {
    onPointerdownCapture: onPress,
    onPointermoveCapture: onMove,
    onPointerupCapture: onRelease,
    onPointercancelCapture: onRelease,
    // Only what listens here before a touch begins can keep the page from scrolling.
    onTouchmove: (event: TouchEvent) => isSliding && event.preventDefault(),
  }
}
