import { dfuProtocol } from '@/connection/dfuProtocol'
import type { DfuProtocol } from '@/connection/dfuProtocol'
import type { DeviceRecord } from '@/connection/transport'
import { useAppInfo } from '@/shell/appInfo'
import { errorText } from '@/shell/errorText'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import type { FlashOutcome, FlashReport } from '../flashReport'
import type { ParsedHex } from '../hexImage'
import { exitDfu, flashImage } from './flashRun'

export interface DfuRunOptions extends FlashReport {
  /** Erases all that can be erased, the settings included. */
  erase_chip?: boolean
}

const logHead = '[USB DFU]'
const claimAttempts = 6

/** A refusal with its reason: the pilot can often do something about it. */
function tellOpenFailure(report: FlashReport, error: unknown): void {
  const { operatingSystem } = useAppInfo()
  const isDenied = error instanceof DOMException && error.name === 'SecurityError'
  writeAppLog(i18n.getMessage('usbDeviceOpenFail'))
  if (isDenied && operatingSystem === 'Linux') {
    writeAppLog(i18n.getMessage('usbDeviceUdevNotice'))
    report.flashingMessage(t('dfuDeviceAccessDeniedLinux'), 'INVALID')
  } else if (isDenied && operatingSystem === 'Windows') {
    report.flashingMessage(t('dfuDeviceAccessDeniedWindows'), 'INVALID')
  } else {
    report.flashingMessage(t('dfuDeviceOpenFailed'), 'INVALID')
  }
}

/** Takes hold of a device in DFU mode for one run, and lets it go. */
export class DfuFlasher {
  /** From the start of a run to its end; there is no second one meanwhile. */
  private isRunning = false
  /** The device of the last run is let go in the background; the next run waits for that. */
  private closing: Promise<unknown> = Promise.resolve()

  constructor(private readonly devices: DfuProtocol) {}

  private get transport() {
    return this.devices.transport
  }

  /** Flashes an image into a device, verifies it, and has the device start it. */
  connect(device: DeviceRecord, image: ParsedHex, options: DfuRunOptions): Promise<FlashOutcome> {
    return this.run(device, options, async () => {
      try {
        return await flashImage(this.transport, image, options.erase_chip === true, options)
      } catch (error) {
        // Nobody has closed it yet.
        const isGone = !this.devices.usbDevice
        if (isGone) options.flashingMessage(t('firmwareFlasherDeviceLost'), 'INVALID')
        throw error
      }
    })
  }

  /** Has a device start the firmware that it holds. */
  exitDfu(device: DeviceRecord, report: FlashReport): Promise<FlashOutcome> {
    return this.run(device, report, () => exitDfu(this.transport))
  }

  private async run(
    device: DeviceRecord,
    report: FlashReport,
    job: () => Promise<FlashOutcome>,
  ): Promise<FlashOutcome> {
    if (this.isRunning) {
      console.warn(logHead, 'Connect already in progress, ignoring duplicate call')
      return 'failed'
    }
    this.isRunning = true
    const start = Date.now()
    report.flashingMessage(null, 'NEUTRAL')
    report.flashProgress(0)
    let outcome: FlashOutcome = 'failed'
    try {
      await this.closing
      if (await this.openDevice(device, report)) outcome = await job()
    } catch (error) {
      console.error(logHead, errorText(error), error)
    }
    this.closing = Promise.race([this.closeDevice(outcome), pause(5000)])
    this.isRunning = false
    console.log(logHead, 'Script finished after:', (Date.now() - start) / 1000, 'seconds')
    return outcome
  }

  /** Takes the very device: two boards without serial numbers have the same path. */
  private async openDevice(device: DeviceRecord, report: FlashReport): Promise<boolean> {
    try {
      await this.transport.open(device)
      await this.claim()
      return true
    } catch (error) {
      console.error(logHead, 'Failed to open USB device:', error)
      tellOpenFailure(report, error)
      return false
    }
  }

  /** Another program, or the system itself, may hold the device for a moment. */
  private async claim(): Promise<void> {
    for (let attempt = 1; ; attempt++) {
      try {
        return await this.transport.claimInterface(0)
      } catch (error) {
        const isBusy = /Unable to claim interface|busy/.test(errorText(error))
        if (!isBusy || attempt === claimAttempts) throw error
        console.warn(logHead, `Interface is busy, attempt ${attempt} of ${claimAttempts}`)
        await pause(1000)
      }
    }
  }

  private async closeDevice(outcome: FlashOutcome): Promise<void> {
    try {
      await this.transport.releaseInterface(0)
    } catch (error) {
      console.log(logHead, 'Could not release interface:', 0, error)
    }
    try {
      await this.transport.close()
      writeAppLog(i18n.getMessage('usbDeviceClosed'), { quiet: true })
    } catch (error) {
      console.warn(logHead, 'Could not close the device:', error)
      // One that has left DFU mode, as it should, needs no closing.
      if (outcome !== 'success') writeAppLog(i18n.getMessage('usbDeviceCloseFail'))
    }
  }
}

export const dfuFlasher = new DfuFlasher(dfuProtocol)
