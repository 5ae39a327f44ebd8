import Sortable from 'sortablejs'
import { watch, type ShallowRef } from 'vue'

/** Lets the pilot drag the children of an element into another order, each by its handle. */
export function useSorting(
  list: Readonly<ShallowRef<HTMLElement | null>>,
  options: Sortable.Options,
  move: (from: number, to: number) => void,
) {
  watch(list, (element, _, onCleanup) => {
    if (!element) return
    const sortable = Sortable.create(element, {
      ghostClass: 'opacity-30',
      // Else a text field that it is dropped on takes all its text.
      setData: (data, item) => data.setData('text/plain', `${[...element.children].indexOf(item)}`),
      ...options,
      onEnd(event) {
        options.onEnd?.(event)
        const { item, oldIndex, newIndex } = event
        if (oldIndex === undefined || newIndex === undefined || oldIndex === newIndex) return
        // The page follows the list, so the moved element goes back first.
        item.remove()
        element.insertBefore(item, element.children[oldIndex] ?? null)
        move(oldIndex, newIndex)
      },
    })
    onCleanup(() => sortable.destroy())
  })
}
