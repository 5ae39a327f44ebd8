/*
 * Reads small in-memory files in the two ways a configuration dump can enter the viewer: into the
 * graph store for display, and into the preferences as defaults. Each test begins with a new
 * Pinia, so the lines shown by one do not reach the next.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { ConfigDefaultsLoader, loadConfigFile } from './configurationFiles'
import { useGraphStore } from './graph'
import { PreferenceStorage } from './preferenceStorage'

beforeEach(() => setActivePinia(createPinia()))

const dump = new File(['# dump\r\nset a = 1\n'], 'quad.txt')
/**
 * Lines are split at "\n" alone: the "\r" stays, and the closing newline leaves an empty last
 * line.
 */
const lines = ['# dump\r', 'set a = 1', '']

it('shows a configuration dump, until another cannot be read', async () => {
  const graph = useGraphStore()
  await loadConfigFile(dump)
  expect(graph).toMatchObject({ configLines: lines, configFileName: 'quad.txt' })

  // An own `text` hides the inherited one, so that reading fails.
  const gone = Object.assign(new File([], 'gone'), {
    text: () => Promise.reject(new Error('gone')),
  })
  await loadConfigFile(gone)
  expect(graph).toMatchObject({ configLines: [], configFileName: '' })
})

it('keeps default settings apart', async () => {
  const preferences = new PreferenceStorage()
  await new ConfigDefaultsLoader(preferences).loadFile(dump)
  const stored = vi.fn()
  preferences.get('configurationDefaults', stored)
  expect(stored).toHaveBeenCalledWith(lines)
  expect(useGraphStore().configLines).toEqual([])
})
