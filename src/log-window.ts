/*
 * Mounts the log app when the window carries both a log channel and translations, and closes the
 * window otherwise. Following the translations, mirroring the theme and connecting the channel
 * each give a function to stop it, and all of these run when the page is hidden.
 */
import '@/shell/storeRoot'
import ui from '@nuxt/ui/vue-plugin'
import { createApp } from 'vue'
import { i18n, t } from '@/shell/i18n'
import { connectLogChannel } from '@/shell/log/channel'
import type { LogWindow as Opened } from '@/shell/log/channel'
import LogWindow from '@/shell/log/LogWindow.vue'
import { storeRoot } from '@/shell/storeRoot'
import { mirrorTheme } from '@/shell/theme'
import '@/styles/main.css'

// The page of the detached log window. Opened by hand, it has nobody to follow.
const { logChannel, translations, opener } = window as Opened
if (logChannel && translations) {
  const stops = [i18n.follow(translations)]
  if (opener) stops.push(mirrorTheme((opener as Window).document, document))
  document.title = t('tabLog')
  createApp(LogWindow).use(storeRoot).use(ui).mount('#app')
  stops.push(connectLogChannel(logChannel))
  addEventListener('pagehide', () => stops.forEach((stop) => stop()))
} else {
  close()
}
