import '@/shell/storeRoot'
import ui from '@nuxt/ui/vue-plugin'
import { createApp } from 'vue'
import type { EmulatorPage } from '@/components/tabs/receiver/emulatorPage'
import ReceiverMspWindow from '@/components/tabs/receiver/ReceiverMspWindow.vue'
import { i18n, t } from '@/shell/i18n'
import { storeRoot } from '@/shell/storeRoot'
import { mirrorTheme } from '@/shell/theme'
import '@/styles/main.css'

// The page of the Radio Emulator. Opened by hand or loaded anew, it has no board to send to.
const { setRawRx, i18n: translations, opener } = window as EmulatorPage
if (setRawRx && translations) {
  const stops = [i18n.follow(translations)]
  if (opener) stops.push(mirrorTheme((opener as Window).document, document))
  document.title = t('receiverButtonSticks')
  createApp(ReceiverMspWindow).use(storeRoot).use(ui).mount('#app')
  addEventListener('pagehide', () => stops.forEach((stop) => stop()))
} else {
  close()
}
