// @vitest-environment jsdom
import UApp from '@nuxt/ui/components/App.vue'
import ui from '@nuxt/ui/vue-plugin'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp, h, ref } from 'vue'
import type { App } from 'vue'
import { eventBus } from '@/shell/eventBus'
import { getConfig } from '@/shell/settings'
import DevicePicker from './DevicePicker.vue'

/**
 * Lives outside `beforeEach` and is not reset: the second test starts with what the first has
 * selected.
 */
const picker = ref({
  selectedDevice: 'serial_0',
  selectedBauds: 115200,
  autoConnect: false,
  portOverride: 'COM3',
  virtualMspVersion: '1.46.0',
})

let app: App
beforeEach(() => {
  // jsdom has no `scrollIntoView`, and an open list calls it on its options.
  Element.prototype.scrollIntoView = () => {}
  const pinia = createPinia()
  setActivePinia(pinia)
  // Reads `picker.value` while rendering, so each change that the component emits comes back to it
  // as its new model, as with `v-model`.
  const window = () =>
    h(UApp, { toaster: null }, () =>
      h(DevicePicker, {
        modelValue: picker.value,
        'onUpdate:modelValue': (changed) => (picker.value = changed),
        serialDevices: [{ path: 'serial_0', displayName: 'STM' }],
        showBluetoothOption: false,
      }),
    )
  app = createApp(window).use(pinia).use(ui)
  app.mount(document.body.appendChild(document.createElement('div')))
})
afterEach(() => app.unmount())

const settled = () => new Promise((done) => setTimeout(done, 20))
const press = async (element: Element | null | undefined, key = 'Enter') => {
  element?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  await settled()
}

/**
 * The options are looked up only after the list has been opened. A label that is not found presses
 * nothing, and the expectations of the test then fail.
 */
async function choose(label: string) {
  await press(document.querySelector('[role=combobox]'))
  const options = [...document.querySelectorAll('[role=option]')]
  await press(options.find((option) => option.textContent?.trim() === label))
}

it('asks for a device, and then selects none', async () => {
  const ask = vi.fn()
  eventBus.$once('ports-input:request-permission-usb', ask)
  await choose('portsSelectPermissionDFU')
  expect(ask).toHaveBeenCalledOnce()
  // The entry is a request and no device, so it must not stay behind as the selection.
  expect(picker.value.selectedDevice).toBe('noselection')
})

it('takes an address, and keeps it', async () => {
  const change = vi.fn()
  eventBus.$once('ports-input:change', change)
  await choose('portsSelectManual')
  expect(change).toHaveBeenCalledWith('manual')

  // Looked up only now, after the manual entry has been chosen and drawn.
  const address = document.querySelector('input')
  if (address) address.value = 'ws://10.0.0.7'
  address?.dispatchEvent(new Event('input'))
  // Checked without waiting: the model and the settings both have to change while the input event
  // is being handled.
  expect(picker.value).toMatchObject({ selectedDevice: 'manual', portOverride: 'ws://10.0.0.7' })
  expect(getConfig('portOverride')).toEqual({ portOverride: 'ws://10.0.0.7' })
})
