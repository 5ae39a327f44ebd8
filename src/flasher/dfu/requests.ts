import { pause } from '@/shell/pause'
import type { DeviceRecord } from '@/connection/transport'
import { memoryFor } from './memory'
import type { MemoryRegion } from './memory'
import type {
  ControlResult,
  ControlSetup,
  DfuFunctionalDescriptor,
} from '@/connection/dfu/usbTransport'

/** What a run needs of a USB transport. */
export interface DfuTransport {
  open: (device: DeviceRecord) => Promise<void>
  close: () => Promise<void>
  claimInterface: (interfaceNumber: number) => Promise<void>
  releaseInterface: (interfaceNumber: number) => Promise<void>
  /** Not every platform has it. */
  selectAlternateInterface?: (interfaceNumber: number, alternate: number) => Promise<void>
  controlTransferIn: (setup: ControlSetup, length: number) => Promise<ControlResult>
  controlTransferOut: (setup: ControlSetup, data?: Uint8Array) => Promise<void>
  getInterfaceDescriptors: (interfaceNumber: number) => Promise<string[]>
  getFunctionalDescriptor: () => Promise<DfuFunctionalDescriptor>
  getConnectedDevice: () => string | undefined
}

/** The codes of USB DFU 1.1. */
export const request = {
  DETACH: 0,
  DNLOAD: 1,
  UPLOAD: 2,
  GETSTATUS: 3,
  CLRSTATUS: 4,
  GETSTATE: 5,
  ABORT: 6,
} as const

export const dfuStatus = { OK: 0, errVENDOR: 11 } as const

export const state = {
  appIDLE: 0,
  appDETACH: 1,
  dfuIDLE: 2,
  dfuDNLOAD_SYNC: 3,
  dfuDNBUSY: 4,
  dfuDNLOAD_IDLE: 5,
  dfuMANIFEST_SYNC: 6,
  dfuMANIFEST: 7,
  dfuMANIFEST_WAIT_RESET: 8,
  dfuUPLOAD_IDLE: 9,
  dfuERROR: 10,
} as const

/** What ends a run. */
export class DfuFailure extends Error {
  override readonly name = 'DfuFailure'
}

export interface DfuStatus {
  /** Nothing when the device has not answered. */
  state?: number
  status?: number
  /** For how long the device wants to be left alone, in milliseconds. */
  pollTimeout: number
}

const setAddressPointer = 0x21
const maxAttempts = 100
const maxFailures = 3

/** Timers of 0 ms would take most of a run. */
const wait = async (milliseconds: number) => {
  if (milliseconds > 0) await pause(milliseconds)
}

/** A command that goes to an address, which stands behind its code. */
export function addressCommand(code: number, address: number): Uint8Array {
  const bytes = new Uint8Array(5)
  bytes[0] = code
  new DataView(bytes.buffer).setUint32(1, address, true)
  return bytes
}

/** The requests of one run, one after the other. */
export class DfuRequests {
  currentAlt = 0
  /** How many requests have failed since the last answer. */
  private failures = 0

  constructor(
    readonly transport: DfuTransport,
    /** The memories that the run writes to, once they are known. */
    public targets: readonly MemoryRegion[] = [],
  ) {}

  /** Gives nothing when the request fails, but ends the run when nobody is there any more. */
  private async attempt<T>(direction: string, code: number, job: Promise<T>) {
    try {
      const result = await job
      this.failures = 0
      return { result }
    } catch (error) {
      console.error(`[USB DFU] USB controlTransfer ${direction} failed for request:`, code, error)
      if (!this.transport.getConnectedDevice()) throw new DfuFailure('The device is gone')
      if (++this.failures >= maxFailures)
        throw new DfuFailure('The device does not answer any more')
      return undefined
    }
  }

  private setup(code: number, value: number): ControlSetup {
    return { requestType: 'class', recipient: 'interface', request: code, value, index: 0 }
  }

  private async controlIn(code: number, value: number, length: number) {
    const transfer = this.transport.controlTransferIn(this.setup(code, value), length)
    return (await this.attempt('IN', code, transfer))?.result.data
  }

  async controlOut(code: number, value = 0, data?: Uint8Array): Promise<void> {
    const transfer = this.transport.controlTransferOut(this.setup(code, value), data)
    if (!(await this.attempt('OUT', code, transfer))) {
      throw new DfuFailure(`The device does not take request ${code}`)
    }
  }

  async getStatus(): Promise<DfuStatus> {
    const reply = await this.controlIn(request.GETSTATUS, 0, 6)
    const [status, low = 0, middle = 0, high = 0, state] = reply ?? []
    return { status, state, pollTimeout: low | (middle << 8) | (high << 16) }
  }

  upload = (block: number, length: number) => this.controlIn(request.UPLOAD, block, length)

  /** Starts a piece of work: the device begins when it is asked for its status. */
  async begin(block: number, data: Uint8Array): Promise<{ busy: boolean; pollTimeout: number }> {
    await this.controlOut(request.DNLOAD, block, data)
    const status = await this.getStatus()
    return { busy: status.state === state.dfuDNBUSY, pollTimeout: status.pollTimeout }
  }

  /** Gives the status after the time that the device has asked for. */
  async execute(block: number, data: Uint8Array, failure: string): Promise<DfuStatus> {
    const { busy, pollTimeout } = await this.begin(block, data)
    if (!busy) throw new DfuFailure(failure)
    await wait(pollTimeout)
    return this.getStatus()
  }

  /** Brings the device to idle, from wherever it is. */
  async clearStatus({ whenBusy = false } = {}): Promise<void> {
    for (let attempt = 1; ; attempt++) {
      const status = await this.getStatus()
      if (status.state === state.dfuIDLE) return
      if (attempt === maxAttempts) {
        const text = `device did not reach dfuIDLE after ${maxAttempts} attempts`
        throw new DfuFailure(`clearStatus: ${text} (state: ${status.state})`)
      }
      await wait(status.pollTimeout)
      if (status.state === state.dfuDNLOAD_IDLE || status.state === state.dfuUPLOAD_IDLE) {
        await this.controlOut(request.ABORT)
      } else if (
        status.state === state.dfuERROR ||
        (whenBusy && status.state === state.dfuDNBUSY)
      ) {
        await this.controlOut(request.CLRSTATUS)
      }
    }
  }

  loadAddress(address: number): Promise<DfuStatus> {
    const command = addressCommand(setAddressPointer, address)
    return this.execute(0, command, 'Failed to request address load')
  }

  /** Selects the memory of an address, and points to it there. */
  async goTo(address: number): Promise<void> {
    await this.selectAltFor(address)
    const status = await this.loadAddress(address)
    if (status.state !== state.dfuDNLOAD_IDLE) {
      throw new DfuFailure(`Failed to execute address load, 0x${address.toString(16)}`)
    }
  }

  async selectAltFor(address: number): Promise<void> {
    const alt = memoryFor(this.targets, address)?.alt ?? 0
    if (alt === this.currentAlt || !this.transport.selectAlternateInterface) return
    await this.clearStatus()
    await this.transport.selectAlternateInterface(0, alt)
    this.currentAlt = alt
  }

  needsUnsupportedAltSwitch = () =>
    !this.transport.selectAlternateInterface &&
    this.targets.some(({ alt }) => alt !== this.targets[0]?.alt)
}
