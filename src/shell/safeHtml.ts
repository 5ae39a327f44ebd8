import DOMPurify from 'dompurify'
import type { Directive } from 'vue'

/** Ready when markup first needs it: what shows none runs without a page. */
let isReady = false

function prepare() {
  isReady = true
  // Whatever replaced the page would cut the link to the board.
  DOMPurify.setConfig({ FORBID_TAGS: ['form'] })
  DOMPurify.addHook('afterSanitizeAttributes', (element) => {
    if (!element.matches('a, area')) return
    if (element.getAttribute('href') || element.getAttribute('xlink:href')) {
      element.setAttribute('target', '_blank')
      element.setAttribute('rel', 'noopener noreferrer')
    } else {
      element.removeAttribute('href')
    }
  })
}

/** Formatting without attributes, and escaped signs: most messages hold nothing else. */
const harmlessMarkup = /<\/?(?:b|br|code|em|i|strong)>|&(?:amp|lt|gt|quot|#39);/g

/** The harmless part of an HTML text: formatting stays, everything active goes. */
export function sanitize(html: string): string {
  if (!/[<&]/.test(html.replace(harmlessMarkup, ''))) return html
  if (!isReady) prepare()
  return DOMPurify.sanitize(html)
}

/** The way by which HTML of our own reaches the page: `<p v-safe-html="message" />`. */
export const vSafeHtml: Directive<HTMLElement, string | undefined> = (
  element,
  { value, oldValue },
) => {
  if (value !== oldValue) element.innerHTML = sanitize(value ?? '')
}
