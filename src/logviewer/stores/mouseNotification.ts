import { sanitize } from '@/shell/safeHtml'

interface NoticeOptions {
  x?: number
  y?: number
  /** In milliseconds. */
  delay?: number
  messageClass?: string
  /** Such as "bottom right" or "middle center"; at the pointer when absent. */
  align?: string
  margin?: number
}

let removal: ReturnType<typeof setTimeout> | undefined

/** Where a notice begins along one side of the target, on which it leaves `space` free. */
function alignedStart(align: string, middle: string, end: string, space: number, margin: number) {
  if (align.includes(end)) return space - margin
  return align.includes(middle) ? (space - margin) / 2 : margin
}

/** A short notice near the pointer, such as what a turn of the wheel changed. */
export const mouseNotification = {
  /** Shows a message, which may hold HTML, over `target` for a moment. */
  show(
    target: Element | string,
    message: string,
    { x = 0, y = 0, delay, messageClass, align, margin = 10 }: NoticeOptions = {},
  ) {
    const container = document.getElementById('mouseNotification')
    const anchor = typeof target === 'string' ? document.querySelector(target) : target
    if (!container || !anchor) return

    const notice = document.createElement('div')
    notice.id = 'mouse-notification'
    notice.className = messageClass ?? 'mouseNotification-box'
    notice.innerHTML = sanitize(message)
    container.replaceChildren(notice)
    clearTimeout(removal)
    removal = setTimeout(() => notice.remove(), delay || 1000)

    // Boxes and the pointer are measured on the screen, styles before the interface is scaled.
    const room = anchor.getBoundingClientRect()
    const box = container.getBoundingClientRect()
    const scale = box.width / container.offsetWidth || 1
    const spaceAcross = (room.width - box.width) / scale
    const spaceDown = (room.height - box.height) / scale
    const left = align
      ? alignedStart(align, 'center', 'right', spaceAcross, margin)
      : (x - room.left) / scale + margin
    const top = align
      ? alignedStart(align, 'middle', 'bottom', spaceDown, margin)
      : (y - room.top) / scale + margin
    container.style.left = `${Math.min(left, spaceAcross - margin)}px`
    container.style.top = `${top}px`
  },
}
