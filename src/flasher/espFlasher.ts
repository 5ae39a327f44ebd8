import { serial } from '@/connection/serial'
import { errorText } from '@/shell/errorText'
import { t } from '@/shell/i18n'
import { pause } from '@/shell/pause'
import { hasSerialSupport, isDesktopShell, isNativeShell } from '@/shell/platform'
import type { EspLoader } from './espLoader'
import type { FlashOutcome, FlashReport } from './flashReport'

/** Boards with an ESP chip take their firmware as it is, through the boot loader in the chip. */

const logHead = '[ESP32]'
const baudRate = 460_800

/** Whether this is a browser with serial ports. No other can do it. */
export const canFlashEsp = () => !isDesktopShell() && !isNativeShell() && hasSerialSupport()

export async function flashEspBinary(
  path: string,
  image: Uint8Array,
  { flashingMessage, flashProgress }: FlashReport,
): Promise<FlashOutcome> {
  if (!canFlashEsp()) {
    console.warn(logHead, 'Flashing takes the serial ports of a browser')
    flashingMessage(t('firmwareFlasherEsp32NotSupported'), 'INVALID')
    return 'failed'
  }
  const transport = serial.selectProtocol(path)
  const port = transport?.getNativePort?.(path)
  if (!transport || !port) {
    console.error(logHead, 'No native serial port for path:', path)
    flashingMessage(t('firmwareFlasherEsp32NoPort'), 'INVALID')
    return 'failed'
  }

  let loader: EspLoader | undefined
  try {
    // Also waits for a link that is still closing.
    await transport.disconnect()
    const { EspLoader } = await import('./espLoader')
    loader = new EspLoader(port, baudRate)
    flashingMessage(t('firmwareFlasherEsp32Connecting'), 'ACTION')
    const chip = await loader.connect()
    console.log(logHead, 'Detected chip:', chip)
    flashingMessage(t('firmwareFlasherEsp32Detected', chip), 'NEUTRAL')
    if (loader.isForOtherChip(image)) {
      flashingMessage(t('firmwareFlasherEsp32OtherChip', chip), 'INVALID')
      await loader.restart()
      return 'failed'
    }
    flashingMessage(t('firmwareFlasherEsp32Flashing'), 'FLASHING')
    // Written is not done: the firmware has yet to be checked, and to start.
    await loader.write(image, (share) => flashProgress(Math.min(99, Math.round(100 * share))))
    flashingMessage(t('firmwareFlasherEsp32Rebooting'), 'NEUTRAL')
    await loader.restart()
    flashProgress(100)
    flashingMessage(t('firmwareFlasherEsp32Complete'), 'VALID')
    return 'success'
  } catch (error) {
    console.error(logHead, 'Flashing failed:', error)
    flashingMessage(t('firmwareFlasherEsp32Failed', errorText(error)), 'INVALID')
    return 'failed'
  } finally {
    // The library waits for ever for a port that somebody still writes to.
    await Promise.race([loader?.disconnect(), pause(5000)]).catch((error: unknown) => {
      console.warn(logHead, 'Transport disconnect error (can be ignored):', error)
    })
  }
}
