import { i18n } from '@/shell/i18n'
import { getTabLabel } from '@/shell/tabs/switchTab'
import type { ShownEntry } from './searchEntries'
import type { SearchEntry } from './settingsSearchIndex'

/** The words of a text that may hold HTML. */
const words = (html: string) =>
  /[<&]/.test(html)
    ? new DOMParser().parseFromString(html, 'text/html').body.textContent.trim()
    : html.trim()

/** Puts an entry into the language of the pilot. */
export const showSearchEntry = (entry: SearchEntry): ShownEntry => ({
  ...entry,
  label: words(i18n.getMessage(entry.labelKey)),
  tabLabel: getTabLabel(entry.tab),
  // The search means all boxes of a kind, and gives none of them a number.
  sectionLabel: entry.sectionKey ? words(i18n.getMessage(entry.sectionKey, '')) : '',
})
