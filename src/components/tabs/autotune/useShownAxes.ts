import { computed } from 'vue'
import { axes } from '@/autotune/analysis'
import { useAutotuneStore } from './store'

/** The analysed axes, and of them those that the pilot has not hidden. */
export function useShownAxes() {
  const store = useAutotuneStore()
  const analysed = computed(() =>
    axes.flatMap((axis) => {
      const result = store.analysisResult?.axes[axis.key]
      return result ? [{ ...axis, result }] : []
    }),
  )
  const shown = computed(() => analysed.value.filter(({ key }) => store.visibleAxes[key]))
  return { analysed, shown }
}

export type ShownAxis = ReturnType<typeof useShownAxes>['shown']['value'][number]
