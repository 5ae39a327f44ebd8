import { useConnectionStore } from './connection'
import { useDialog } from './dialogs/useDialog'
import { i18n, t } from './i18n'
import { writeAppLog } from './log/store'
import { appUrl } from './platform'

const ask = (address: string) =>
  fetch(address, { cache: 'no-cache', signal: AbortSignal.timeout(5000) })

/** The script with which a page starts. Each version has another. */
const scriptOf = (page: Document) =>
  page.querySelector('script[type="module"]')?.getAttribute('src')

/** Whether the server has another version than this page, and all that it takes to start it. */
async function isNewVersionServed(): Promise<boolean> {
  try {
    const page = await (await ask(appUrl(''))).text()
    const script = scriptOf(new DOMParser().parseFromString(page, 'text/html'))
    if (!script || script === scriptOf(document)) return false
    // A server that still lacks it may answer with a page.
    const type = (await ask(script)).headers.get('Content-Type')
    return type?.includes('javascript') ?? false
  } catch {
    return false // It can't be reached.
  }
}

const isBoardBusy = () => {
  const { connectLock, flashingInProgress } = useConnectionStore()
  return connectLock || flashingInProgress
}

async function offer(): Promise<boolean> {
  if (!(await isNewVersionServed()) || isBoardBusy()) return false
  useDialog().openYesNo(
    t('newVersionTitle'),
    t('newVersionText'),
    () => {
      if (!isBoardBusy()) location.reload()
      else writeAppLog(i18n.getMessage('tabSwitchWaitForOperation'), { failure: true })
    },
    undefined,
    { yesText: t('newVersionReload'), noText: t('cancel'), destructive: true },
  )
  return true
}

let offered: Promise<boolean> | undefined

/**
 * Where no worker keeps the application, a new version on the server takes the files of the old one
 * away that a page has not loaded yet. Gives whether that is why one is missing; the pilot then knows.
 */
export const offerNewVersion = () =>
  (offered ??= offer().finally(() => {
    offered = undefined
  }))
