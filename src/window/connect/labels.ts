import { useConnectionBookmarks } from '@/connection/connectionBookmarks'
import { DeviceHandler } from '@/connection/deviceHandler'
import { useConnectionStore } from '@/shell/connection'
import { t } from '@/shell/i18n'
import { usableSelection } from './actions'

/** From the click until the board has told what it is. */
export function isConnecting(): boolean {
  const { isBusy, connectionValid } = useConnectionStore()
  return isBusy && !connectionValid
}

/** What a click on the connect button does. */
export const connectLabel = () => (isConnecting() ? t('connecting') : selectionLabel())

/** What stands on the button for the device that is selected. */
export function selectionLabel(): string {
  const selection = usableSelection()
  if (selection === 'virtual') return t('connectVirtual')
  if (selection === 'manual') {
    const { portOverride } = DeviceHandler.devicePicker
    return useConnectionBookmarks().find(portOverride)?.name || portOverride || t('connect')
  }
  return DeviceHandler.findDevice(selection)?.displayName ?? t('connect')
}

export function disconnectLabel(): string {
  const { virtualMode, connectedTo } = useConnectionStore()
  const address = connectedTo || ''
  if (virtualMode) return t('disconnectVirtual')
  if (address.startsWith('bluetooth')) return t('disconnectBluetooth')
  const bridge = DeviceHandler.currentTcpPorts.find(({ path }) => path === address)
  if (bridge) return t('disconnectBridge', bridge.displayName ?? address)
  return t(/^(tcp|wss?):\/\//i.test(address) ? 'disconnectManual' : 'disconnect')
}
