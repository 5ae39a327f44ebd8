import { i18n } from '.'
import type { TextKeyWith } from '.'

/** Stands for a link while sentences are told apart. */
const link = '\uE000'

/**
 * A text that holds a link, for `v-safe-html`. Without an address the sentence around the link is
 * left out, and a text of that one sentence is empty.
 */
export function linkedText(key: TextKeyWith<'address'>, address: string): string {
  const text = i18n.getMessage(key, { address })
  if (address) return text
  const sentences = new Intl.Segmenter(i18n.getUiLocale().code, { granularity: 'sentence' })
  return Array.from(sentences.segment(text.replace(/<a\b[^>]*>/g, link)), ({ segment }) => segment)
    .filter((sentence) => !sentence.includes(link))
    .join('')
    .trim()
}
