import { tabAdapters } from '@/shell/tabs/view'

/** Where a setting is: its tab, the part of the tab, and the mark on its element. */
export interface SettingPlace {
  tab: string
  subtab?: string
  searchId: string
}

const attempts = 30
const pause = 100

const wait = (ms: number) => new Promise((done) => setTimeout(done, ms))

/** Unfolds the boxes around an element; gives whether any was folded. */
function unfoldAround(element: Element): boolean {
  let unfolded = false
  let box = element.closest('[data-ui-box]')
  while (box) {
    const toggle = box.querySelector<HTMLElement>(':scope > [data-ui-box-toggle]')
    if (toggle?.ariaExpanded === 'false') {
      toggle.click()
      unfolded = true
    }
    box = box.parentElement?.closest('[data-ui-box]') ?? null
  }
  return unfolded
}

function pointAt(element: HTMLElement): void {
  element.scrollIntoView({ behavior: 'smooth', block: 'center' })
  if (!element.hasAttribute('tabindex')) {
    element.tabIndex = -1
    element.addEventListener('blur', () => element.removeAttribute('tabindex'), { once: true })
  }
  element.focus({ preventScroll: true })
  const ring = { boxShadow: '0 0 0 3px var(--ui-primary)' }
  const none = { boxShadow: '0 0 0 0 transparent' }
  element.animate([none, ring, none], { duration: 600, iterations: 3, easing: 'ease-out' })
}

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
