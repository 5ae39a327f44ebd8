import type { FlashMessageType, FlashReport } from '../flashReport'
import { t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import type { MemoryRegion } from './memory'
import { DfuFailure, dfuStatus, state } from './requests'
import type { DfuRequests } from './requests'

/** A chip may be locked against reading. It cannot be flashed then before all of it is wiped. */

const readUnprotect = 0x92

/** Tells the pilot in the status log and beside the progress. */
export function tellBoth(report: FlashReport, key: TextKeyWith, type: FlashMessageType): void {
  writeAppLog(t(key), { quiet: true })
  report.flashingMessage(t(key), type)
}

/** Only an answer that shows the protection counts as one. */
async function seemsReadProtected(dfu: DfuRequests, options: MemoryRegion): Promise<boolean> {
  await dfu.clearStatus()
  const pointer = await dfu.loadAddress(options.start_address)
  if (pointer.state === state.dfuERROR && pointer.status === dfuStatus.errVENDOR) {
    writeAppLog(t('stm32AddressLoadFailed'), { quiet: true })
    await dfu.clearStatus()
    return true
  }
  if (pointer.state !== state.dfuDNLOAD_IDLE) {
    writeAppLog(t('stm32AddressLoadUnknown'))
    throw new DfuFailure('The option bytes cannot be reached')
  }
  console.log('Address load for option bytes sector succeeded.')
  await dfu.clearStatus()

  if (!(await dfu.upload(2, options.total_size))) {
    throw new DfuFailure('USB transfer error while reading option bytes')
  }
  const after = await dfu.getStatus()
  if (after.state === undefined) {
    throw new DfuFailure('The device does not say how it has read the option bytes')
  }
  // Fewer bytes than it names are no sign: some chips have no more.
  const isProtected = after.state === state.dfuERROR
  if (isProtected) {
    console.log('Option bytes could not be read. Quite possibly read protected.')
  } else {
    console.log('Option bytes read successfully')
    console.log('Chip does not appear read protected')
    writeAppLog(t('stm32NotReadProtected'), { quiet: true })
  }
  await dfu.clearStatus()
  return isProtected
}

/** Unlocking wipes the chip, with all its settings: a single odd answer is no reason. */
export const isReadProtected = async (dfu: DfuRequests, options: MemoryRegion) =>
  (await seemsReadProtected(dfu, options)) && seemsReadProtected(dfu, options)

/** Fills the whole bar while the chip is wiped; nobody can ask it how far it is. */
async function waitForWipe(report: FlashReport, milliseconds: number) {
  for (let elapsed = 0; elapsed < milliseconds; elapsed += 1000) {
    await pause(1000)
    report.flashProgress(Math.min(99, (100 * elapsed) / milliseconds))
  }
  await pause(3000)
}

/** Wipes and unlocks the chip. Gives whether it did; the board has to be plugged in again then. */
export async function unprotect(dfu: DfuRequests, report: FlashReport): Promise<boolean> {
  console.log('Initiate read unprotect')
  tellBoth(report, 'stm32ReadProtected', 'ACTION')
  const { busy, pollTimeout } = await dfu.begin(0, Uint8Array.of(readUnprotect))
  if (!busy) {
    console.log('Failed to initiate unprotect memory command')
    tellBoth(report, 'stm32UnprotectInitFailed', 'INVALID')
    return false
  }
  await waitForWipe(report, pollTimeout + 20_000)

  // A device that has done it says nothing any more.
  const after = await dfu.getStatus().catch(() => undefined)
  if (after?.state !== undefined) {
    console.log('Failed to execute unprotect memory command', after)
    tellBoth(report, 'stm32UnprotectFailed', 'INVALID')
    return false
  }
  console.log(
    'Unprotect memory command ran successfully. Unplug flight controller. Connect again in DFU mode and try flashing again.',
  )
  writeAppLog(t('stm32UnprotectSuccessful'))
  tellBoth(report, 'stm32UnprotectUnplug', 'ACTION')
  report.flashProgress(0)
  return true
}
