/*
 * Sends a hex image to a board over USB DFU: it reads the memory layout, refuses an image that
 * does not fit, deals with read protection, then erases, writes and reads back before the board
 * starts the firmware. One DfuRequests object carries the current alternate setting and the chosen
 * memories through the run, so its steps must follow one another. Writing and reading back share
 * one chunk loop. Refusals and failed verification come back as an outcome, while an erase or
 * write that the device does not carry out throws DfuFailure.
 */
import type { FlashOutcome, FlashReport } from '../flashReport'
import { inWholeGroups } from '../hexImage'
import type { HexBlock, ParsedHex } from '../hexImage'
import { finishVerification } from '../verification'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { collectFlashTargets, hasPlaceFor, pagesToErase, readChipInfo, totalSize } from './memory'
import type { ChipInfo, FlashPage, MemoryRegion } from './memory'
import { isReadProtected, tellBoth, unprotect } from './readProtection'
import { addressCommand, DfuFailure, DfuRequests, request, state } from './requests'
import type { DfuTransport } from './requests'

/** Writes an image into a board in DFU mode, or only has the board start what it holds. */

const eraseCommand = 0x41
const usualStart = 0x08000000
const usualTransferSize = 2048

const hex = (value: number) => `0x${value.toString(16)}`

/** The parts of the progress bar, in percent. */
const progressWeights = (eraseChip: boolean) =>
  eraseChip
    ? { erase: [0, 33], flash: [33, 66], verify: [66, 100] }
    : { erase: [0, 10], flash: [10, 50], verify: [50, 100] }
type Phase = keyof ReturnType<typeof progressWeights>

async function readChip(transport: DfuTransport): Promise<ChipInfo> {
  const settings = await transport.getInterfaceDescriptors(0)
  console.log('[USB DFU] Interface strings:', settings)
  // The position of a string in this list becomes the alternate setting of its memories, so the
  // list must stay complete and in order.
  const chip = readChipInfo(settings)
  console.log('[USB DFU] Detected memory regions:', Object.keys(chip))
  return chip
}

/**
 * flashImage compares the result with chip.internal_flash by identity, so this must hand out the
 * same object, not a copy.
 */
const primaryMemory = (chip: ChipInfo): MemoryRegion | undefined =>
  chip.internal_flash ?? chip.external_flash

/** The device leaves DFU mode and starts the firmware at an address. */
async function leave(dfu: DfuRequests, address: number): Promise<void> {
  await dfu.clearStatus()
  await dfu.goTo(address)
  try {
    // A download without data after an address load is the DfuSe sign to leave. The device acts on
    // it when asked for its status and may vanish before answering, so only these two requests may
    // fail quietly.
    await dfu.controlOut(request.DNLOAD)
    await dfu.getStatus()
  } catch (error) {
    if (!(error instanceof DfuFailure)) throw error
    console.log('[USB DFU] The device has left without a word')
  }
}

/** For a board that shall only leave DFU mode. */
export async function exitDfu(transport: DfuTransport): Promise<FlashOutcome> {
  const chip = await readChip(transport).catch((error: unknown) => {
    console.warn('[USB DFU] Failed to detect chip info:', error)
    return {} as ChipInfo
  })
  const memory = primaryMemory(chip)
  // With no known memory the target list is empty, which means alternate setting 0. A board whose
  // description cannot be read can thus still be told to leave.
  await leave(new DfuRequests(transport, memory && [memory]), memory?.start_address ?? usualStart)
  return 'success'
}

