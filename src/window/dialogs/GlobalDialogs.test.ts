// @vitest-environment jsdom
import ui from '@nuxt/ui/vue-plugin'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp } from 'vue'
import type { App } from 'vue'
import { getConnectionLifecycle } from '@/shell/connection'
import { useDialogStore } from '@/shell/dialogs/store'
import { useDialog } from '@/shell/dialogs/useDialog'
import GlobalDialogs from './GlobalDialogs.vue'

let app: App
// The clock is faked before mounting, so that timers set by the components obey `pass`. The app
// gets the same Pinia that is active for the test, so both work on the same stores.
beforeEach(() => {
  vi.useFakeTimers()
  const pinia = createPinia()
  setActivePinia(pinia)
  app = createApp(GlobalDialogs).use(pinia).use(ui)
  app.mount(document.body.appendChild(document.createElement('div')))
})
afterEach(() => {
  app.unmount()
  vi.useRealTimers()
})

/**
 * The async variant also lets promises run between timers, which Vue needs to render.
 */
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds)
const title = () => document.querySelector('[role=dialog] h2')?.textContent
const progress = () => document.querySelector('[role=progressbar]')?.getAttribute('aria-valuenow')

// The second dialog opens while the first is still there. Its answer must hold profile 2 from its
// own list, not the 0 chosen in the first; with no rate profiles to choose from, that part is
// null.
it('starts a dialog afresh that takes the place of one of its type', async () => {
  const { openCopyProfile } = useDialog()
  const copy = vi.fn()
  openCopyProfile('Copy', '', [{ value: 0, label: 'Profile 1' }], [])
  await pass(100)
  openCopyProfile('Copy', '', [{ value: 2, label: 'Profile 3' }], [], copy)
  await pass(100)
  const buttons = document.querySelectorAll<HTMLElement>('[role=dialog] [data-slot=footer] button')
  buttons[1]?.click()
  expect(copy).toHaveBeenCalledWith({ profile: 2, rateProfile: null })
})

it('shows how long a rebooting board may take, what came of it, and goes', async () => {
  const lifecycle = getConnectionLifecycle()
  lifecycle.requestReboot(2000)
  useDialogStore().open('RebootDialog')
  // 500 of 2000 ms are 25 percent.
  await pass(500)
  expect([title(), progress()]).toEqual(['rebootFlightController', '25'])

  lifecycle.concludeReboot('lost')
  // Even after a minute the failure is still shown, without a progress bar.
  await pass(60_000)
  expect([title(), progress()]).toEqual(['rebootFlightControllerFailed', undefined])

  // It has come after all, and restarts once more.
  lifecycle.requestReboot(2000)
  await pass(1000)
  expect([title(), progress()]).toEqual(['rebootFlightController', '50'])

  lifecycle.boardReady('CONNECTED')
  // Success stays readable for 900 ms and is gone after 1000.
  await pass(900)
  expect(title()).toBe('rebootFlightControllerReady')
  await pass(100)
  expect(title()).toBeUndefined()
})

// The reboot dialog has been replaced by the time its reboot is over, so closing then must spare
// the dialog now open.
it('closes with a finished reboot no dialog but its own', async () => {
  useDialogStore().open('RebootDialog')
  await pass(500)
  useDialog().openInfo('Connection lost', 'The board does not answer.')
  await pass(5000)
  expect(title()).toBe('Connection lost')
})

// Without `closeable`, Escape does nothing: the promise stays pending and the question stays open.
// With it, leaving counts as no.
it.each([
  [{}, undefined],
  [{ closeable: true }, false],
])('a question with %o that is left by Escape is answered by %s', async (options, expected) => {
  let answer: boolean | undefined
  void useDialog()
    .showYesNo('Delete?', '', options)
    .then((isYes) => (answer = isYes))
  await pass(100)
  const escape = { key: 'Escape', bubbles: true, cancelable: true }
  document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', escape))
  await pass(100)
  expect([answer, title()]).toEqual([expected, expected === undefined ? 'Delete?' : undefined])
})
