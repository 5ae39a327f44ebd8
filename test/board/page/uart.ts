/** Goes into the page as a whole, where it puts one more serial port beside the others. */
import { UartChip } from '../chip/uart'
import { UartPort } from '../chip/uartPort'
import { scriptedSerial } from './serial'

const port = new UartPort()
scriptedSerial({ connect: port.connect, usbVendorId: 0x10c4, usbProductId: 0xea60 })

/** What a test works with, under this name. */
export const uart = { UartChip, port }
Object.assign(globalThis, { uart })
