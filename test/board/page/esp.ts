/** Goes into the page as a whole, where its one serial port stands in the place of the computer's own. */
import { EspChip, EspPort } from '../chip/esp'

const port = new EspPort(new EspChip())
const serial = Object.assign(new EventTarget(), {
  getPorts: async () => [port],
  requestPort: async () => port,
})
Object.defineProperty(navigator, 'serial', { value: serial })

/** What a test looks at, under this name. */
export const esp = port.chip
Object.assign(globalThis, { esp })
