import type { Piece } from './cliText'

/** Beyond the first, the oldest lines go until the second remains. */
const maxLines = 32_000
const keptLines = 24_000

/**
 * The window that shows what the board prints: once a frame, and at its end unless the pilot has
 * scrolled away. Each line is a block of its own, or every change would lay out the whole text anew.
 */
export function createCliOutput() {
  let frameElement: HTMLElement | undefined
  let wrapper: HTMLElement | undefined
  let pending: Piece[] = []
  let flushing = 0
  let scrolling = 0
  let isAtBottom = true
  let lineHeight = 40

  const isNearBottom = () =>
    !frameElement ||
    frameElement.scrollHeight - frameElement.scrollTop - frameElement.clientHeight <= lineHeight

  function scrollToBottom() {
    cancelAnimationFrame(scrolling)
    scrolling = requestAnimationFrame(() => {
      scrolling = 0
      frameElement?.scrollTo({ top: frameElement.scrollHeight })
    })
  }

  function flush() {
    flushing = 0
    if (!wrapper) return
    const written = pending
    pending = []
    const news = document.createDocumentFragment()
    let line: Node = wrapper.lastChild ?? news.appendChild(document.createElement('div'))
    for (const { text, tone } of written) {
      text.split('\n').forEach((part, i) => {
        if (i > 0) line = news.appendChild(document.createElement('div'))
        if (part === '') return
        if (!tone) return line.appendChild(document.createTextNode(part))
        const span = line.appendChild(document.createElement('span'))
        span.className = tone
        span.textContent = part
      })
    }
    wrapper.append(news)
    if (wrapper.childNodes.length > maxLines) {
      wrapper.replaceChildren(...[...wrapper.childNodes].slice(-keptLines))
    }
    if (isAtBottom) scrollToBottom()
  }

  const sizes = new ResizeObserver(() => {
    if (!frameElement) return
    const height = parseFloat(getComputedStyle(frameElement).lineHeight)
    if (height > 0) lineHeight = height
    isAtBottom ||= isNearBottom()
    if (isAtBottom) scrollToBottom()
  })
  function followScrolling() {
    if (!flushing && !scrolling) isAtBottom = isNearBottom()
  }

  return {
    write(...pieces: Piece[]) {
      pending.push(...pieces)
      flushing ||= requestAnimationFrame(flush)
    },
    clear() {
      pending = []
      isAtBottom = true
      wrapper?.replaceChildren()
    },
    /** From now on, these elements show it. */
    start(scrolled: HTMLElement, lines: HTMLElement) {
      frameElement = scrolled
      wrapper = lines
      sizes.observe(scrolled)
      scrolled.addEventListener('scroll', followScrolling, { passive: true })
    },
    end() {
      cancelAnimationFrame(flushing)
      cancelAnimationFrame(scrolling)
      flushing = scrolling = 0
      pending = []
      sizes.disconnect()
      frameElement?.removeEventListener('scroll', followScrolling)
      isAtBottom = true
    },
  }
}
