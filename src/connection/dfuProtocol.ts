import type { FlashOutcome } from '@/flasher/flashReport'
import type { ParsedHex } from '@/flasher/hexImage'
import { useAppInfo } from '@/shell/appInfo'
import { errorText } from '@/shell/errorText'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { isAndroidShell } from '@/shell/platform'
import { AndroidDfuTransport } from './dfu/androidDfuTransport'
import { BrowserUsbTransport } from './dfu/browserUsbTransport'
import { exitDfu, flashImage } from './dfu/flashRun'
import type { RunReport } from './dfu/flashRun'
import { Emitter } from './emitter'
import type { DeviceRecord, TransportEvents } from './transport'

/** No device in DFU mode came that the application may use: the pilot has to grant it one. */
export class DFUAuthRequiredError extends Error {
  override readonly name = 'DFUAuthRequiredError'
  readonly code = 'DFU_AUTH_REQUIRED'

  constructor() {
    super('DFU_AUTH_REQUIRED')
  }
}

export interface DfuRunOptions extends RunReport {
  /** Erases all that can be erased, the settings included. */
  erase_chip?: boolean
}

const claimAttempts = 6

/** A refusal with its reason: the pilot can often do something about it. */
function tellOpenFailure(report: RunReport, error?: unknown): void {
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

/** Boards that wait for new firmware on USB. */
export class DfuProtocol extends Emitter<TransportEvents> {
  readonly logHead = '[USB DFU]'
  /** From the start of a run to its end; there is no second one meanwhile. */
  _connecting = false
  /** The device of the last run is let go in the background; the next run waits for that. */
  private closing: Promise<unknown> = Promise.resolve()

  constructor(readonly transport: BrowserUsbTransport | AndroidDfuTransport) {
    super()
    transport.on('addedDevice', (device) => this.dispatch('addedDevice', device))
    transport.on('removedDevice', (device) => this.dispatch('removedDevice', device))
  }

  /** Whether a device is open. */
  get usbDevice(): boolean {
    return this.getConnectedDevice() !== undefined
  }

  getDevices(): Promise<DeviceRecord[]> {
    return this.transport.getDevices()
  }

  async requestPermission(): Promise<DeviceRecord | undefined> {
    try {
      return await this.transport.requestPermission()
    } catch (error) {
      console.error(
        this.logHead,
        "User didn't select any USB device when requesting permission:",
        error,
      )
      return undefined
    }
  }

  /** Has the pilot choose a device, which is then taken for one that has just been plugged in. */
  async requestNewDevice(): Promise<DeviceRecord | undefined> {
    const device = await this.requestPermission()
    const isAnnounced = this.transport.emitsAddedDeviceOnPermissionGrant
    if (device && !isAnnounced) this.dispatch('addedDevice', device)
    return device
  }

  /** Waits for a board that restarts into its bootloader. */
  async waitForDfu(timeout = 10_000, interval = 500): Promise<DeviceRecord> {
    const device = await this.transport.waitForDfuDevice(timeout, interval)
    if (!device) throw new DFUAuthRequiredError()
    return device
  }

  /** The path of the open device. */
  getConnectedDevice(): string | undefined {
    return this.transport.getConnectedDevice()
  }

  /** Flashes an image into a device, verifies it, and has the device start it. */
  connect(path: string, image: ParsedHex, options: DfuRunOptions): Promise<FlashOutcome> {
    return this.run(path, options, () =>
      flashImage(this.transport, image, options.erase_chip === true, options),
    )
  }

  /** Has a device start the firmware that it holds. */
  exitDfu(path: string, report: RunReport): Promise<FlashOutcome> {
    return this.run(path, report, () => exitDfu(this.transport))
  }

  private async run(
    path: string,
    report: RunReport,
    job: () => Promise<FlashOutcome>,
  ): Promise<FlashOutcome> {
    if (this._connecting) {
      console.warn(this.logHead, 'Connect already in progress, ignoring duplicate call')
      return 'failed'
    }
    this._connecting = true
    const start = Date.now()
    report.flashingMessage(null, 'NEUTRAL')
    report.flashProgress(0)
    try {
      await this.closing
      if (!(await this.openDevice(path, report))) return 'failed'
      return await job()
    } catch (error) {
      console.error(this.logHead, errorText(error), error)
      return 'failed'
    } finally {
      this.closing = Promise.race([this.closeDevice(), pause(5000)])
      this._connecting = false
      console.log(this.logHead, 'Script finished after:', (Date.now() - start) / 1000, 'seconds')
    }
  }

  private async openDevice(path: string, report: RunReport): Promise<boolean> {
    const devices = await this.getDevices().catch((error: unknown) => {
      console.error(this.logHead, 'Failed to list USB devices:', error)
      return []
    })
    const device = devices.find((one) => one.path === path)
    if (!device) {
      console.error(this.logHead, 'Device not found:', path)
      tellOpenFailure(report)
      return false
    }
    try {
      await this.transport.open(device)
      await this.claim()
      return true
    } catch (error) {
      console.error(this.logHead, 'Failed to open USB device:', error)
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
        console.warn(this.logHead, `Interface is busy, attempt ${attempt} of ${claimAttempts}`)
        await pause(1000)
      }
    }
  }

  private async closeDevice(): Promise<void> {
    try {
      await this.transport.releaseInterface(0)
    } catch (error) {
      console.log(this.logHead, 'Could not release interface:', 0, error)
    }
    try {
      await this.transport.close()
      writeAppLog(i18n.getMessage('usbDeviceClosed'))
    } catch (error) {
      console.warn(this.logHead, 'Could not close the device:', error)
      writeAppLog(i18n.getMessage('usbDeviceCloseFail'))
    }
  }
}

export const dfuProtocol = new DfuProtocol(
  isAndroidShell() ? new AndroidDfuTransport() : new BrowserUsbTransport(),
)
