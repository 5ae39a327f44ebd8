import {
  isViewerBorrowed,
  logJumpBack,
  logJumpForward,
  setGraphZoom,
} from '@/logviewer/player/playback'
import { useAppStore } from '@/logviewer/stores/app'
import { useGraphStore } from '@/logviewer/stores/graph'

/** +1 for a turn upwards. Some systems turn a wheel sideways while Shift is held. */
export const wheelDirection = ({ deltaX, deltaY, shiftKey }: WheelEvent): 1 | 0 | -1 =>
  -Math.sign(deltaY || (shiftKey ? deltaX : 0)) as 1 | 0 | -1

/** The wheel over the legend sets pens while a modifier is held; else it scrolls. */
export function onLegendWheel(event: WheelEvent, graphIndex: number, penIndex: number | null) {
  const { shiftKey, altKey, ctrlKey } = event
  const direction = wheelDirection(event)
  if (!direction || !(shiftKey || altKey || ctrlKey)) return
  event.preventDefault()
  useGraphStore().fieldWheel?.(graphIndex, penIndex, direction, shiftKey, altKey, ctrlKey)
}

/** The wheel over the graphs moves through the log; with Alt or Shift it zooms. */
export function onGraphWheel(event: WheelEvent) {
  const { graph: grapher, graphZoom } = useGraphStore()
  const direction = wheelDirection(event)
  if (!useAppStore().viewerActive || isViewerBorrowed() || !grapher || !direction) return
  event.preventDefault()
  if (event.altKey || event.shiftKey) setGraphZoom(graphZoom + direction * (event.altKey ? 25 : 10))
  else if (direction > 0) logJumpForward(0.1)
  else logJumpBack(0.1)
}
