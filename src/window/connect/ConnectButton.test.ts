// @vitest-environment jsdom
import UApp from '@nuxt/ui/components/App.vue'
import ui from '@nuxt/ui/vue-plugin'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createApp, h, nextTick } from 'vue'
import type { App } from 'vue'
import { useConnectionBookmarks } from '@/connection/connectionBookmarks'
import { useConnectionStore } from '@/shell/connection'
import { i18n } from '@/shell/i18n'
import { getConfig } from '@/shell/settings'
import { vm } from '@/shell/vm'

// Runs before the static imports are evaluated, so that modules which look for `navigator.serial`
// while they load find one, without any ports.
vi.hoisted(() => {
  const serialPorts = Object.assign(new EventTarget(), { getPorts: async () => [] })
  Object.assign(navigator, { serial: serialPorts })
})
const connectDisconnect = vi.fn()
// Unlike `vi.mock`, this is not hoisted and counts only for later imports. That is why the two
// modules below are imported dynamically, after it.
vi.doMock('@/msp/session/serialBackend', () => ({ connectDisconnect }))
const { DeviceHandler } = await import('@/connection/deviceHandler')
const { default: ConnectButton } = await import('./ConnectButton.vue')

const stm = { path: 'serial_0', displayName: 'Dravolinex STM Electronics' }
const espressif = { path: 'serial_1', displayName: 'Dravolinex Espressif' }
/**
 * The apostrophe would give away a label that is escaped once too often.
 */
const bridge = { path: 'tcp://10.0.0.5:5761', displayName: "Bob's" }

const askForDevice = vi.spyOn(DeviceHandler, 'requestDevicePermission')

let app: App
beforeEach(() => {
  localStorage.clear()
  vi.clearAllMocks()
  // Clearing the mocks is not relied on to undo an answer that an earlier test has set, so the
  // default is set anew: the request resolves and nothing gets selected.
  askForDevice.mockResolvedValue()
  const pinia = createPinia()
  setActivePinia(pinia)
  // The handler is one object for the whole module, so whatever the tests change in it has to be
  // put back here.
  Object.assign(DeviceHandler, {
    currentSerialPorts: [espressif],
    currentTcpPorts: [bridge],
    showSerialOption: true,
    showVirtualMode: true,
    showManualMode: true,
  })
  Object.assign(DeviceHandler.devicePicker, { selectedDevice: 'noselection', portOverride: 'COM3' })
  vm.expertMode = false
  // Elsewhere the tests expect bare message keys. This message needs a text with a place for the
  // name, to show that it is filled in.
  i18n.addResources({ disconnectBridge: 'Disconnect ({{1}})' })
  const window = () => h(UApp, { toaster: null }, () => h(ConnectButton, { form: 'wide' }))
  app = createApp(window).use(pinia).use(ui)
  app.mount(document.body.appendChild(document.createElement('div')))
})
afterEach(() => {
  app.unmount()
  // Unmounting leaves the container in the body, and the helpers below search the whole document.
  document.body.replaceChildren()
})

const button = (part: string) => document.querySelector<HTMLElement>(`button.${part}`)
const settled = () => new Promise((done) => setTimeout(done, 20))

async function press(part: string) {
  button(part)?.click()
  await settled()
}

/**
 * Opens the menu by keyboard. The prefix match also finds items with the role `menuitemcheckbox`.
 */
async function openMenu() {
  button('arrow')?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  await settled()
  return [...document.querySelectorAll<HTMLElement>('[role^=menuitem]')]
}

// `serial_9` is not among the ports and `virtual` needs expert mode, so a selection that cannot be
// used has to read like none. For `manual`, the override `COM3` has to find the bookmark saved as
// `com3`.
it.each([
  ['noselection', false, 'connect'],
  ['serial_1', false, espressif.displayName],
  ['serial_9', false, 'connect'],
  ['virtual', true, 'connectVirtual'],
  ['manual', true, 'Workshop'],
  ['manual', false, 'connect'],
])('says what a click connects to: %s, expert mode %s', async (selected, expertMode, label) => {
  useConnectionBookmarks().save('com3', 'Workshop')
  DeviceHandler.devicePicker.selectedDevice = selected
  vm.expertMode = expertMode
  await nextTick()
  expect(button('main')?.textContent?.trim()).toBe(label)
})

it.each([
  ['serial_1', 'disconnect'],
  ['bluetooth-1', 'disconnectBluetooth'],
  [bridge.path, "Disconnect (Bob's)"],
  ['wss://a', 'disconnectManual'],
  ['virtual', 'disconnectVirtual'],
])('says what a click disconnects from: %s', async (connectedTo, label) => {
  useConnectionStore().link = { is: 'CONNECTED', path: connectedTo }
  await nextTick()
  expect(button('main')?.textContent?.trim()).toBe(label)
})

