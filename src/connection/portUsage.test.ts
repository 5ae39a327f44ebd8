/*
 * Sets the byte counters of a virtual link by hand and checks the percentages that
 * `PortUsage.update` makes of them.
 */
import { expect, it } from 'vitest'
import { PortUsage } from './portUsage'
import { serial } from './serial'

it('tells the share of the link that was used, cut to whole percents', async () => {
  await serial.connect('virtual')
  const link = serial._protocol
  if (!link) throw new Error('no link')

  const usage = (received: number, sent: number) => {
    link.bytesReceived = received
    link.bytesSent = sent
    PortUsage.update()
    return [PortUsage.port_usage_down, PortUsage.port_usage_up]
  }
  // At 115200 baud, 1152 bytes are 11520 bits, or 10 percent; 1000 bytes are 8.68, cut to 8.
  expect(usage(1152, 1000)).toEqual([10, 8])
  // Only the growth counts: 3456 - 1152 = 2304 bytes, or 20 percent.
  expect(usage(1152 * 3, 1000)).toEqual([20, 0])
  // A new link counts from 0.
  expect(usage(1152, 0)).toEqual([10, 0])
  await serial.disconnect()
  expect(usage(9999, 9999)).toEqual([0, 0])
})
