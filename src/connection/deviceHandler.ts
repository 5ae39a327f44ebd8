import { markRaw, reactive } from 'vue'
import { getConnectionLifecycle, useConnectionStore } from '@/shell/connection'
import { eventBus } from '@/shell/eventBus'
import { isExpertMode } from '@/shell/expertMode'
import {
  hasBluetoothSupport,
  hasSerialSupport,
  hasUsbSupport,
  isAndroidShell,
  isDesktopShell,
  isNetworkOnlyBrowser,
} from '@/shell/platform'
import { getConfig } from '@/shell/settings'
import { vm } from '@/shell/vm'
import { checkBrowserCompatibility } from './compatibility'
import { dfuProtocol } from './dfuProtocol'
import { serial } from './serial'
import type { DeviceRecord } from './transport'

/** The fields in which each kind of device is kept. */
const kinds = {
  serial: {
    ports: 'currentSerialPorts',
    available: 'portAvailable',
    offered: 'showSerialOption',
    label: 'serial',
  },
  bluetooth: {
    ports: 'currentBluetoothPorts',
    available: 'bluetoothAvailable',
    offered: 'showBluetoothOption',
    label: 'bluetooth',
  },
  usb: {
    ports: 'currentUsbPorts',
    available: 'dfuAvailable',
    offered: 'showUsbOption',
    label: 'DFU',
  },
  tcp: {
    ports: 'currentTcpPorts',
    available: 'tcpAvailable',
    offered: 'showTcpOption',
    label: 'bridge',
  },
} as const
type DeviceKind = keyof typeof kinds

/** DFU paths don't come this way: those devices are told by their own protocol. */
export function kindOf(path: string): DeviceKind {
  if (path.startsWith('bluetooth')) return 'bluetooth'
  return path.startsWith('tcp://') ? 'tcp' : 'serial'
}

/** By what a board is known again that comes back from a reboot, perhaps under another path. */
export interface DeviceDescription extends Pick<DeviceRecord, 'path' | 'vendorId' | 'productId'> {
  /** The number that the board itself gives, unlike any other of its make. */
  deviceIdentifier?: string
  /** The paths of devices that are certainly not this one. */
  others: string[]
}

/** A device with one of these in its name is most likely a flight controller. */
const preferredNames = ['AT32', 'CP210', 'SPR', 'STM']
const isPreferred = ({ displayName }: DeviceRecord) =>
  preferredNames.some((name) => displayName?.includes(name))

// "serial_2" comes before "serial_10".
const { compare } = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' })

checkBrowserCompatibility()

