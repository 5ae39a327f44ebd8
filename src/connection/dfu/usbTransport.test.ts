/*
 * Checks the reading of descriptors without USB: the answers of Device come from a table by the
 * value of the request, and asked shows which requests were made and so what was cached.
 */
import { expect, it } from 'vitest'
import { UsbTransport } from './usbTransport'
import type { ControlSetup } from './usbTransport'

/** A device that tells what it is given, by the value of the request. */
class Device extends UsbTransport {
  readonly logHead = '[TEST]'
  asked: number[] = []
  constructor(readonly descriptors: Record<number, number[]>) {
    super()
  }
  async _rawControlTransferIn({ value }: ControlSetup, length: number) {
    this.asked.push(value)
    const data = this.descriptors[value]
    return { status: data ? 'ok' : 'stall', data: Uint8Array.from(data ?? []).slice(0, length) }
  }
}

/**
 * The total is split into low and high byte, and Uint8Array.from cuts the low one to 8 bits: 5000
 * gives 0x88 and 0x13.
 */
const header = (total: number) => [9, 2, total, total >> 8, 1, 1, 0, 0, 0]
const interfaceOf = (kind: number) => [9, 4, 0, 0, 0, kind, 1, 2, 4]
const dfu = (size: number) => [9, 0x21, 0, 0, 0, size, size >> 8, 0x1a, 1]

it.each([8, 5000])('does not believe a configuration of %i bytes', async (total) => {
  const device = new Device({ 0x0200: header(total) })
  await expect(device.getConfigDescriptor()).rejects.toThrow(`implausible length of ${total}`)
})

it('reads strings up to their length, and asks for their language once', async () => {
  // The language answer has 2 bytes, too few for a language, so the default is used and kept. The
  // string claims 7 bytes; the odd one is dropped, which leaves AB in bytes 2 to 5.
  const device = new Device({ 0x0300: [4, 3], 0x0304: [7, 3, 65, 0, 66, 0, 67, 0, 68] })
  expect([await device.getString(4), await device.getString(4)]).toEqual(['AB', 'AB'])
  expect(device.asked).toEqual([0x0300, 0x0304, 0x0304])
})

it.each([
  { what: 'the configuration', rest: [...interfaceOf(0xfe), ...dfu(1024)], size: 1024 },
  { what: 'a request, not another interface', rest: [...interfaceOf(3), ...dfu(64)], size: 512 },
  { what: 'a request, not a size of 0', rest: [...interfaceOf(0xfe), ...dfu(0)], size: 512 },
])('finds the transfer size in $what', async ({ rest, size }) => {
  const config = [...header(9 + rest.length), ...rest]
  // The standalone answer says 512, so the size found tells where it came from.
  const device = new Device({ 0x0200: config, 0x2100: dfu(512) })
  expect(await device.getFunctionalDescriptor()).toMatchObject({ wTransferSize: size })
})
