import { getConfig, setConfig } from '@/shell/settings'
import { fieldsOf, isRecord } from '@/shell/unknown'
import { bluetoothDevices, serialDevices, usbDfuFilters, vendorIdNames } from './deviceTables'
import type { BluetoothProfile, UsbId } from './deviceTables'

/** New contents for the device tables, as the build service gives them. */
export interface DeviceFilters {
  bluetoothDevices?: BluetoothProfile[]
  serialDevices?: UsbId[]
  usbDevices?: { filters: UsbId[] }
  vendorIdNames?: Record<string, string>
}

/** What is asked of the client of the build service. */
export interface BuildApi {
  loadDeviceFilters(): Promise<unknown>
}

const isProfile = (entry: unknown): entry is BluetoothProfile =>
  isRecord(entry) &&
  ['name', 'serviceUuid', 'writeCharacteristic', 'readCharacteristic'].every(
    (field) => typeof entry[field] === 'string',
  ) &&
  ['undefined', 'boolean'].includes(typeof entry.susceptibleToCrcCorruption)

const isUsbId = (entry: unknown): entry is UsbId =>
  isRecord(entry) && typeof entry.vendorId === 'number' && typeof entry.productId === 'number'

// A key such as "__proto__" would change the record itself.
const isName = (entry: unknown): entry is [string, string] =>
  Array.isArray(entry) && typeof entry[1] === 'string' && !(entry[0] in Object.prototype)

/** The entries worth taking. A list that holds nothing but bad ones counts as none. */
function goodOnes<T>(list: unknown, isGood: (entry: unknown) => entry is T): T[] | undefined {
  if (!Array.isArray(list)) return undefined
  const good = list.filter(isGood)
  return good.length > 0 || list.length === 0 ? good : undefined
}

/** What can be used of a document from the service or from the settings. */
export function sanitizeDeviceFilters(value: unknown): DeviceFilters {
  const document = fieldsOf(value)
  const { vendorIdNames: names } = document
  const profiles = goodOnes(document.bluetoothDevices, isProfile)
  const adapters = goodOnes(document.serialDevices, isUsbId)
  const filters = goodOnes(fieldsOf(document.usbDevices).filters, isUsbId)
  const goodNames = goodOnes(isRecord(names) && Object.entries(names), isName)
  return {
    ...(profiles && { bluetoothDevices: profiles }),
    ...(adapters && { serialDevices: adapters }),
    ...(filters && { usbDevices: { filters } }),
    ...(goodNames && { vendorIdNames: Object.fromEntries(goodNames) }),
  }
}

function refill<T>(table: T[], entries: T[] | undefined) {
  if (entries) table.splice(0, table.length, ...entries)
}

export function applyDeviceFilters(filters: DeviceFilters): void {
  refill(bluetoothDevices, filters.bluetoothDevices)
  refill(serialDevices, filters.serialDevices)
  refill(usbDfuFilters.filters, filters.usbDevices?.filters)
  if (filters.vendorIdNames) {
    for (const id of Object.keys(vendorIdNames)) delete vendorIdNames[id]
    Object.assign(vendorIdNames, filters.vendorIdNames)
  }
}

/**
 * Brings the device tables up to date: at once with what the service gave at an earlier start, then
 * with what it gives now.
 */
export async function refreshDeviceFilters(buildApi?: BuildApi): Promise<void> {
  const stored = sanitizeDeviceFilters(getConfig('device-filters')['device-filters'])
  applyDeviceFilters(stored)
  const fetched = sanitizeDeviceFilters(await buildApi?.loadDeviceFilters())
  if (Object.keys(fetched).length === 0) return
  applyDeviceFilters(fetched)
  setConfig({ 'device-filters': { ...stored, ...fetched } })
}
