import { ESPLoader, Transport } from 'esptool-js'
import { errorText } from '@/shell/errorText'
import { md5 } from '@/shell/hashes'
import { pause } from '@/shell/pause'

/**
 * The library unpacks byte by byte what it has packed, to know how long to wait. In one piece, an image
 * that is mostly empty would leave the page without a sign of life for many seconds.
 */
const pieceSize = 1 << 17

/** Stands at both ends of an answer. */
const frameEnd = 0xc0

/**
 * The library looks for an answer with the page's own timers. Where nobody sees the page, they come so
 * late that it takes the chip for gone. So it is asked only when there is something to read.
 */
class PatientTransport extends Transport {
  private hasAnswer() {
    const bytes = this.peek()
    return bytes.length > 0 && (bytes[0] !== frameEnd || bytes.includes(frameEnd, 1))
  }

  override async read(timeout: number) {
    const end = Date.now() + timeout
    while (!this.hasAnswer() && Date.now() < end) await pause(1)
    return super.read(10)
  }
}

const tell = (text: string) => console.log('[ESP32]', text)

/** The boot loader of an ESP chip at a serial port. Loaded with the first chip that is flashed. */
export class EspLoader {
  private readonly transport: Transport
  private readonly loader: ESPLoader

  constructor(
    private readonly port: SerialPort,
    baudrate: number,
  ) {
    this.transport = new PatientTransport(port)
    const terminal = { clean() {}, write: tell, writeLine: tell }
    this.loader = new ESPLoader({ transport: this.transport, baudrate, terminal })
  }

  /** Opens the port and has the chip wait for firmware. Gives what kind of chip it is. */
  connect = (): Promise<string> => this.loader.main()

  /** Firmware begins with a fixed byte and names its chip, but not every file begins with firmware. */
  isForOtherChip(image: Uint8Array): boolean {
    const { IMAGE_CHIP_ID: id } = this.loader.chip
    const start = image.findIndex((byte) => byte !== 0xff)
    // The oldest chips have no number.
    return id !== undefined && image[start] === 0xe9 && image[start + 12] !== id
  }

  /** Writes a whole image, and has the chip say what it holds then. Tells the share that is written. */
  async write(image: Uint8Array, onProgress: (share: number) => void): Promise<void> {
    // The library itself waits a quarter of a minute for a chip that is gone.
    const lost = new Promise<never>((_, reject) => {
      const tellLoss = () => reject(new Error('The device has been lost'))
      this.port.addEventListener('disconnect', tellLoss, { once: true })
    })
    const pieces = Array.from({ length: Math.ceil(image.length / pieceSize) }, (_, i) => {
      const address = i * pieceSize
      return { data: image.subarray(address, address + pieceSize), address }
    })
    const written = this.loader.writeFlash({
      fileArray: pieces,
      flashSize: 'keep',
      flashMode: 'keep',
      flashFreq: 'keep',
      eraseAll: false,
      compress: true,
      reportProgress: (piece, sent, total) => onProgress((piece + sent / total) / pieces.length),
      calculateMD5Hash: md5,
    })
    await Promise.race([written, lost])
  }

  /** The library's own reset only lets go of a line that it has never pulled. */
  async restart(): Promise<void> {
    await this.transport.setDTR(false)
    await this.transport.setRTS(true)
    await pause(200)
    try {
      await this.transport.setRTS(false)
    } catch (error) {
      tell(`A chip with a USB port of its own is gone with the reset: ${errorText(error)}`)
    }
  }

  disconnect = (): Promise<void> => this.transport.disconnect()
}
