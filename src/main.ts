import '@/shell/storeRoot'
import ui from '@nuxt/ui/vue-plugin'
import { createApp } from 'vue'
import { isMspCancelledError } from '@/msp/errors'
import { i18n } from '@/shell/i18n'
import { startLogChannel } from '@/shell/log/channel'
import { storeRoot } from '@/shell/storeRoot'
import App from '@/window/App.vue'
import { initializeAfterI18n, openOptionsOnFirstRun, purgeStaleStorage } from '@/window/start'
import '@/styles/main.css'

// A request that a tab change cancelled is nobody's fault.
addEventListener('unhandledrejection', (event) => {
  if (isMspCancelledError(event.reason)) event.preventDefault()
})

purgeStaleStorage()
await i18n.init()
createApp(App).use(storeRoot).use(ui).mount('#main-wrapper')
startLogChannel()
initializeAfterI18n()
openOptionsOnFirstRun()
