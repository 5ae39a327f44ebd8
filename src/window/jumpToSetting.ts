import { useNavigationStore } from '@/shell/tabs/navigation'
import { tabAdapters } from '@/shell/tabs/view'
import { pointAt, unfoldAround } from '@/shell/ui/reveal'

/** Where a setting is: its tab, the part of the tab, and the mark on its element. */
export interface SettingPlace {
  tab: string
  subtab?: string
  searchId: string
  /** The marks of what makes it appear, the nearest first. */
  openers?: readonly string[]
}

const attempts = 30
const pause = 100
/** After so many, a setting that has not turned up is hidden. */
const patience = 5

const wait = (ms: number) => new Promise((done) => setTimeout(done, ms))

const rows = '[data-setting-search-id]'

/** A slow link takes its time. Beside settings that show, only a map or a picture is still on its way. */
const isLoading = () =>
  useNavigationStore().tabSwitchInProgress ||
  (document.querySelector('main [data-loading]') !== null &&
    document.querySelector(`main ${rows}`) === null)

/**
 * Brings a setting into view once its tab has loaded, chosen the right part and unfolded its boxes. One
 * that is hidden just now gives way to what makes it appear; what does not turn up within three
 * seconds is not there.
 */
export async function jumpToSetting(place: SettingPlace): Promise<void> {
  const { tab, subtab, searchId, openers = [] } = place
  let subtabDone = subtab === undefined
  for (let attempt = 0; attempt < attempts; attempt++) {
    do await wait(pause)
    while (isLoading())
    const selectSubtab = tabAdapters[tab]?.tabComponent?.selectSubtab
    if (!subtabDone && subtab !== undefined && selectSubtab) {
      selectSubtab(subtab)
      subtabDone = true
      continue
    }
    const marked = [...document.querySelectorAll<HTMLElement>(rows)]
    const element = [searchId, ...(attempt < patience ? [] : openers)]
      .map((mark) => marked.find(({ dataset }) => dataset.settingSearchId === mark))
      .find(Boolean)
    if (!element || unfoldAround(element) || !element.offsetParent) continue
    pointAt(element)
    return
  }
}
