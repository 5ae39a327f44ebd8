import { expect, it } from 'vitest'
import { parseConnectDeeplink } from './connectDeeplink'

const longest = `ws://${'a'.repeat(507)}`

it.each([
  ['ws://10.0.0.7:5761/x', true],
  ['WSS://[::1]:5761', true],
  ['tcp://flyer.local:5761', true],
  ['ws://user:word@host?x', true],
  [longest, true],
  [`${longest}a`, false],
  ['http://host', false],
  ['ws://host#part', false],
  ['tcp://', false],
  ['ws://:80', false],
  ['host', false],
  ['', false],
])('%s can be connected to: %s', (address, accepted) => {
  const query = new URLSearchParams({ lang: 'en', connect: ` ${address} ` })
  expect(parseConnectDeeplink(`?${query}`)).toBe(accepted ? address : undefined)
})
