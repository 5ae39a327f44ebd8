import { operatingSystemName } from '@/shell/platform'
import { vendorIdNames } from './deviceTables'
import type { DeviceRecord } from './transport'

/** What a serial port is called in lists. A port that is none of USB has no ids, only its path. */
export function portName(path: string, vendorId?: number, productId?: number): string {
  if (vendorId === undefined || productId === undefined) return path
  return `Dravolinex ${vendorIdNames[vendorId] ?? `VID:${vendorId} PID:${productId}`}`
}

/** On macOS, a full USB packet of 64 bytes gets stuck on its way to an AT32. */
export function needsBatchWrite(vendorId: DeviceRecord['vendorId']): boolean {
  const needed = operatingSystemName() === 'MacOS' && vendorIdNames[vendorId ?? ''] === 'AT32'
  if (needed) console.log('Enabling batch write mode for AT32 on macOS')
  return needed
}

const batchSize = 63

export function batches(bytes: Uint8Array<ArrayBuffer>): Uint8Array<ArrayBuffer>[] {
  return Array.from({ length: Math.ceil(bytes.length / batchSize) }, (_, i) =>
    bytes.subarray(i * batchSize, (i + 1) * batchSize),
  )
}
