import { DeviceHandler } from '@/connection/deviceHandler'
import { setConfig } from '@/shell/settings'

/** The settings that decide which devices the picker offers, and whether flashing makes a backup. */
interface DeviceOptions {
  showVirtualMode?: boolean
  showManualMode?: boolean
  showAllSerialDevices?: boolean
  backupOnFlash?: number
}

const releaseDefaults: DeviceOptions = {
  showVirtualMode: false,
  showManualMode: false,
  showAllSerialDevices: false,
  backupOnFlash: 1,
}
const developmentDefaults: DeviceOptions = {
  showVirtualMode: true,
  showManualMode: true,
  showAllSerialDevices: true,
  backupOnFlash: 2,
}

export function applyDeviceOptions(options: DeviceOptions): void {
  setConfig({ ...options })
  const { showVirtualMode, showManualMode, showAllSerialDevices } = options
  if (showVirtualMode !== undefined) DeviceHandler.setShowVirtualMode(showVirtualMode)
  if (showManualMode !== undefined) DeviceHandler.setShowManualMode(showManualMode)
  if (showAllSerialDevices !== undefined)
    DeviceHandler.setShowAllSerialDevices(showAllSerialDevices)
}

export const applyReleaseDefaults = () => applyDeviceOptions(releaseDefaults)
export const applyDevelopmentDefaults = () => applyDeviceOptions(developmentDefaults)
