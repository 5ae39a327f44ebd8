/*
 * Types what a device picker is offered and what is selected in it, and supplies defaults for the
 * optional part of the offer.
 */
import type { DeviceRecord } from '@/connection/transport'

/** What the device picker and its parts offer. */
export interface DeviceChoices {
  serialDevices: DeviceRecord[]
  bluetoothDevices?: DeviceRecord[]
  usbDevices?: DeviceRecord[]
  showVirtualOption?: boolean
  showManualOption?: boolean
  showBluetoothOption?: boolean
  showSerialOption?: boolean
  showUsbOption?: boolean
  disabled?: boolean
}

/**
 * The lists are made by functions, so that no two users share one array. `serialDevices` has no
 * default because it is required.
 */
export const choiceDefaults = {
  bluetoothDevices: () => [],
  usbDevices: () => [],
  showVirtualOption: true,
  showManualOption: true,
  showBluetoothOption: true,
  showSerialOption: true,
  showUsbOption: true,
  disabled: false,
}

/** The selection, as `DevicesInput` changes it. */
export interface DeviceSelection {
  selectedDevice: string
  selectedBauds: number
  autoConnect: boolean
}