/** The devices that the application can connect to, and the one that it would connect to now. */
export const DeviceHandler = reactive({
  logHead: '[DEVICEHANDLER]',
  currentSerialPorts: [] as DeviceRecord[],
  currentUsbPorts: [] as DeviceRecord[],
  currentBluetoothPorts: [] as DeviceRecord[],
  currentTcpPorts: [] as DeviceRecord[],
  devicePicker: {
    /** The path of a device, or "noselection", "virtual" or "manual". */
    selectedDevice: 'noselection',
    selectedBauds: 115200,
    /** The address that "manual" stands for. */
    portOverride: getConfig(
      'portOverride',
      isNetworkOnlyBrowser() ? 'ws://127.0.0.1:6761' : '/dev/rfcomm0',
    ).portOverride,
    virtualMspVersion: getConfig('virtualMspVersion', '1.46.0').virtualMspVersion,
    autoConnect: getConfig('autoConnect', false).autoConnect,
  },
  get devicePickerDisabled(): boolean {
    return useConnectionStore().isBusy
  },
  /** What the selection stands for. */
  get selectedPath(): string {
    const { selectedDevice, portOverride } = this.devicePicker
    return selectedDevice === 'manual' ? portOverride : selectedDevice
  },
  bluetoothAvailable: false,
  dfuAvailable: false,
  portAvailable: false,
  tcpAvailable: false,
  showBluetoothOption: hasBluetoothSupport(),
  showSerialOption: hasSerialSupport(),
  showUsbOption: hasUsbSupport(),
  showTcpOption: isDesktopShell(),
  showVirtualMode: getConfig('showVirtualMode', false).showVirtualMode,
  showManualMode: getConfig('showManualMode', false).showManualMode,
  /** Whoever came by a link to an address can connect to it again, expert or not. */
  openedForAddress: false,
  showAllSerialDevices: getConfig('showAllSerialDevices', false).showAllSerialDevices,
  dfuProtocol: markRaw(dfuProtocol),

  async initialize() {
    for (const kind of ['bluetooth', 'serial', 'usb'] as const) {
      eventBus.$on(`ports-input:request-permission-${kind}`, () =>
        this.requestDevicePermission(kind),
      )
    }
    eventBus.$on('ports-input:change', (path) => (this.devicePicker.selectedDevice = path))
    serial.on('addedDevice', (device) => this.handleDeviceAdded(device, kindOf(device.path)))
    serial.on('removedDevice', (device) => this.handleDeviceRemoved(device, kindOf(device.path)))
    dfuProtocol.on('addedDevice', (device) => this.handleDeviceAdded(device, 'usb'))
    dfuProtocol.on('removedDevice', (device) => this.handleDeviceRemoved(device, 'usb'))
    await this.refreshAllDeviceLists()
  },

  async refreshAllDeviceLists() {
    await Promise.all(
      (['serial', 'bluetooth', 'usb', 'tcp'] as const).map((kind) => this.updateDeviceList(kind)),
    )
    this.selectActivePort()
  },

  async updateDeviceList(kind: DeviceKind): Promise<DeviceRecord[]> {
    const { ports, available, offered, label } = kinds[kind]
    let devices: DeviceRecord[] = []
    try {
      if (this[offered]) {
        devices = await (kind === 'usb' ? dfuProtocol.getDevices() : serial.getDevices(kind))
      }
    } catch (error) {
      console.error(this.logHead, `Error updating ${kind} devices:`, error)
      return []
    }
    const previous = this[ports]
    const sorted = this.sortPorts(devices)
    this[available] = sorted.length > 0
    // A platform's port refuses to work through a proxy.
    this[ports] = markRaw(sorted)
    if (
      sorted.length !== previous.length ||
      sorted.some(({ path }, i) => path !== previous[i]?.path)
    ) {
      console.log(this.logHead, `Found ${label} port(s)`, sorted)
    }
    return sorted
  },

  sortPorts: (devices: DeviceRecord[]) => [...devices].sort((a, b) => compare(a.path, b.path)),

  /** Decides anew what is selected; a device that has just come may be suggested. */
  selectActivePort(suggested?: DeviceRecord): string | undefined {
    const { devicePicker } = this
    const previous = devicePicker.selectedDevice
    const chosen = this.choosePath(suggested)
    devicePicker.selectedDevice = chosen ?? 'noselection'
    if (devicePicker.selectedDevice !== previous) {
      const selected = `Automatically selected device is '${devicePicker.selectedDevice}'`
      console.log(this.logHead, selected, '- suggested:', suggested)
    }
    return chosen
  },

  choosePath(suggested?: DeviceRecord): string | undefined {
    const { wantedBoard, isRebootWindowOpen } = getConnectionLifecycle()
    const wanted = this.findDescribedDevice(wantedBoard)
    if (wanted) return wanted.path

    const { selectedDevice } = this.devicePicker
    const linked = serial.connected || useConnectionStore().isBusy || Boolean(dfuProtocol.usbDevice)
    if (linked && this.isSelectionThere()) return selectedDevice
    // No other board takes the place of the one that is still restarting, but that may come as a DFU device.
    if (isRebootWindowOpen && !suggested?.path.startsWith('usb')) return selectedDevice
    if (suggested && this.isKnownDevicePath(suggested.path)) return suggested.path

    const devices = [this.currentUsbPorts, this.currentSerialPorts, this.currentBluetoothPorts]
    const preferred = devices.flat().find(isPreferred)
    if (preferred) return preferred.path
    if (isAndroidShell()) return undefined
    if (isExpertMode() && this.showVirtualMode) return 'virtual'
    return this.manualModeAvailable() ? 'manual' : undefined
  },

  async handleDeviceAdded(device: DeviceRecord, kind: DeviceKind) {
    console.log(this.logHead, `${kind} device added:`, device)
    await this.updateDeviceList(kind)
    if (this.selectActivePort(device) !== device.path) return
    const event = kind === 'usb' ? 'auto-select-usb-device' : 'auto-select-serial-device'
    eventBus.$emit(`device-handler:${event}`, device.path)
  },

  async handleDeviceRemoved(device: DeviceRecord, kind: DeviceKind) {
    console.log(this.logHead, `${kind} device removed:`, device)
    const wasSelected = this.devicePicker.selectedDevice === device.path
    await this.updateDeviceList(kind)
    if (wasSelected || kind === 'usb') this.selectActivePort()
    if (wasSelected) eventBus.$emit('device-handler:device-removed', device.path)
  },

  /** Has the pilot grant a device to the application, and selects it. */
  async requestDevicePermission(kind: 'serial' | 'bluetooth' | 'usb') {
    try {
      // Browsers ask only in answer to a click: nothing may be awaited before.
      const device = await (kind === 'usb'
        ? dfuProtocol.requestPermission()
        : serial.requestPermissionDevice(this.showAllSerialDevices, kind))
      if (typeof device !== 'object') {
        console.log(this.logHead, `Permission request cancelled or failed for ${kind} device`)
        return
      }
      console.log(this.logHead, `Permission granted for ${kind} device:`, device)
      await this.updateDeviceList(kind)
      // Whoever chooses a device does not wait for another one any more.
      getConnectionLifecycle().concludeReboot()
      this.selectActivePort(device)
    } catch (error) {
      console.error(this.logHead, `Error requesting permission for ${kind} device:`, error)
    }
  },

  findDevice(path: string): DeviceRecord | undefined {
    const lists = Object.values(kinds).map(({ ports }) => this[ports])
    return lists.flat().find((device) => device.path === path)
  },

  isKnownDevicePath(path: string): boolean {
    return this.findDevice(path) !== undefined
  },

  describeDevice(path: string): DeviceDescription | undefined {
    const device = this.findDevice(path)
    const others = this.currentSerialPorts.map((port) => port.path).filter((one) => one !== path)
    return device && { path, vendorId: device.vendorId, productId: device.productId, others }
  },

  findDescribedDevice(description?: DeviceDescription | null): DeviceRecord | undefined {
    if (!description) return undefined
    const { others } = description
    return this.findLikeDevices(description).find(({ path }) => !others.includes(path))
  },

  /** All that may be a described board, the one under its path first. */
  findLikeDevices({ path, vendorId, productId }: DeviceDescription): DeviceRecord[] {
    const samePath = this.findDevice(path)
    // Only the ids of a serial port say anything: all Bluetooth modules may have the same.
    const hasIds = vendorId !== undefined && productId !== undefined && kindOf(path) === 'serial'
    const alike = this.currentSerialPorts.filter(
      (device) =>
        hasIds &&
        device.path !== path &&
        device.vendorId === vendorId &&
        device.productId === productId,
    )
    return samePath ? [samePath, ...alike] : alike
  },

  /** Whether the selection still stands for something: devices come and go. */
  isSelectionThere(): boolean {
    const { selectedDevice } = this.devicePicker
    return ['manual', 'virtual'].includes(selectedDevice) || this.isKnownDevicePath(selectedDevice)
  },

  manualModeAvailable(): boolean {
    return (
      isNetworkOnlyBrowser() || this.openedForAddress || (this.showManualMode && isExpertMode())
    )
  },

  setShowVirtualMode(show: boolean) {
    this.showVirtualMode = show
    this.selectActivePort()
  },
  setShowManualMode(show: boolean) {
    this.showManualMode = show
    this.selectActivePort()
  },
  setShowAllSerialDevices(show: boolean) {
    this.showAllSerialDevices = show
    this.selectActivePort()
  },
})

vm.DeviceHandler = DeviceHandler
console.log(DeviceHandler.logHead, 'Bluetooth available:', DeviceHandler.showBluetoothOption)
console.log(DeviceHandler.logHead, 'Serial available:', DeviceHandler.showSerialOption)
console.log(DeviceHandler.logHead, 'DFU available:', DeviceHandler.showUsbOption)
