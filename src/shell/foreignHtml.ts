import DOMPurify from 'dompurify'
import type { Directive } from 'vue'

// Names and classes would take our own styles and places; a style sheet would take the whole page.
const outOfPlace = ['class', 'for', 'id', 'name']
const media = 'audio image img picture source svg video'
const controls =
  'button datalist fieldset form input label legend meter optgroup option output progress select textarea'

/** All that a text needs. Some others would ask a host, as `background` does. */
const ofTexts = 'href title align start colspan rowspan dir lang'.split(' ')

/** Apart from the one for our own texts, which may have all of these. */
const purifier = DOMPurify()

/**
 * The way for HTML that others wrote: `<div v-foreign-html="tile" />`. It is drawn within the
 * element's box, and has no say outside. With the modifier `unstyled` it looks like our own texts,
 * and asks no host for its pictures.
 */
export const vForeignHtml: Directive<HTMLElement, string | undefined, 'unstyled'> = (
  element,
  { value, oldValue, modifiers },
) => {
  element.style.setProperty('contain', 'content')
  if (value === oldValue) return
  element.innerHTML = purifier.sanitize(value ?? '', {
    FORBID_TAGS: `style ${controls} ${modifiers.unstyled ? media : ''}`.split(' '),
    ...(modifiers.unstyled
      ? { ALLOWED_ATTR: ofTexts, ALLOW_DATA_ATTR: false, ALLOW_ARIA_ATTR: false }
      : { FORBID_ATTR: outOfPlace }),
  })
  // Whatever replaced the page would cut the link to the board.
  for (const link of element.querySelectorAll('a, area')) {
    link.setAttribute('target', '_blank')
    link.setAttribute('rel', 'noopener noreferrer')
  }
}
