import { JSDOM } from 'jsdom'
import { milliseconds } from './measure'
import type { Bench } from './measure'

// The list of devices asks the page what it can connect to as soon as it loads.
const { window } = new JSDOM('', { url: 'http://localhost/' })
const { document, localStorage, WebSocket, navigator } = window
Object.defineProperty(globalThis, 'navigator', { value: navigator, configurable: true })
Object.assign(globalThis, { window, document, localStorage, WebSocket })
const { log, error } = console
console.log = console.error = () => {}
await import('../src/shell/storeRoot')
const { DeviceHandler } = await import('../src/connection/deviceHandler')
const { serial } = await import('../src/connection/serial')
Object.assign(console, { log, error })

const ports = Array.from({ length: 50 }, (_, i) => ({
  path: `serial_${(i * 7) % 50}`,
  displayName: `Dravolinex STM Electronics ${i}`,
}))

async function plugInHub() {
  DeviceHandler.showSerialOption = true
  serial.getDevices = async () => ports
  // A browser keeps what it logs for later; Node.js would write it all out.
  console.log = () => {}
  await Promise.all(ports.slice(-20).map((port) => DeviceHandler.handleDeviceAdded(port, 'serial')))
  console.log = log
  const { selectedDevice } = DeviceHandler.devicePicker
  if (selectedDevice !== ports.at(-1)?.path) throw new Error(`Selected ${selectedDevice}`)
}

export default {
  title: '20 of 50 devices plugged in at once',
  unit: 'ms',
  bar: 100,
  run: () => milliseconds(plugInHub),
} satisfies Bench
