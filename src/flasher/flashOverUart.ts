/*
 * Takes an image through one run over a serial link: contact, erase, write, read back, compare and
 * start. The link hands incoming bytes to the UartBootloader, whose commands are awaited one after
 * the other. The chip's number decides whether and how far to erase, so an image that does not fit
 * is refused while the old firmware is still whole. Errors end the run as an outcome instead of
 * reaching the caller, and whether the image was verified decides between success and failure.
 */
import { t } from '@/shell/i18n'
import type { FlashOutcome, FlashReport } from './flashReport'
import type { HexBlock, ParsedHex } from './hexImage'
import { LinkFailure, withLink } from './ownLink'
import { BootloaderFailure, UartBootloader } from './uartBootloader'
import { finishVerification } from './verification'

/** Flashes a board that waits in its chip's own bootloader on a serial port. */

const logHead = '[STM32]'
const flashStart = 0x08000000
/**
 * The most that the bootloader reads or writes with one command.
 */
const packetSize = 256

/** Chips by the number that they give. Those of which the sizes are known can be flashed. */
const chips: Record<number, [family: string, flashSize?: number, pageSize?: number]> = {
  0x412: ['F1 Low-density'],
  0x410: ['F1 Medium-density', 131072, 1024],
  0x414: ['F1 High-density', 262144, 2048],
  0x418: ['F1 Connectivity line'],
  0x420: ['F1 Medium-density value line'],
  0x428: ['F1 High-density value line'],
  0x430: ['F1 XL-density value line'],
  0x416: ['L1 Medium-density ultralow power'],
  0x436: ['L1 High-density ultralow power'],
  0x427: ['L1 Medium-density plus ultralow power'],
  0x411: ['F2 STM32F2xxxx'],
  0x440: ['F0 STM32F051xx'],
  0x444: ['F0 STM32F050xx'],
  0x413: ['F4 STM32F40xxx/41xxx'],
  0x419: ['F4 STM32F427xx/437xx, STM32F429xx/439xx'],
  0x432: ['F3 STM32F37xxx, STM32F38xxx'],
  0x422: ['F3 STM32F30xxx, STM32F31xxx', 262144, 2048],
}

const eraseTexts = {
  standard: { all: 'stm32GlobalErase', some: 'stm32LocalErase', type: 'NEUTRAL' },
  extended: { all: 'stm32GlobalEraseExtended', some: 'stm32LocalEraseExtended', type: 'ERASING' },
} as const

/** How many pages an image takes. Throws what speaks against it, before anything is erased. */
function countPages(id: number, { data, bytes_total }: ParsedHex): number {
  const name = `0x${id.toString(16)}`
  console.log(logHead, 'Signature:', name)
  const [family, flashSize, pageSize] = chips[id] ?? []
  if (family) console.log(logHead, 'Chip recognized as', family)
  // Also meets a chip whose family is listed without sizes. A plain Error is only logged, while
  // the text of a BootloaderFailure is shown to the pilot.
  if (!flashSize || !pageSize) throw new Error(`Chip NOT recognized: ${name}`)
  // Has to come before the maximum below, which would be -Infinity for no blocks at all.
  if (data.length === 0) throw new BootloaderFailure(t('stm32InvalidHex'))
  const end = Math.max(...data.map(({ address, bytes }) => address + bytes)) - flashStart
  if (end > flashSize || data.some(({ address }) => address < flashStart)) {
    throw new BootloaderFailure(t('dfu_hex_address_errors'))
  }
  // An image that fills the flash to its last byte passes the check above, and is stopped here.
  if (bytes_total >= flashSize) {
    throw new Error(`The image (${bytes_total} bytes) leaves nothing of the flash (${flashSize})`)
  }
  // Counts from the start of the flash to the end of the highest block, gaps included: with pages
  // of 1024 bytes, an end at 2349 gives 3.
  return Math.ceil(end / pageSize)
}

/**
 * Cuts a block into packets, the last of which may be shorter: 301 bytes give 256 and 45. "from"
 * counts within the block, "address" within the memory of the chip. The data are views of the
 * block, not copies.
 */
function* packetsOf({ address, data }: HexBlock) {
  for (let from = 0; from < data.length; from += packetSize) {
    yield { address: address + from, from, data: data.subarray(from, from + packetSize) }
  }
}

/** Gives whether the chip holds the image then. */
async function writeImage(
  chip: UartBootloader,
  image: ParsedHex,
  eraseChip: boolean,
  report: FlashReport,
): Promise<boolean> {
  const way = await chip.getEraseWay()
  // Throws for an image that does not fit, so it has to stay ahead of the erase.
  const pages = countPages(await chip.getId(), image)

  const texts = eraseTexts[way]
  report.flashingMessage(t(eraseChip ? texts.all : texts.some), texts.type)
  await chip.erase(way, eraseChip ? 'all' : pages)
  console.log(logHead, 'Erasing: done')

  /** Every byte is moved twice. */
  let moved = 0
  // Writing brings the bar from 0 to 50, and reading back takes it on from there.
  const progress = () => report.flashProgress(Math.round((moved / image.bytes_total) * 50))

  report.flashingMessage(t('stm32Flashing'), 'FLASHING')
  for (const block of image.data) {
    for (const { address, data } of packetsOf(block)) {
      await chip.writeMemory(address, data)
      moved += data.length
      progress()
    }
  }
  console.log(logHead, 'Writing: done')

  report.flashingMessage(t('stm32Verifying'), 'VERIFYING')
  const read: Uint8Array[] = []
  for (const block of image.data) {
    const bytes = new Uint8Array(block.bytes)
    read.push(bytes)
    for (const { address, from, data } of packetsOf(block)) {
      // Called before the read, unlike in writing, so this loop never reports 100 while the
      // comparison is still to come.
      progress()
      bytes.set(await chip.readMemory(address, data.length), from)
      moved += data.length
    }
  }
  return finishVerification(logHead, image, read, report)
}

export async function flashOverUart(
  path: string,
  baudRate: number,
  image: ParsedHex,
  eraseChip: boolean,
  report: FlashReport,
): Promise<FlashOutcome> {
  const start = Date.now()
  const chip = new UartBootloader()
  // Lives outside of the try, as the catch and the outcome need it after an error.
  let isWritten = false
  try {
    // The chip's bootloader talks with even parity.
    const options = { baudRate, parityBit: 'even', stopBits: 'one' } as const
    await withLink(path, options, chip.receive, async (isOpen) => {
      report.flashingMessage(t('stm32ContactingBootloader'), 'NEUTRAL')
      await chip.contact(isOpen)
      isWritten = await writeImage(chip, image, eraseChip, report)
      // Only a verified image is started. If the start fails, isWritten is already true and the
      // run still counts as a success.
      if (isWritten) await chip.go(flashStart)
    })
  } catch (error) {
    console.error(logHead, 'The run has ended early:', error)
    // The firmware may be in place, and only its start have failed: it starts with the next power.
    if (!isWritten && error instanceof BootloaderFailure) {
      report.flashingMessage(error.message, 'INVALID')
    }
    // A link lost after the verification is not worth a message, as the firmware is in place.
    if (!isWritten && error instanceof LinkFailure && error.reason === 'lost') {
      report.flashingMessage(t('firmwareFlasherDeviceLost'), 'INVALID')
    }
    if (error instanceof LinkFailure && error.reason === 'not opened') {
      report.flashingMessage(t('firmwareFlasherPortNotOpened'), 'INVALID')
    }
  }
  console.log(logHead, 'Script finished after:', (Date.now() - start) / 1000, 'seconds')
  return isWritten ? 'success' : 'failed'
}