export async function flashImage(
  transport: DfuTransport,
  firmware: ParsedHex,
  eraseChip: boolean,
  report: FlashReport,
): Promise<FlashOutcome> {
  const image = inWholeGroups(firmware)
  const weights = progressWeights(eraseChip)
  const progress = (phase: Phase, share: number) => {
    // Maps a share from 0 to 1 onto the slice of the phase: without a full erase, half of the
    // flash phase gives 10 + 0.5 * (50 - 10) = 30 percent.
    const [from = 0, to = 100] = weights[phase]
    report.flashProgress(from + share * (to - from))
  }

  const chip = await readChip(transport)
  const memory = primaryMemory(chip)
  if (!memory) throw new DfuFailure('Failed to detect internal or external flash')
  const size = String(memory.total_size / 1024)
  writeAppLog(i18n.getMessage('dfu_device_flash_info', size), { quiet: true })

  const targets = collectFlashTargets(chip, memory, image)
  const dfu = new DfuRequests(transport, targets)
  if (image.bytes_total > totalSize(targets)) {
    console.log('[USB DFU] The image is larger than the memories it goes to')
  }
  const refusal = findRefusal(dfu, image)
  if (refusal) {
    tellBoth(report, refusal, 'INVALID')
    // The device may lack the place where this image would have started.
    await leave(dfu, memory.start_address)
    return 'failed'
  }

  const transferSize = await readTransferSize(transport)
  await dfu.clearStatus()
  // A successful unlock has wiped the chip and the board must be plugged in again, so the run
  // stops with 'ended' before anything of the image is written.
  if (memory === chip.internal_flash) {
    if (!chip.option_bytes) {
      console.log('[USB DFU] No option bytes region; skipping read-protection check')
    } else if (await isReadProtected(dfu, chip.option_bytes)) {
      return (await unprotect(dfu, report)) ? 'ended' : 'failed'
    }
  }

  report.flashingMessage(t('stm32Erase'), 'ERASING')
  const pages = pagesToErase(targets, image, eraseChip)
  console.log('[USB DFU] Executing local chip erase', pages)
  for (const [done, page] of pages.entries()) {
    await erasePage(dfu, page)
    progress('erase', (done + 1) / pages.length)
  }
  const erased = pages.reduce((sum, { size }) => sum + size, 0)
  console.log('[USB DFU] Erase: complete')
  const kilobytes = String(erased / 1024)
  writeAppLog(i18n.getMessage('dfu_erased_kilobytes', kilobytes), { quiet: true })

  report.flashingMessage(t('stm32Flashing'), 'FLASHING')
  let sent = 0
  for (const block of image.data) {
    await writeBlock(dfu, block, transferSize, (bytes) => {
      progress('flash', (sent += bytes) / image.bytes_total)
    })
  }
  console.log('[USB DFU] Writing: done')

  report.flashingMessage(t('stm32Verifying'), 'VERIFYING')
  let asked = 0
  const read: Uint8Array[] = []
  for (const block of image.data) {
    const data = await readBlock(dfu, block, transferSize, (bytes) => {
      progress('verify', (asked += bytes) / image.bytes_total)
    })
    read.push(data)
    // Later blocks are then absent from the list, and finishVerification gets the partial result.
    if (data.length < block.bytes) break
  }
  if (!finishVerification('[USB DFU]', image, read, report)) return 'failed'
  try {
    await leave(dfu, image.data[0]?.address ?? memory.start_address)
  } catch (error) {
    // The firmware is in place: plugged in again, the board starts it.
    console.error('[USB DFU] The device does not leave DFU mode:', error)
  }
  return 'success'
}

/** What speaks against an image, before anything of the old firmware is erased. */
function findRefusal(dfu: DfuRequests, { data }: ParsedHex) {
  // This has to come first: every() holds for an empty list and would let it through.
  if (data.length === 0) return 'stm32InvalidHex'
  if (dfu.needsUnsupportedAltSwitch()) return 'dfu_hex_alt_switch_unsupported'
  // A block must fit within a single target; one that runs from one memory into another is
  // refused.
  if (!data.every((block) => hasPlaceFor(dfu.targets, block))) return 'dfu_hex_address_errors'
  return undefined
}

/** The size by which the device places chunks, if it names one. */
async function readTransferSize(transport: DfuTransport): Promise<number | undefined> {
  try {
    const { wTransferSize } = await transport.getFunctionalDescriptor()
    console.log('[USB DFU] Using transfer size:', wTransferSize)
    // A size of 0 would keep the chunk loop from advancing, so it counts as unknown.
    return wTransferSize || undefined
  } catch (error) {
    console.warn(`[USB DFU] No transfer size, using ${usualTransferSize}:`, error)
    return undefined
  }
}

