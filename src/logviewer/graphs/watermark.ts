/*
 * Paints a picture over the graphs at a place, size and opacity given in percent, and asks for a
 * redraw once it has loaded.
 */
import { useGraphStore } from '@/logviewer/stores/graph'
import type { UserSettings } from '@/logviewer/stores/settings'
import { shareOf, type GraphView } from './view'

/** The pilot's own picture on the graphs. */
export class Watermark {
  private image: HTMLImageElement | undefined

  load(source: string | null) {
    this.image = source ? new Image() : undefined
    if (!this.image || !source) return
    this.image.onload = () => useGraphStore().invalidateGraph?.()
    this.image.src = source
  }

  draw({ context, width, height }: GraphView, placement: UserSettings['watermark']) {
    const { image } = this
    // The natural width is 0 while the picture loads or after it failed.
    if (!image?.naturalWidth) return
    const scale = shareOf(placement.size)
    context.globalAlpha = shareOf(placement.transparency)
    context.drawImage(
      image,
      width * shareOf(placement.left),
      height * shareOf(placement.top),
      image.width * scale,
      image.height * scale,
    )
    // Later drawing on this shared context would otherwise be translucent too.
    context.globalAlpha = 1
  }
}
