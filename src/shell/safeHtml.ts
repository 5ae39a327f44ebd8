import DOMPurify from 'dompurify'
import type { Directive } from 'vue'

// A link that replaced the page would cut the link to the board.
DOMPurify.addHook('afterSanitizeAttributes', (element) => {
  if (element.tagName !== 'A') return
  if (element.getAttribute('href')) {
    element.setAttribute('target', '_blank')
    element.setAttribute('rel', 'noopener noreferrer')
  } else {
    element.removeAttribute('href')
  }
})

const markup = /[<&]/

// What has been cleaned once is clean: the log, say, stores and then shows the same text.
const clean = new Set<string>()

/** The harmless part of an HTML text: formatting stays, everything active goes. */
export function sanitize(html: string): string {
  if (!markup.test(html) || clean.has(html)) return html
  const harmless = DOMPurify.sanitize(html)
  if (clean.size > 2000) clean.clear()
  clean.add(harmless)
  return harmless
}

/** The one way by which HTML reaches the page: `<p v-safe-html="message" />`. */
export const vSafeHtml: Directive<HTMLElement, string | undefined> = (
  element,
  { value, oldValue },
) => {
  if (value !== oldValue) element.innerHTML = sanitize(value ?? '')
}
