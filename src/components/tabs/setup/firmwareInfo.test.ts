// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { i18n } from '@/shell/i18n'
import { setConfig } from '@/shell/settings'
import { buildInfo } from './firmwareInfo'

/**
 * The mock factory is lifted above the imports, so the object it returns must be hoisted too.
 * Tests change this one object, and the code under test reads it at each call.
 */
const addresses = vi.hoisted(() => ({ build: '' }))
vi.mock('@/shell/addresses', () => ({ addresses }))

i18n.addResources({
  initialSetupInfoBuildCloud: 'cloud',
  initialSetupInfoBuildLocal: 'local',
  initialSetupNoBuildInfo: 'none',
  initialSetupNotOnline: 'offline',
})

/**
 * Exactly 32 characters, which marks a cloud build. The slash at the end proves that the key is
 * encoded, as %2F, before it goes into an address.
 */
const key = '5d0f6c1be2a84793b0c6d1f27e98a45/'
const buildOptions = ['USE_B10', 'use_a', 'USE_B9']
/**
 * Case does not count and digits compare as numbers, so B9 comes before B10.
 */
const sorted = ['use_a', 'USE_B9', 'USE_B10']

// Rows name only the fields they care about, since toMatchObject ignores the rest. The last one
// cuts the key to 31 characters, which makes the build a local one.
it.each([
  ['1.44.0', key, 'online', { type: '', pages: 0, note: '', options: [], file: false }],
  ['1.45.0', key, 'online', { type: 'cloud', pages: 2, note: 'none', options: sorted, file: true }],
  ['1.45.0', key, 'offline', { type: 'cloud', pages: 0, note: 'offline', options: [], file: true }],
  ['1.46.0', key, 'offline', { pages: 0, note: 'offline', options: sorted, file: true }],
  ['1.46.0', key.slice(1), 'online', { type: 'local', pages: 0, note: 'none', file: false }],
])('API %s, key %s, %s: %o', (apiVersion, buildKey, network, expected) => {
  addresses.build = 'https://build'
  // A metered connection counts as offline here, so no real network state is needed.
  setConfig({ meteredConnection: network === 'offline' })
  const { pages, download, ...info } = buildInfo({ apiVersion, buildKey, buildOptions })
  expect({ ...info, pages: pages.length, file: download !== '' }).toMatchObject(expected)
  for (const address of [download, ...pages.map((page) => page.address)]) {
    if (address)
      expect(address).toMatch(/^https:\/\/build\/api\/builds\/\w{31}%2F\/(hex|log|json)$/)
  }
})

it('links to nothing when this application knows no build service', () => {
  addresses.build = ''
  setConfig({ meteredConnection: false })
  const info = buildInfo({ apiVersion: '1.48.0', buildKey: key, buildOptions })
  expect(info).toMatchObject({ type: 'cloud', pages: [], note: 'offline', download: '' })
})
