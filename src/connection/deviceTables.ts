/**
 * The devices that the application knows. These are the built-in tables; a refresh replaces what is
 * in them, so read them when they are needed and keep no copy.
 */

export interface UsbId {
  vendorId: number
  productId: number
}

/** A Bluetooth module that passes on a serial line, and where it takes and gives the bytes. */
export interface BluetoothProfile {
  name: string
  serviceUuid: string
  writeCharacteristic: string
  readCharacteristic: string
  /** It now and then replaces the last byte of a frame by 0xFF. */
  susceptibleToCrcCorruption?: boolean
}

/** A short Bluetooth identifier in the full form that the platforms use. */
const uuid = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`

const profile = (name: string, service: string, write: string, read: string): BluetoothProfile => ({
  name,
  serviceUuid: uuid(service),
  writeCharacteristic: uuid(write),
  readCharacteristic: uuid(read),
})

const nordicUart = {
  serviceUuid: '6e400001-b5a3-f393-e0a9-e50e24dcca9e',
  writeCharacteristic: '6e400002-b5a3-f393-e0a9-e50e24dcca9e',
  readCharacteristic: '6e400003-b5a3-f393-e0a9-e50e24dcca9e',
}

/** A module is taken for the first profile whose service it has. */
export const bluetoothDevices: BluetoothProfile[] = [
  { ...profile('CC2541', 'ffe0', 'ffe1', 'ffe2'), susceptibleToCrcCorruption: true },
  profile('HC-05', '1101', '1101', '1101'),
  profile('HM-10', 'ffe1', 'ffe1', 'ffe1'),
  { name: 'HM-11', ...nordicUart },
  { name: 'Nordic NRF', ...nordicUart },
  profile('SpeedyBee FF00', '00ff', 'ff01', 'ff02'),
  profile('SpeedyBee V2', 'abf0', 'abf1', 'abf2'),
  profile('SpeedyBee V1', '1000', '1001', '1002'),
  profile('DroneBridge', 'db32', 'db33', 'db34'),
]

const usbIds = (ids: [vendorId: number, productId: number][]): UsbId[] =>
  ids.map(([vendorId, productId]) => ({ vendorId, productId }))

/** Boards and adapters that offer a serial port over USB. */
export const serialDevices = usbIds([
  [0x0403, 0x6001],
  [0x0483, 0x3256],
  [0x0483, 0x374e],
  [0x0483, 0x5740],
  [0x10c4, 0xea60],
  [0x10c4, 0xea61],
  [0x10c4, 0xea62],
  [0x28e9, 0x018a],
  [0x2e3c, 0x5740],
  [0x314b, 0x5740],
  [0x2e8a, 0x0009],
  [0x1a86, 0x7522],
  [0x1a86, 0x7523],
  [0x1a86, 0x5523],
  [0x1a86, 0x7584],
  [0x3997, 0x5740],
  [0x396a, 0x1000],
  [0x0403, 0x6010],
  [0x0403, 0x6011],
  [0x0403, 0x6014],
  [0x0403, 0x6015],
  [0x10c4, 0xea70],
  [0x10c4, 0xea71],
  [0x1a86, 0x55d3],
  [0x1a86, 0x55d4],
  [0x067b, 0x2303],
  [0x067b, 0x23a3],
  [0x04d8, 0x00dd],
  [0x04d8, 0x00df],
  [0x303a, 0x1001],
])

/** Boards that wait for new firmware. */
export const usbDfuFilters = {
  filters: usbIds([
    [0x0483, 0xdf11],
    [0x28e9, 0x0189],
    [0x2e3c, 0xdf11],
    [0x314b, 0x0106],
    [0x2e8a, 0x000f],
    [0x3997, 0xdf11],
    [0x396a, 0xdf00],
  ]),
}

export const vendorIdNames: Record<string, string> = {
  0x0403: 'FTDI',
  0x0483: 'STM Electronics',
  0x04d8: 'Microchip',
  0x067b: 'Prolific',
  0x10c4: 'Silicon Labs',
  0x303a: 'Espressif',
  0x1a86: 'WCH (QinHeng Electronics)',
  0x2e3c: 'AT32',
  0x314b: 'Geehy Semiconductor',
  0x2e8a: 'Raspberry Pi Pico',
  0x3997: 'X-CORE LABS',
  0x28e9: 'GDMicroelectronics',
  0x396a: 'UnicMicro',
}
