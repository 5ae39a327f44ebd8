import { tabAdapters } from '@/shell/tabs/view'
import { pointAt, unfoldAround } from '@/shell/ui/reveal'

/** Where a setting is: its tab, the part of the tab, and the mark on its element. */
export interface SettingPlace {
  tab: string
  subtab?: string
  searchId: string
}

const attempts = 30
const pause = 100

const wait = (ms: number) => new Promise((done) => setTimeout(done, ms))

/**
 * Brings a setting into view once its tab has mounted, chosen the right part and unfolded its boxes.
 * What does not turn up within three seconds is not there.
 */
export async function jumpToSetting({ tab, subtab, searchId }: SettingPlace): Promise<void> {
  let subtabDone = subtab === undefined
  for (let attempt = 0; attempt < attempts; attempt++) {
    await wait(pause)
    const selectSubtab = tabAdapters[tab]?.tabComponent?.selectSubtab
    if (!subtabDone && subtab !== undefined && selectSubtab) {
      selectSubtab(subtab)
      subtabDone = true
      continue
    }
    const element = [...document.querySelectorAll<HTMLElement>('[data-setting-search-id]')].find(
      (one) => one.dataset.settingSearchId === searchId,
    )
    if (!element || unfoldAround(element) || !element.offsetParent) continue
    pointAt(element)
    return
  }
}
