import { isDesktopShell, isNativeShell } from '@/shell/platform'

/** Network addresses as the pilot types them: a scheme, a host, perhaps a port and a path. */

const afterScheme = String.raw`://(?<host>\[[\da-f:.]+\]|[\w.-]+)(?::(?<port>\d+))?(?:/.*)?$`
export const webSocketAddressPattern = new RegExp(`^wss?${afterScheme}`, 'i')
export const tcpAddressPattern = new RegExp(`^tcp${afterScheme}`, 'i')

const defaultPort = 5761

export const stripHostBrackets = (host: string) => host.replace(/^\[/, '').replace(/\]$/, '')
export const bracketIpv6Host = (host: string) => (host.includes(':') ? `[${host}]` : host)

/**
 * The host, without brackets, and the port. Not left to `URL`: web views differ in what they take
 * for the host of an address whose scheme they don't know.
 */
export function parseAddress(address: string): { host: string; port: number } {
  const whole = address.includes('://') ? address : `tcp://${address}`
  const { host, port } =
    (tcpAddressPattern.exec(whole) ?? webSocketAddressPattern.exec(whole))?.groups ?? {}
  if (!host) throw new Error(`Not a network address: ${address}`)
  return { host: stripHostBrackets(host), port: Number(port) || defaultPort }
}

/** Whether the browser keeps this page from an address: one that came by https has to speak wss. */
export function isBlocked(address: string): boolean {
  if (location.protocol !== 'https:' || isDesktopShell() || isNativeShell()) return false
  return /^ws:\/\/(?!(localhost|127[\d.]+|\[::1\])(:|\/|$))/i.test(address)
}
