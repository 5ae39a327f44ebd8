/*
 * Compares what was read back from a chip with the blocks of an image, pairing the two by
 * position, and passes the outcome to the console, the flashing report and a notification.
 */
import { t } from '@/shell/i18n'
import { notifyPilot } from '@/shell/notifications'
import type { FlashReport } from './flashReport'
import type { HexBlock, ParsedHex } from './hexImage'

const hex = (value: number) => `0x${value.toString(16)}`

/** Says where the first difference is, if there is one. */
function isEqual(logHead: string, { data, bytes }: HexBlock, read: Uint8Array | undefined) {
  // Only the block's own bytes count, so extra bytes read are ignored. A block that is absent or
  // too short gives undefined, which differs from every byte.
  const at = data.findIndex((byte, i) => byte !== read?.[i])
  if (at < 0) {
    console.log(logHead, `Verification successful, matching: ${bytes} bytes`)
    return true
  }
  const found = read?.[at]
  const expected = `expected: ${hex(data[at] ?? 0)}`
  const received = `received: ${found === undefined ? 'missing' : hex(found)}`
  console.log(logHead, 'Verification failed on byte:', at, expected, received)
  return false
}

/** Tells whether a chip holds an image, by what has been read of each block. */
export function finishVerification(
  logHead: string,
  { data }: ParsedHex,
  read: readonly Uint8Array[],
  report: FlashReport,
): boolean {
  // The comparison stops at the first block that differs, so the log names one failure at most, by
  // its index within that block.
  const isSame = data.every((block, i) => isEqual(logHead, block, read[i]))
  console.log(logHead, `Programming: ${isSame ? 'SUCCESSFUL' : 'FAILED'}`)
  if (isSame) {
    report.flashingMessage(t('stm32ProgrammingSuccessful'), 'VALID')
    notifyPilot(t('programmingSuccessfulNotification'))
  } else {
    report.flashingMessage(t('stm32ProgrammingFailed'), 'INVALID')
    notifyPilot(t('programmingFailedNotification'))
  }
  return isSame
}
