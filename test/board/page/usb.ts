/** Goes into the page as a whole, where it stands in the place of `navigator.usb`. */
import { DfuChip } from '../chip/dfu'
import { ScriptedUsb } from '../chip/usb'

const usb = new ScriptedUsb()
Object.defineProperty(navigator, 'usb', { value: usb })

/** What a test works with, under this name. */
export const chips = { DfuChip, usb }
Object.assign(globalThis, { chips })
