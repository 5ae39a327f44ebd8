/*
 * Switches an element in and out of fullscreen, by the standard calls where the document reports
 * them enabled and by the prefixed ones otherwise. The toggle never sets the flag itself: the
 * change events do, so it stays right when the user leaves with Escape.
 */
import { onScopeDispose, ref } from 'vue'
import type { Ref } from 'vue'

/** Safari had its own names for long. */
interface OldPage {
  webkitFullscreenEnabled?: boolean
  webkitFullscreenElement?: Element | null
  webkitExitFullscreen?: () => void
}
interface OldElement {
  webkitRequestFullscreen?: () => void
}

const page = () => document as Document & OldPage

/** Phones from Apple can show nothing but videos so. */
export const canFullscreen = () => document.fullscreenEnabled || !!page().webkitFullscreenEnabled

const fullscreenElement = () => document.fullscreenElement ?? page().webkitFullscreenElement ?? null

const enter = (element: HTMLElement & OldElement) =>
  document.fullscreenEnabled ? element.requestFullscreen() : element.webkitRequestFullscreen?.()

const leave = () =>
  document.fullscreenEnabled ? document.exitFullscreen() : page().webkitExitFullscreen?.()

const changes = ['fullscreenchange', 'webkitfullscreenchange']

/** Lets an element fill the screen. */
export function useMapFullscreen(container: Readonly<Ref<HTMLElement | null>>) {
  const isFullscreen = ref(false)
  // True whichever element fills the screen, not just the container.
  const follow = () => (isFullscreen.value = fullscreenElement() !== null)

  for (const change of changes) document.addEventListener(change, follow)
  // The listeners sit on the document, which outlives the component, so they must go with the
  // scope.
  onScopeDispose(() => {
    for (const change of changes) document.removeEventListener(change, follow)
  })

  async function toggleFullscreen() {
    if (!container.value) return
    try {
      // Awaiting brings a refused standard request into the catch.
      await (fullscreenElement() ? leave() : enter(container.value))
    } catch (error) {
      console.error('Fullscreen toggle failed:', error)
    }
  }
  return { isFullscreen, toggleFullscreen }
}
