// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { expect, it, vi } from 'vitest'
import type { Grapher } from '@/logviewer/graphs/grapher'
import { useGraphStore } from '@/logviewer/stores/graph'
import { onViewerKey } from './keyHandler'

// What it changes is not drawn here.
vi.useFakeTimers({ toFake: ['requestAnimationFrame'] })

// The letter printed on the key decides, and its place on the board counts only where the key
// gives no Latin letter. So "ь" and "µ" fall back to KeyM and set the marker, while "q" in that
// place stays q, which has no entry.
it.each<[string, KeyboardEventInit, boolean]>([
  ['as it is written', { key: 'm', code: 'KeyM' }, true],
  ['on a French keyboard', { key: 'm', code: 'Semicolon' }, true],
  ['on a Russian one', { key: 'ь', code: 'KeyM' }, true],
  ['with Alt on a Mac', { key: 'µ', code: 'KeyM', altKey: true }, true],
  ['but no other letter in its place', { key: 'q', code: 'KeyM' }, false],
])('sets the marker with M, %s', (_, key, isMarked) => {
  setActivePinia(createPinia())
  const graph = useGraphStore()
  // An empty object will do, since the handler only asks whether there is a graph.
  graph.graph = {} as Grapher
  onViewerKey(new KeyboardEvent('keydown', key))
  expect(graph.hasMarker).toBe(isMarked)
})
