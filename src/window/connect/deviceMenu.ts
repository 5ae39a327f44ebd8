/*
 * Turns what `DeviceHandler` knows at the moment of the call into groups of menu entries: what can
 * be connected to, what can be searched for, and the options. The entries hold plain values read
 * during the call, so a change shows only in a menu built afterwards.
 */
import type { DropdownMenuItem } from '@nuxt/ui'
import { useConnectionBookmarks } from '@/connection/connectionBookmarks'
import { DeviceHandler } from '@/connection/deviceHandler'
import { serial } from '@/connection/serial'
import { isExpertMode } from '@/shell/expertMode'
import { t } from '@/shell/i18n'
import { connectToAddress, selectAndConnect, setAutoConnect } from './actions'

export type OptionsMode = 'virtual' | 'manual'

export const deviceIcons = {
  serial: 'i-lucide-usb',
  usb: 'i-lucide-cpu',
  bluetooth: 'i-lucide-bluetooth',
  tcp: 'i-lucide-wifi',
}

/** Everything that one can connect to, and the ways to find more. */
export function deviceMenu(openOptions: (mode: OptionsMode) => void): DropdownMenuItem[][] {
  const handler = DeviceHandler
  // Devices are listed kind by kind in this order; flattening leaves each with the icon of its
  // kind.
  const connectable: DropdownMenuItem[] = [
    { icon: deviceIcons.serial, devices: handler.currentSerialPorts },
    { icon: deviceIcons.usb, devices: handler.currentUsbPorts },
    { icon: deviceIcons.bluetooth, devices: handler.currentBluetoothPorts },
    { icon: deviceIcons.tcp, devices: handler.currentTcpPorts },
  ].flatMap(({ icon, devices }) =>
    devices.map(({ path, displayName }) => ({
      label: displayName ?? path,
      icon,
      onSelect: () => selectAndConnect(path),
    })),
  )
  if (isExpertMode() && handler.showVirtualMode) {
    connectable.push({
      label: t('portsSelectVirtual'),
      icon: 'i-lucide-flask-conical',
      onSelect: () => openOptions('virtual'),
    })
  }
  if (handler.manualModeAvailable()) {
    // A bookmark whose address `serial` cannot open is left out, as choosing it would lead
    // nowhere.
    const bookmarks = useConnectionBookmarks().bookmarks.filter(({ url }) => serial.canOpen(url))
    connectable.push(
      ...bookmarks.map(({ name, url }) => ({
        label: name,
        icon: 'i-lucide-bookmark',
        onSelect: () => connectToAddress(url),
      })),
      {
        label: t('portsSelectManual'),
        icon: 'i-lucide-keyboard',
        onSelect: () => openOptions('manual'),
      },
    )
  }

  // Kept apart from the devices, to form a group of its own.
  const missing: DropdownMenuItem[] = []
  if (handler.showSerialOption) {
    missing.push({
      label: t('portsSelectPermission'),
      icon: 'i-lucide-search',
      onSelect: () => handler.requestDevicePermission('serial'),
    })
  }
  if (handler.showBluetoothOption) {
    missing.push({
      label: t('portsSelectPermissionBluetooth'),
      icon: 'i-lucide-search',
      onSelect: () => handler.requestDevicePermission('bluetooth'),
    })
  }

  const { autoConnect } = handler.devicePicker
  const options: DropdownMenuItem[] = [
    {
      label: t('autoConnect'),
      icon: 'i-lucide-plug-zap',
      type: 'checkbox',
      checked: autoConnect,
      // `autoConnect` was read when the menu was built, so a click sets the opposite of what the
      // checkbox showed then.
      onSelect(event: Event) {
        // The menu stays open.
        event.preventDefault()
        setAutoConnect(!autoConnect)
      },
    },
  ]
  // A group without entries is dropped. The options always have one, so with no device and nothing
  // to search for, one group remains.
  return [connectable, missing, options].filter((group) => group.length > 0)
}
