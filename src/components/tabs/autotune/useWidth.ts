import { useResizeObserver } from '@vueuse/core'
import { ref, type Ref } from 'vue'

/** The width of an element, as it changes; 700 until it is known. */
export function useWidth(element: Readonly<Ref<HTMLElement | null>>) {
  const width = ref(700)
  useResizeObserver(element, ([entry]) => {
    // A folded box has no width, and what it shows keeps the one it had.
    if (entry && entry.contentRect.width > 0) width.value = Math.round(entry.contentRect.width)
  })
  return width
}
