import { reactive } from 'vue'
import { getConfig } from './settings'

/** The root view model: what the window shows of the rooms above the shell. They fill it in. */
interface RootModel {
  DeviceHandler?: { devicePicker: { selectedDevice: string } }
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
