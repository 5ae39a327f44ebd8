/*
 * Measures the settings search twice: the ranking alone, and the whole way from a typed letter to
 * painted results. The first runs here on the search index with its English texts. The second
 * opens a browser, pretends that a board is connected, and types into the search dialog.
 */
import type { Page } from '@playwright/test'
import { rankSearchEntries } from '@/options/searchEntries'
import { settingsSearchIndex } from '@/options/settingsSearchIndex'
import texts from '../public/locales/en/messages.json'
import { storeOf } from '../test/storeOf'
import { inBrowser, typing } from './browser'
import { type Bench, medianTime } from './measure'

/**
 * Replaces the message keys by their texts, as the ranking works on labels. An entry without a
 * section gets an empty one.
 */
const entries = settingsSearchIndex.map((entry) => ({
  ...entry,
  label: texts[entry.labelKey].message,
  tabLabel: entry.tab,
  sectionLabel: entry.sectionKey ? texts[entry.sectionKey].message : '',
}))
// What a board with everything fitted adds.
const candidates = [...entries, ...entries.slice(0, 34)]

/** Each letter of some searches that find a lot, several times; gives the slowest. */
async function slowest(search: (query: string) => unknown): Promise<number> {
  const words = ['motor', 'gps', 'e', 'serial port']
  const medians: number[] = []
  // Searches for every beginning of each word, as someone typing would: gps gives g, gp and gps.
  // The four words make 20 searches.
  for (const query of words.flatMap((word) => [...word].map((_, i) => word.slice(0, i + 1)))) {
    medians.push(await medianTime(() => search(query)))
  }
  // The greatest of the medians, so a single slow run does not decide, but a slow query does.
  return Math.max(...medians)
}

/** Opens the search as if a board with every tab were connected. */
async function openSearch(page: Page, address: string) {
  await page.goto(address)
  await page.locator('.tab-landing').waitFor()
  // The void keeps the callback from returning the assigned object to the test.
  await (
    await storeOf(page, 'connection')
  ).evaluate((store) => void (store.link = { is: 'CONNECTED' }))
  // The page cannot see this module's variables, so the tabs are handed over as an argument.
  await (
    await storeOf(page, 'navigation')
  ).evaluate(
    (store, tabs) => (store.allowedTabs = tabs),
    settingsSearchIndex.map(({ tab }) => tab),
  )
  await page.keyboard.press('Control+k')
  // Typing goes to whatever has the focus.
  await page.locator('[role=dialog] input:focus').waitFor()
}

const benches: Bench[] = [
  {
    title: 'ranking 255 settings for a letter, the slowest',
    unit: 'ms',
    bar: 2,
    run: () => slowest((query) => rankSearchEntries(candidates, query)),
  },
  {
    title: 'from a letter typed to the painted results, the slowest',
    unit: 'ms',
    bar: 50,
    run: () =>
      inBrowser(async (page, address) => {
        // The search is open before typing starts, so loading the page is not part of the figure.
        await openSearch(page, address)
        return typing(page, 'serial', '[role=dialog] li')
      }),
  },
]
export default benches
