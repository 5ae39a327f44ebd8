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
  /** How the last finger came down, until it shows what it wants. */
  let press: PointerEvent | undefined
  /** The finger that the slider hears of. */
  let held: number | undefined
  let rest: ReturnType<typeof setTimeout> | undefined

  const isUpright = ({ currentTarget }: Event) =>
    (currentTarget as HTMLElement).dataset.orientation === 'vertical'

  const tell = (type: string, event: PointerEvent) =>
    event.target?.dispatchEvent(new PointerEvent(type, event))

  /** Tells the slider, as if the finger came down only now. */
  function slide(event: PointerEvent) {
    // The kit would go on from where another finger is, or was when the phone took it away.
    tell('pointerup', event)
    held = event.pointerId
    addEventListener('touchmove', holdPage, { passive: false })
    tell('pointerdown', event)
  }

  /** Once the page scrolls, be it by another finger, browsers tell of none until all are lifted. */
  const holdPage = (event: TouchEvent) => held !== undefined && event.preventDefault()

  function letGo() {
    clearTimeout(rest)
    held = undefined
    removeEventListener('touchmove', holdPage)
  }

  function onPress(event: PointerEvent) {
    if (!event.isTrusted || (event.pointerType === 'mouse' && event.button === 0)) return
    // A button that opens a menu is released there, and the slider, with a motor perhaps, would go on
    // following the pointer.
    event.stopImmediatePropagation()
    const [slider, part] = [event.currentTarget as Element, event.target as Element]
    if (event.button !== 0 || slider.hasAttribute('data-disabled')) return
    event.preventDefault()
    clearTimeout(rest)
    press = event
    // A finger stays with what it has touched; a pen does not.
    part.setPointerCapture(event.pointerId)
    if (!isUpright(event) || !part.closest('[role=slider]')) return
    rest = setTimeout(() => {
      slide(event)
      navigator.vibrate?.(10)
    }, REST)
  }

  /** Whether the slider may hear of it. What it has not heard of is kept from it to the end. */
  function isHeard(event: PointerEvent) {
    if (!event.isTrusted || event.pointerType === 'mouse' || event.pointerId === held) return true
    event.stopImmediatePropagation()
    return false
  }

  function onMove(event: PointerEvent) {
    if (isHeard(event) || !press || event.pointerId !== press.pointerId) return
    const x = Math.abs(event.clientX - press.clientX)
    const y = Math.abs(event.clientY - press.clientY)
    if (Math.max(x, y) < DIRECTION) return
    clearTimeout(rest)
    press = undefined
    // A second finger may zoom the page.
    if (x > y && event.isPrimary && !isUpright(event)) slide(event)
  }

  function onRelease(event: PointerEvent) {
    if (event.pointerId === press?.pointerId) clearTimeout(rest)
    if (!isHeard(event) || event.pointerId !== held) return
    letGo()
    // The kit would go on from here at the next touch, wherever the page is by then.
    if (event.type === 'pointercancel') tell('pointerup', event)
  }

  onScopeDispose(letGo)

  return {
    onPointerdownCapture: onPress,
    onPointermoveCapture: onMove,
    onPointerupCapture: onRelease,
    onPointercancelCapture: onRelease,
    // Only what listens here before a touch begins can keep the page from scrolling.
    onTouchmove: holdPage,
  }
}