async function erasePage(dfu: DfuRequests, { address }: FlashPage): Promise<void> {
  await dfu.selectAltFor(address)
  // Page 0x08004000 gives the bytes 41 00 40 00 08: the code, then the address with its lowest
  // byte first.
  const command = addressCommand(eraseCommand, address)
  const after = await dfu.execute(0, command, `Failed to initiate page erase, page ${hex(address)}`)
  if (after.state === state.dfuDNLOAD_IDLE) return
  const failure = `Failed to erase page ${hex(address)}`
  if (after.state !== state.dfuDNBUSY) throw new DfuFailure(failure)
  // Some chips stay busy until they are told that it is over.
  console.log('[USB DFU] erase_page: dfuDNBUSY after timeout, clearing')
  // Without whenBusy, clearStatus would merely poll a busy device until its attempts run out.
  await dfu.clearStatus({ whenBusy: true })
  if ((await dfu.getStatus()).state !== state.dfuIDLE) {
    throw new DfuFailure(`${failure}: the device did not reach idle after clearing`)
  }
}

/**
 * Goes through a block in chunks. The device places each by its number behind the address pointer,
 * and by its own transfer size; when nobody knows that, the pointer goes to every chunk.
 */
async function eachChunk(
  { address, bytes }: HexBlock,
  transferSize: number | undefined,
  point: (address: number) => Promise<void>,
  move: (number: number, from: number, to: number) => Promise<boolean>,
): Promise<void> {
  const size = transferSize ?? usualTransferSize
  // Numbers start at 2, as block 0 carries commands and the device places block n at the pointer
  // plus (n - 2) times its transfer size. With 5000 bytes and a size of 2048, chunks start at 0,
  // 2048 and 4096 with numbers 2, 3 and 4 after one pointer load; the last holds 904 bytes. With
  // no known size the pointer moves to each start and the number stays 2.
  for (let from = 0, number = 2; from < bytes; from += size, number++) {
    const isPlaced = transferSize !== undefined && from > 0
    if (!isPlaced) await point(address + from)
    const goesOn = await move(isPlaced ? number : 2, from, Math.min(from + size, bytes))
    if (!goesOn) return
  }
}

const writeBlock = (
  dfu: DfuRequests,
  block: HexBlock,
  transferSize: number | undefined,
  onWritten: (bytes: number) => void,
) =>
  eachChunk(
    block,
    transferSize,
    (address) => dfu.goTo(address),
    async (number, from, to) => {
      const place = `${to - from} bytes at ${hex(block.address + from)}`
      const chunk = block.data.subarray(from, to)
      const after = await dfu.execute(number, chunk, `Failed to initiate write of ${place}`)
      if (after.state !== state.dfuDNLOAD_IDLE) throw new DfuFailure(`Failed to write ${place}`)
      onWritten(to - from)
      return true
    },
  )

/** Ends early when the device does not give a chunk. */
async function readBlock(
  dfu: DfuRequests,
  block: HexBlock,
  transferSize: number | undefined,
  onAsked: (bytes: number) => void,
): Promise<Uint8Array> {
  const read = new Uint8Array(block.bytes)
  let length = 0
  await eachChunk(
    block,
    transferSize,
    async (address) => {
      // An earlier upload leaves the device in dfuUPLOAD_IDLE, where it takes no address command,
      // and the address load leaves it in dfuDNLOAD_IDLE, where it takes no upload. Both need a
      // return to idle.
      await dfu.clearStatus()
      await dfu.goTo(address)
      await dfu.clearStatus()
    },
    async (number, from, to) => {
      const chunk = await dfu.upload(number, to - from)
      if (chunk) read.set(chunk.subarray(0, to - from), from)
      // A failed request counts as no bytes and a surplus is cut off. If the third chunk of 5000
      // bytes fails at size 2048, length stays 4096 and the loop stops.
      length = from + Math.min(chunk?.length ?? 0, to - from)
      onAsked(to - from)
      return length === to
    },
  )
  return read.subarray(0, length)
}
