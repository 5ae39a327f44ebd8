// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, onTestFinished } from 'vitest'
import { effectScope } from 'vue'
import { u16 } from '../../../../test/board/bytes'
import { connectMsp } from '../../../../test/board/connectMsp'
import { FeatureSet } from '@/msp/board/featureSet'
import { learnStop } from '@/msp/session/motorSafety'
import { useMotorSettings } from './useMotorSettings'

const [brushed, dshot] = [4, 6]

// All cases store a minimum throttle of 1150, but only the first may use it: the second has 3D on,
// the third is digital, and the fourth runs API 1.47. Those three spin 55 above their stop value
// instead.
it.each([
  { api: '1.46', protocol: brushed, threeD: 0, spin: 1150 },
  { api: '1.46', protocol: brushed, threeD: 0x10, spin: 1460 + 55 },
  { api: '1.46', protocol: dshot, threeD: 0, spin: 1000 + 55 },
  { api: '1.47', protocol: brushed, threeD: 0, spin: 1005 + 55 },
])('a motor spins: %j', async ({ api, protocol, threeD, spin }) => {
  const { settings, store } = await connectMsp({ api })
  store.features.features = new FeatureSet(store.config)
  settings.read(131).set(u16(1150)) // the minimum throttle
  settings.read(90)[3] = protocol
  settings.read(36)[1] = threeD
  // The spin value builds on the stop value, so this comes after the board's bytes are set and
  // before the result is read.
  await learnStop()
  const scope = effectScope()
  // Registered before the checks, so that the watchers also end when one fails.
  onTestFinished(() => scope.stop())
  const motors = scope.run(() => useMotorSettings())
  await motors?.frame.onLoad()
  expect(motors?.spinValue.value).toBe(spin)
})
