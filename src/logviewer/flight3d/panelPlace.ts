/*
 * Keeps a floating panel inside the area of the graphs while it is dragged, resized or restored.
 * The settings hold its place as percentages, which become pixels once the area's size is known.
 * During a drag an unsaved pixel place takes precedence over the settings, and both go through the
 * same fitting before they become a style. The end of a drag writes the fitted place back as
 * percentages.
 */
import { computed, onBeforeUnmount, onMounted, ref, type ShallowRef } from 'vue'
import { followDrags } from '@/logviewer/graphs/followDrags'
import { shareOf } from '@/logviewer/graphs/view'
import { useSettingsStore, type UserSettings } from '@/logviewer/stores/settings'
import { clamp } from '@/shell/utilities'

/** In pixels of the graphs. */
interface PanelPlace {
  left: number
  top: number
  width: number
  height: number
}
type Size = Pick<PanelPlace, 'width' | 'height'>

const smallest: Size = { width: 220, height: 160 }

/** The place within the graphs that comes nearest. */
export function fitPlace({ left, top, ...size }: PanelPlace, room: Size): PanelPlace {
  // The size is settled first, because the furthest left and top depend on it. Widening a panel at
  // the right edge therefore pushes it to the left: in a room of 1000, left 650 and width 450 give
  // left 550.
  const width = clamp(size.width, smallest.width, room.width)
  const height = clamp(size.height, smallest.height, room.height)
  return {
    left: clamp(left, 0, room.width - width),
    top: clamp(top, 0, room.height - height),
    width,
    height,
  }
}

type Shares = UserSettings['flight3d']

export const fromShares = ({ left, top, width, height }: Shares, room: Size): PanelPlace => ({
  left: shareOf(left) * room.width,
  top: shareOf(top) * room.height,
  width: shareOf(width) * room.width,
  height: shareOf(height) * room.height,
})

const percent = (length: number, whole: number) => `${((length / whole) * 100).toFixed(2)}%`

export const toShares = ({ left, top, width, height }: PanelPlace, room: Size): Shares => ({
  left: percent(left, room.width),
  top: percent(top, room.height),
  width: percent(width, room.width),
  height: percent(height, room.height),
})

type Part = Readonly<ShallowRef<HTMLElement | null>>

/** Where the panel lies over the graphs. The pilot drags it by its title and sizes it by its grip. */
export function usePanelPlace(title: Part, grip: Part) {
  const { userSettings, saveSetting } = useSettingsStore()
  const room = ref<Size>({ width: 0, height: 0 })
  // Set only during a drag, and not yet fitted; `place` does that.
  const dragged = ref<PanelPlace>()
  const place = computed(() =>
    fitPlace(dragged.value ?? fromShares(userSettings.flight3d, room.value), room.value),
  )

  /** A drag of the part changes these two sides. */
  function dragSides(part: HTMLElement | null, across: 'left' | 'width', down: 'top' | 'height') {
    // The caller can still end this one like the others.
    if (!part) return () => {}
    const press = ({ clientX, clientY }: PointerEvent) => {
      const start = place.value
      // The pilot's scale of the interface enlarges the panel's pixels, but not the pointer's.
      const scale = part.getBoundingClientRect().width / part.offsetWidth || 1
      // Each move counts from the place at the press, not from the previous move, so nothing adds
      // up and a panel pushed against an edge returns with the pointer. At a scale of 1.25, 50
      // pixels of the pointer move the panel by 40.
      return (move: PointerEvent) => {
        dragged.value = {
          ...start,
          [across]: start[across] + (move.clientX - clientX) / scale,
          [down]: start[down] + (move.clientY - clientY) / scale,
        }
      }
    }
    // Saving comes before clearing, since `place` would otherwise fall back to the old settings. A
    // press without a move saves nothing.
    return followDrags(part, press, () => {
      if (dragged.value) saveSetting('flight3d', toShares(place.value, room.value))
      dragged.value = undefined
    })
  }
  const endings: (() => void)[] = []
  // The elements exist only once the component is mounted.
  onMounted(() =>
    endings.push(dragSides(title.value, 'left', 'top'), dragSides(grip.value, 'width', 'height')),
  )
  onBeforeUnmount(() => endings.forEach((end) => end()))

  return {
    style: computed(() =>
      Object.fromEntries(
        Object.entries(place.value).map(([side, length]) => [side, `${length}px`]),
      ),
    ),
    resize: (width: number, height: number) => void (room.value = { width, height }),
  }
}
