// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { expectErrors } from '../../test/console'
import { AndroidDfuTransport } from './dfu/androidDfuTransport'
import { BrowserUsbTransport } from './dfu/browserUsbTransport'
import { DFUAuthRequiredError, DfuProtocol } from './dfuProtocol'

/**
 * The path comes from the serial number where there is one, else from the two ids in decimal:
 * 0x0483 is 1155 and 0xdf11 is 57105. Two boards without a serial number therefore share
 * `usb_1155_57105`.
 */
const dfu = (serialNumber?: string) => ({
  vendorId: 0x0483,
  productId: 0xdf11,
  productName: 'STM32 BOOTLOADER',
  serialNumber,
})
const mouse = { vendorId: 1, productId: 2, serialNumber: 'M' }

class ScriptedUsb extends EventTarget {
  devices: object[] = []
  /**
   * Reads `devices` anew at each call, so a test changes the next answer by assigning another
   * array.
   */
  getDevices = async () => this.devices
  /**
   * Rejects, as a browser does when its chooser is dismissed. `DfuProtocol.requestPermission` logs
   * that and gives undefined.
   */
  requestDevice = async (): Promise<object> => {
    throw new Error('No device selected.')
  }
  notify(event: string, device: object) {
    this.dispatchEvent(Object.assign(new Event(event), { device }))
  }
}

function startBrowser() {
  const usb = new ScriptedUsb()
  vi.stubGlobal('navigator', { usb })
  return { usb, protocol: new DfuProtocol(new BrowserUsbTransport()) }
}

it('knows boards in DFU mode from other USB devices', async () => {
  expectErrors(/User didn't select any USB device/)
  const { usb, protocol } = startBrowser()
  const events: string[] = []
  protocol.on('addedDevice', ({ path }) => events.push(`+${path}`))
  protocol.on('removedDevice', ({ path }) => events.push(`-${path}`))
  usb.devices = [mouse, dfu('A'), dfu()]
  expect(await protocol.getDevices()).toMatchObject([
    { path: 'usb_A', displayName: 'Dravolinex STM32 BOOTLOADER' },
    { path: 'usb_1155_57105' },
  ])
  // The mouse comes and goes, too, but leaves no event: the filter holds for announcements as well
  // as for the list. Listing the boards above announced nothing either.
  for (const device of [mouse, dfu('B')]) {
    usb.notify('connect', device)
    usb.notify('disconnect', device)
  }
  expect(events).toEqual(['+usb_B', '-usb_B'])
  expect(await protocol.requestPermission()).toBeUndefined()
})

it('waits for a board that was not there before, also for one that looks the same', async () => {
  const { usb, protocol } = startBrowser()
  usb.devices = [dfu(), dfu('A')]
  // Boards that are there when the wait begins do not count, so 5 ms pass and the wait ends in the
  // error.
  await expect(protocol.waitForDfu(5, 1)).rejects.toThrow(DFUAuthRequiredError)
  const waiting = protocol.waitForDfu(1000, 1)
  // The new board has the same path as one that was there, so only the number of such paths, two
  // after one, tells that it came. The changed order must not matter.
  setTimeout(() => (usb.devices = [dfu('A'), dfu(), dfu()]), 5)
  expect((await waiting).path).toBe('usb_1155_57105')
})

it('lists what the plugin of the Android shell lists', async () => {
  const info = { deviceId: 1002, serialNumber: '', vendorId: 0x0483, productId: 0xdf11 }
  const handlers: Record<string, (info: object) => void> = {}
  const answer = async () => ({ devices: [info] })
  const plugin = {
    addListener: async (event: string, handler: () => void) => void (handlers[event] = handler),
    getDevices: answer,
    requestPermission: answer,
  }
  vi.stubGlobal('dravolinexNative', { platform: 'android', plugin: () => plugin })
  const protocol = new DfuProtocol(new AndroidDfuTransport())
  const events: string[] = []
  protocol.on('addedDevice', ({ path }) => events.push(`+${path}`))
  protocol.on('removedDevice', ({ path }) => events.push(`-${path}`))
  // Listeners are registered asynchronously. Without this wait the calls below could find no
  // handler, and `?.` would pass over them silently.
  await vi.waitFor(() => expect(Object.keys(handlers)).toHaveLength(2))

  handlers.deviceAttached?.(info)
  // A device attached twice is announced once.
  handlers.deviceAttached?.(info)
  const [listed] = await protocol.getDevices()
  expect(listed).toMatchObject({ path: 'usb_1002', displayName: 'Dravolinex DFU Device' })
  // `toBe` asks for the very record that was listed, not for an equal copy.
  expect(await protocol.requestPermission()).toBe(listed)
  handlers.deviceDetached?.(info)
  // The plugin still lists the device after its detach, so the wait finds it at once and announces
  // it again: the third event below.
  expect(await protocol.waitForDfu()).toMatchObject({ path: 'usb_1002' })
  expect(events).toEqual(['+usb_1002', '-usb_1002', '+usb_1002'])
})
