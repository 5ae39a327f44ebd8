import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { useConnectionStore } from '@/shell/connection'
import { i18n } from '@/shell/i18n'
import { appUrl } from '@/shell/platform'
import { useNavigationStore } from '@/shell/tabs/navigation'
import type { EmulatorPage } from './emulatorPage'

/** Sends channels to the board; gives false once there is none that would take them. */
function setRawRx(channels: readonly number[]): boolean {
  if (!useConnectionStore().connectionValid || useNavigationStore().activeTab === 'cli') {
    return false
  }
  mspHelper.setRawRx(channels)
  return true
}

let emulator: EmulatorPage | null = null

/** Opens the Radio Emulator, or brings it to the front. It stays when the pilot goes to another tab. */
export function openEmulatorWindow(): void {
  if (emulator && !emulator.closed) {
    emulator.focus()
    return
  }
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
