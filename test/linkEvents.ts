/*
 * Records a link's events in the caller's array: received bytes as a plain copy, the others as
 * pairs of their name and the detail or path.
 */
import type { DeviceTransport } from '@/connection/deviceTransport'

/** Notes all that a link tells, in its order. */
export function follow<T extends DeviceTransport>(link: T, events: unknown[]): T {
  link.on('receive', (bytes) => events.push([...bytes]))
  for (const event of ['connect', 'disconnect'] as const) {
    link.on(event, (detail) => events.push([event, detail]))
  }
  for (const event of ['addedDevice', 'removedDevice'] as const) {
    link.on(event, ({ path }) => events.push([event, path]))
  }
  return link
}
