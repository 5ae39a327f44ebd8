/** What the application runs in, and how to reach the shells around it. */

/** The desktop shell's bridge, as its preload script puts it into the page. */
export interface DesktopBridge {
  invoke<T>(command: string, values?: Record<string, unknown>): Promise<T>
  listen<T>(event: string, handler: (payload: T) => void): Promise<() => void>
  channel<T>(handler: (message: T) => void): unknown
}

/** The mobile shells' bridge: native plugins by name. */
export interface NativeBridge {
  platform: 'android' | 'ios'
  plugin(name: string): unknown
}

interface Page {
  dravolinexDesktop?: DesktopBridge
  dravolinexNative?: NativeBridge
}

// Asked anew each time: a test, or a shell that is slow to start, may put a bridge there later.
const page = () => globalThis as Page
export const desktopBridge = () => page().dravolinexDesktop
export const nativePlugin = (name: string) => page().dravolinexNative?.plugin(name)

/** An address of the application's own files, wherever the page itself was opened. */
export const appUrl = (path: string) =>
  new URL(import.meta.env.BASE_URL + path, location.origin).href

interface UserAgentData {
  platform: string
  brands: { brand: string }[]
}
export const userAgentData = () =>
  (navigator as Navigator & { userAgentData?: UserAgentData }).userAgentData

const operatingSystems: [sign: RegExp, name: string][] = [
  [/android/i, 'Android'],
  [/iphone|ipad|\bios\b/i, 'iOS'],
  [/win/i, 'Windows'],
  [/mac/i, 'MacOS'],
  [/cros|chrome os/i, 'ChromeOS'],
  [/linux|x11/i, 'Linux'],
]

export function operatingSystemName(): string {
  const clue = userAgentData()?.platform || navigator.userAgent
  return operatingSystems.find(([sign]) => sign.test(clue))?.[1] ?? 'Unknown'
}

export const isNativeShell = () => page().dravolinexNative !== undefined
export const isAndroidShell = () => page().dravolinexNative?.platform === 'android'
export const isIosShell = () => page().dravolinexNative?.platform === 'ios'
export const isDesktopShell = () => desktopBridge() !== undefined
export const isMacDesktopShell = () => isDesktopShell() && operatingSystemName() === 'MacOS'
export const hasDesktopFileAccess = isDesktopShell

export const isChromiumBrowser = () =>
  userAgentData()?.brands.some(({ brand }) => brand === 'Chromium') ??
  /chrome|chromium/i.test(navigator.userAgent)

/** A page that a board or bridge serves itself, and that reaches it by WebSocket. */
export const isEmbeddedDeployment = () =>
  document.querySelector<HTMLMetaElement>('meta[name="dv-transport"]')?.content === 'websocket'

/** Chrome on Android has the interface, too, but no port for it: only paired Bluetooth devices of old. */
const hasWebSerial = () => 'serial' in navigator && operatingSystemName() !== 'Android'
export const hasSerialSupport = () => isAndroidShell() || isDesktopShell() || hasWebSerial()
export const hasBluetoothSupport = () =>
  isAndroidShell() || isMacDesktopShell() || 'bluetooth' in navigator
export const hasUsbSupport = () => isAndroidShell() || 'usb' in navigator

export const isNetworkOnlyBrowser = () =>
  'WebSocket' in globalThis &&
  !isEmbeddedDeployment() &&
  !isNativeShell() &&
  !isDesktopShell() &&
  !hasSerialSupport() &&
  !hasBluetoothSupport() &&
  !hasUsbSupport()
