import { reactive } from 'vue'
import { getConfig } from './settings'

/** How busy the link is, in percent of what it can carry. */
interface LinkUsage {
  port_usage_down: number
  port_usage_up: number
}

/** What the shell asks of the list of devices. */
interface DeviceHandler {
  devicePicker: { selectedDevice: string }
  setShowVirtualMode: (show: boolean) => void
  setShowManualMode: (show: boolean) => void
  setShowAllSerialDevices: (show: boolean) => void
}

/** The root view model: what the window shows of the rooms above the shell. They fill it in. */
interface RootModel {
  PortUsage?: LinkUsage
  DeviceHandler?: DeviceHandler
  CONNECTION: {
    /** When the current connection became usable, in milliseconds since the epoch. */
    timestamp: number | null
  }
  expertMode: boolean
}

export const vm = reactive<RootModel>({
  CONNECTION: { timestamp: null },
  expertMode: Boolean(getConfig('expertMode').expertMode),
})
