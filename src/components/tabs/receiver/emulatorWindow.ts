import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { hasEnded, useConnectionStore } from '@/shell/connection'
import type { BoardLink } from '@/shell/connection'
import { i18n } from '@/shell/i18n'
import { appUrl } from '@/shell/platform'
import { useNavigationStore } from '@/shell/tabs/navigation'
import type { EmulatorPage } from './emulatorPage'

let emulator: EmulatorPage | null = null
/**
 * The one that it was opened for. Out of sight, its timer may rest for a minute, and the next craft must
 * not get the sticks of the one before.
 */
let link: BoardLink = { is: 'IDLE' }

/** Sends channels to the board; gives false once there is none that would take them. */
function setRawRx(channels: readonly number[]): boolean {
  const isValid = useConnectionStore().connectionValid && !hasEnded(link)
  if (!isValid || useNavigationStore().activeTab === 'cli') return false
  mspHelper.setRawRx(channels)
  return true
}

/** Opens the Radio Emulator, or brings it to the front. It stays when the pilot goes to another tab. */
export function openEmulatorWindow(): void {
  if (emulator && !emulator.closed && !hasEnded(link)) {
    emulator.focus()
    return
  }
  // One of the link before closes itself, and would give its name to the new one.
  emulator?.close()
  link = useConnectionStore().link
  const height = 600 + screen.height - screen.availHeight
  emulator = window.open(
    appUrl('receiver-msp.html'),
    'receiver_msp',
    `location=no,width=420,height=${height}`,
  )
  if (!emulator) return
  emulator.setRawRx = setRawRx
  emulator.i18n = i18n.translations
  addEventListener('pagehide', () => emulator?.close(), { once: true })
}
