import { computed, ref } from 'vue'

/** Where an entry comes to lie: before the nearest one whose middle is below the pointer. */
export function findPlace(middles: readonly number[], pointer: number): number {
  const below = middles.findIndex((middle) => middle > pointer)
  return below < 0 ? middles.length : below
}

/** Lets the pilot drag the graphs of a list into another order, which counts once they are dropped. */
export function useReorder(count: () => number, onDrop: (order: number[]) => void) {
  const natural = () => Array.from({ length: count() }, (_, index) => index)
  const dragged = ref<number>()
  const moved = ref<number[]>([])

  return {
    dragged,
    /** The graphs by index, as they are to be shown now. */
    order: computed(() => (dragged.value === undefined ? natural() : moved.value)),

    start(event: DragEvent, index: number) {
      event.dataTransfer?.setData('text/plain', String(index))
      if (event.dataTransfer) event.dataTransfer.effectAllowed = 'move'
      moved.value = natural()
      dragged.value = index
    },
    over(event: DragEvent) {
      const index = dragged.value
      if (index === undefined || !(event.currentTarget instanceof Element)) return
      event.preventDefault()
      const others = moved.value.filter((other) => other !== index)
      const boxes = [...event.currentTarget.children].filter(
        (_, place) => moved.value[place] !== index,
      )
      const middles = boxes.map((box) => {
        const { top, height } = box.getBoundingClientRect()
        return top + height / 2
      })
      moved.value = others.toSpliced(findPlace(middles, event.clientY), 0, index)
    },
    drop(event: DragEvent) {
      if (dragged.value === undefined) return
      event.preventDefault()
      event.stopPropagation()
      onDrop([...moved.value])
      dragged.value = undefined
    },
    end: () => (dragged.value = undefined),
  }
}
