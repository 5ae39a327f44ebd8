import { serial } from '@/connection/serial'
import { t } from '@/shell/i18n'

/** What the pilot should read of a run that has failed. */
export class BootloaderFailure extends Error {
  override readonly name = 'BootloaderFailure'
}

const ACK = 0x79
const NACK = 0x1f
/** By this byte a chip measures the speed of the line. */
const greeting = 0x7f

const command = {
  get: 0x00,
  get_ID: 0x02,
  read_memory: 0x11,
  go: 0x21,
  write_memory: 0x31,
  erase: 0x43,
  extended_erase: 0x44,
}

/** In milliseconds. */
const longestSilence = 3000
const longestPageErase = 40

/** A chip has one of two commands to erase, which count its pages in numbers of different size. */
const eraseWays = {
  standard: { code: command.erase, numberSize: 1, all: [0xff, 0x00] },
  extended: { code: command.extended_erase, numberSize: 2, all: [0xff, 0xff, 0x00] },
}
export type EraseWay = keyof typeof eraseWays

const bigEndian = (value: number, size: number) =>
  Array.from({ length: size }, (_, i) => (value >>> (8 * (size - 1 - i))) & 255)

const withSum = (bytes: readonly number[]) => [...bytes, bytes.reduce((sum, byte) => sum ^ byte, 0)]

const addressBytes = (address: number) => withSum(bigEndian(address, 4))

const decimalAndHex = (value: number) => [String(value), value.toString(16)] as const

/** The bootloader that every chip has from its maker, on a serial port. It agrees to each step. */
export class UartBootloader {
  private received: number[] = []
  private onBytes = () => {}

  readonly receive = (bytes: Uint8Array): void => {
    this.received.push(...bytes)
    this.onBytes()
  }

  private send(bytes: readonly number[]): void {
    this.received = []
    void serial.send(Uint8Array.from(bytes))
  }

  /** The next bytes of an answer, which comes in pieces of any size; nothing when it does not come. */
  private wait(count: number, patience: number): Promise<number[] | undefined> {
    return new Promise((resolve) => {
      const end = (answer?: number[]) => {
        clearTimeout(timer)
        this.onBytes = () => {}
        resolve(answer)
      }
      const timer = setTimeout(end, patience)
      this.onBytes = () => {
        if (this.received.length >= count) end(this.received.splice(0, count))
      }
      this.onBytes()
    })
  }

  private async read(count: number, patience = longestSilence): Promise<number[]> {
    const answer = await this.wait(count, patience)
    if (!answer) throw new BootloaderFailure(t('stm32TimedOut'))
    return answer
  }

  private async execute(
    code: number,
    parts: readonly (readonly number[])[] = [],
    patience = longestSilence,
  ): Promise<void> {
    for (const part of [[code, code ^ 0xff], ...parts]) {
      this.send(part)
      const [answer = 0] = await this.read(1, patience)
      if (answer === ACK) continue
      const values = [...decimalAndHex(ACK), ...decimalAndHex(answer)] as const
      throw new BootloaderFailure(t('stm32WrongResponse', values))
    }
  }

  /** A count, one byte more than it says, and an ACK. */
  private async ask(code: number): Promise<number[]> {
    await this.execute(code)
    const [count = 0] = await this.read(1)
    return this.read(count + 2)
  }

  /** A chip that has been greeted before takes the byte for half a command, and refuses the second. */
  async contact(isOpen: () => boolean): Promise<void> {
    for (let attempt = 0; attempt < 5 && isOpen(); attempt++) {
      this.send([greeting])
      const [answer] = (await this.wait(1, 250)) ?? []
      if (answer === undefined) continue
      if ([greeting, ACK, NACK].includes(answer)) return
      throw new BootloaderFailure(t('stm32ContactingBootloaderFailed'))
    }
    throw new BootloaderFailure(t('stm32ResponseBootloaderFailed'))
  }

  async getEraseWay(): Promise<EraseWay> {
    const [version = 0, ...commands] = await this.ask(command.get)
    console.log('[STM32] Bootloader version:', `${version >> 4}.${version & 15}`)
    return commands[6] === command.extended_erase ? 'extended' : 'standard'
  }

  async getId(): Promise<number> {
    const [high = 0, low = 0] = await this.ask(command.get_ID)
    return high * 256 + low
  }

  /** Erases the first pages, or all that there are. */
  async erase(way: EraseWay, pages: number | 'all'): Promise<void> {
    const { code, numberSize, all } = eraseWays[way]
    if (pages === 'all') return this.execute(code, [all])
    const numbers = [pages - 1, ...Array(pages).keys()]
    const list = withSum(numbers.flatMap((number) => bigEndian(number, numberSize)))
    return this.execute(code, [list], longestSilence + pages * longestPageErase)
  }

  /** Writes up to 256 bytes. The flash takes whole words; what fills the last one stays erased. */
  async writeMemory(address: number, data: Uint8Array): Promise<void> {
    const words = [...data, ...Array<number>(-data.length & 3).fill(0xff)]
    const packet = withSum([words.length - 1, ...words])
    await this.execute(command.write_memory, [addressBytes(address), packet])
  }

  async readMemory(address: number, count: number): Promise<number[]> {
    const size = [count - 1, (count - 1) ^ 0xff]
    await this.execute(command.read_memory, [addressBytes(address), size])
    return this.read(count)
  }

  /** Starts the firmware that lies there. */
  go(address: number): Promise<void> {
    return this.execute(command.go, [addressBytes(address)])
  }
}