it('takes a double click for one: by the second one, the button may do the opposite', async () => {
  DeviceHandler.devicePicker.selectedDevice = espressif.path
  // Browsers count successive clicks in `detail`, so the second click of a double click carries 2.
  // Both are sent in one go, before the button can be drawn anew.
  for (const detail of [1, 2]) button('main')?.dispatchEvent(new MouseEvent('click', { detail }))
  expect(connectDisconnect).toHaveBeenCalledTimes(1)
})

it('disconnects only while there is a link: a second press must not open a new one', async () => {
  const connection = useConnectionStore()
  connection.link = { is: 'CONNECTED' }
  await nextTick()
  await press('main')
  // The mocked `connectDisconnect` leaves the link alone, so the test ends it. The press follows
  // before the next rendering, when the button still offers to disconnect.
  connection.link = { is: 'IDLE' }
  await press('main')
  expect(connectDisconnect).toHaveBeenCalledTimes(1)
})

/**
 * Stands for the pilot's choice: `connect` looks at the selection again once the request has
 * resolved.
 */
const grant = async () => {
  DeviceHandler.devicePicker.selectedDevice = stm.path
}
/**
 * The link is already being opened when the request resolves, so `connect` must not call
 * `connectDisconnect` on top of it.
 */
const grantAndConnect = async () => {
  await grant()
  useConnectionStore().link = { is: 'CONNECTING' }
}
// With `stm` in the list, `selectActivePort` has to find it, and nobody is asked. Without expert
// mode, `usableSelection` turns `virtual` into `noselection`; no port is left to choose, so the
// request goes out once, and as it selects nothing, no connection follows.
it.each([
  ['the selected device', 'serial_1', [espressif], grant, { asked: 0, connected: 1 }],
  ['a likely flight controller', 'noselection', [stm], grant, { asked: 0, connected: 1 }],
  ['a device that the pilot grants', 'noselection', [], grant, { asked: 1, connected: 1 }],
  ['nothing that he denies', 'noselection', [], async () => {}, { asked: 1, connected: 0 }],
  ['once, with auto-connect', 'noselection', [], grantAndConnect, { asked: 1, connected: 0 }],
  [
    'no virtual board without expert mode',
    'virtual',
    [],
    async () => {},
    { asked: 1, connected: 0 },
  ],
])('connects to %s', async (_, selected, ports, answer, expected) => {
  DeviceHandler.currentSerialPorts = ports
  DeviceHandler.devicePicker.selectedDevice = selected
  askForDevice.mockImplementation(answer)
  await press('main')
  const { length: asked } = askForDevice.mock.calls
  expect({ asked, connected: connectDisconnect.mock.calls.length }).toEqual(expected)
})

it('asks for an address where there is no device to ask for', async () => {
  DeviceHandler.showSerialOption = false
  await press('main')
  const address = document.querySelector<HTMLInputElement>('[role=dialog] input')
  // The dialog starts from the address kept last, here the override set before each test.
  expect(address?.value).toBe('COM3')

  // The spaces around the address must be gone from both the picker and the settings.
  if (address) address.value = ' ws://10.0.0.7 '
  address?.dispatchEvent(new Event('input'))
  // `requestSubmit` fires the submit event that the dialog listens for; `submit` would skip it.
  address?.form?.requestSubmit()
  await settled()
  expect(connectDisconnect).toHaveBeenCalledTimes(1)
  expect(DeviceHandler.devicePicker).toMatchObject({
    selectedDevice: 'manual',
    portOverride: 'ws://10.0.0.7',
  })
  expect(getConfig('portOverride')).toEqual({ portOverride: 'ws://10.0.0.7' })
})

it('offers every device, and the saved addresses that this platform can open', async () => {
  vm.expertMode = true
  useConnectionBookmarks().save('tcp://10.0.0.8', 'TCP')
  await nextTick()
  const items = await openMenu()
  // The address just saved as `TCP` must not appear, while the bridge, which is among the current
  // ports, does.
  expect(items.map((item) => item.textContent?.trim())).toEqual([
    espressif.displayName,
    bridge.displayName,
    'portsSelectVirtual',
    'Dravolinex SITL',
    'portsSelectManual',
    'portsSelectPermission',
    'autoConnect',
  ])

  items.at(-1)?.click()
  await settled()
  expect(getConfig('autoConnect')).toEqual({ autoConnect: true })

  // A board that has connected by itself meanwhile stays connected.
  useConnectionStore().link = { is: 'CONNECTING' }
  // This item was collected before the link came up, like a menu still open on the screen.
  // `selectAndConnect` has to return before it touches the selection.
  items[0]?.click()
  await settled()
  expect(connectDisconnect).not.toHaveBeenCalled()
})
