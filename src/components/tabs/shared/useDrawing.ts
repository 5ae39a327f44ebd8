import { useResizeObserver } from '@vueuse/core'
import { shallowRef, watchEffect } from 'vue'
import type { Ref } from 'vue'
import { onLookChange } from '@/shell/theme'

/**
 * Draws a canvas, and anew whenever anything changes that `draw` reads from a store, the size, or the
 * look of the page. A folded canvas is drawn when it shows.
 */
export function useDrawing(
  canvas: Readonly<Ref<HTMLCanvasElement | null>>,
  draw: (context: CanvasRenderingContext2D) => void,
): void {
  const revision = shallowRef(0)
  const redraw = () => void revision.value++
  useResizeObserver(canvas, redraw)
  onLookChange(redraw)

  watchEffect(
    () => {
      void revision.value
      const context = canvas.value?.getContext('2d')
      if (context && context.canvas.clientWidth > 0 && context.canvas.clientHeight > 0) {
        draw(context)
      }
    },
    { flush: 'post' },
  )
}

/** Empties a canvas, to be drawn in the pixels of the page and yet sharp on every screen. */
export function fitToPage(context: CanvasRenderingContext2D) {
  const { canvas } = context
  const { clientWidth: width, clientHeight: height } = canvas
  canvas.width = Math.round(width * devicePixelRatio)
  canvas.height = Math.round(height * devicePixelRatio)
  context.scale(canvas.width / width, canvas.height / height)
  return { width, height }
}
