import '@/shell/storeRoot'
import ui from '@nuxt/ui/vue-plugin'
import { createApp, defineAsyncComponent } from 'vue'
import { isMspCancelledError } from '@/msp/protocol/errors'
import { initializeSerialBackend } from '@/msp/session/serialBackend'
import { i18n } from '@/shell/i18n'
import { startLogChannel } from '@/shell/log/channel'
import { offerNewVersion } from '@/shell/newVersion'
import { storeRoot } from '@/shell/storeRoot'
import { applyStoredTheme } from '@/shell/theme'
import App from '@/window/App.vue'
import { keepForOffline } from '@/window/offline'
import {
  initializeAfterI18n,
  openOptionsOnFirstRun,
  purgeStaleStorage,
  showNetworkOnlyNotice,
  startServices,
} from '@/window/start'
import '@/styles/main.css'

// A request that a tab change cancelled is nobody's fault.
addEventListener('unhandledrejection', (event) => {
  if (isMspCancelledError(event.reason)) event.preventDefault()
})

// Also a dialog or a map has files that come when they are needed.
addEventListener('vite:preloadError', () => void offerNewVersion())

purgeStaleStorage()
applyStoredTheme() // before anything is drawn: nobody wants a white flash at night
await i18n.init()
createApp(App)
  .use(storeRoot)
  .use(ui)
  // For any view that lets the pilot choose a device; few do, so it comes when one is shown.
  .component(
    'DevicePicker',
    defineAsyncComponent(() => import('@/window/connect/DevicePicker.vue')),
  )
  .mount('#main-wrapper')
startLogChannel()
initializeAfterI18n()
startServices()
initializeSerialBackend()
showNetworkOnlyNotice(openOptionsOnFirstRun)
// Were it awaited here, WebKit could hang when a first visit is reloaded at once.
void keepForOffline()
