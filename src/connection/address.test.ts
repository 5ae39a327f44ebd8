/*
 * Runs tables of typed addresses through the two scheme patterns, the parser and the check for
 * blocked addresses. Accepted addresses must match just the pattern of their own scheme, and
 * refused ones must make the parser throw.
 */
import { expect, it, vi } from 'vitest'
import { isBlocked, parseAddress, tcpAddressPattern, webSocketAddressPattern } from './address'

// Port 0 matches the pattern, but counts as no port and gives way to 5761. The host keeps its
// capitals and loses its brackets.
it.each([
  ['tcp://[::1]:5762', 'tcp', '::1', 5762],
  ['tcp://localhost', 'tcp', 'localhost', 5761],
  ['TCP://my_bridge-1.local:0/x', 'tcp', 'my_bridge-1.local', 5761],
  ['WS://Host:6761/path?a=b', 'ws', 'Host', 6761],
  ['wss://10.0.0.1/', 'ws', '10.0.0.1', 5761],
])('takes %s for a %s address', (address, scheme, host, port) => {
  expect(tcpAddressPattern.test(address)).toBe(scheme === 'tcp')
  expect(webSocketAddressPattern.test(address)).toBe(scheme === 'ws')
  expect(parseAddress(address)).toEqual({ host, port })
})

it.each(['tcp://me@host', 'tcp:/host', 'tcp://a b', 'tcp://host?x', 'http://host', 'tcp://host:x'])(
  'refuses %s',
  (address) => {
    expect(tcpAddressPattern.test(address)).toBe(false)
    expect(() => parseAddress(address)).toThrow('Not a network address')
  },
)

it('reads an address without a scheme', () => {
  expect(parseAddress('192.168.4.1')).toEqual({ host: '192.168.4.1', port: 5761 })
})

// `localhost.example` merely begins like the local machine: the exemption needs a colon, a slash
// or the end right after the name.
it.each([
  ['https:', 'ws://192.168.4.1:5761', true],
  ['https:', 'WS://localhost.example', true],
  ['https:', 'wss://192.168.4.1', false],
  ['https:', 'ws://127.0.0.1:6761', false],
  ['https:', 'ws://[::1]:6761', false],
  ['https:', 'virtual', false],
  ['http:', 'ws://192.168.4.1', false],
])('from a page by %s, browsers keep %s away: %s', (protocol, address, isKept) => {
  vi.stubGlobal('location', { protocol })
  expect(isBlocked(address)).toBe(isKept)
})
