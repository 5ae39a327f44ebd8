import { DeviceHandler } from '@/connection/deviceHandler'
import { connectDisconnect } from '@/msp/session/serialBackend'
import { useConnectionStore } from '@/shell/connection'
import { isExpertMode } from '@/shell/expertMode'
import { setConfig } from '@/shell/settings'
import { canSwitchTab } from '@/shell/tabs/switchTab'

type Picker = typeof DeviceHandler.devicePicker

/** Changes what the picker keeps, now and for the next start. */
function remember(changes: Partial<Picker>) {
  Object.assign(DeviceHandler.devicePicker, changes)
  setConfig(changes)
}

/** Does nothing if a link was opened since the menu or the dialog came up. */
export function selectAndConnect(path: string, changes: Partial<Picker> = {}): void {
  if (DeviceHandler.devicePickerDisabled) return
  remember(changes)
  DeviceHandler.devicePicker.selectedDevice = path
  connectDisconnect()
}

export const connectToAddress = (portOverride: string) =>
  selectAndConnect('manual', { portOverride })
export const connectToVirtualBoard = (virtualMspVersion: string) =>
  selectAndConnect('virtual', { virtualMspVersion })
export const setAutoConnect = (autoConnect: boolean) => remember({ autoConnect })

/** What a click would connect to now: devices go, and options are switched off. */
export function usableSelection(): string {
  const { selectedDevice } = DeviceHandler.devicePicker
  const usable =
    selectedDevice === 'virtual'
      ? isExpertMode()
      : selectedDevice === 'manual'
        ? DeviceHandler.manualModeAvailable()
        : DeviceHandler.isKnownDevicePath(selectedDevice)
  return usable ? selectedDevice : 'noselection'
}

/**
 * `connectDisconnect` alone would open a new link if this one has just gone. Like a tab change, the end
 * of the link waits for a save.
 */
export function disconnect(): void {
  if (useConnectionStore().isLinked && canSwitchTab(false)) connectDisconnect()
}

/** Connects to the selection. Without one, the pilot grants a device or types an address. */
export async function connect(askForAddress: () => void): Promise<void> {
  const { devicePicker, showSerialOption, showBluetoothOption } = DeviceHandler
  const nothingSelected = () => devicePicker.selectedDevice === 'noselection'

  // A link whose board was not understood is still open.
  if (useConnectionStore().isLinked) return disconnect()
  devicePicker.selectedDevice = usableSelection()
  if (nothingSelected()) DeviceHandler.selectActivePort()
  if (nothingSelected()) {
    if (!showSerialOption && !showBluetoothOption) return askForAddress()
    await DeviceHandler.requestDevicePermission(showSerialOption ? 'serial' : 'bluetooth')
  }
  // With auto-connect, the device may have been connected as soon as it was granted.
  if (!nothingSelected() && !DeviceHandler.devicePickerDisabled) connectDisconnect()
}
