// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { graphTheme } from './drawing'

it('reads a colour once, as soon as the styles are there, and again for a new theme', () => {
  const setGrid = (colour: string) => document.body.style.setProperty('--graph-grid', colour)
  // An empty value is not cached, so the next call reads the style again. "#111" is cached and
  // outlives the change to "#222" until the cache is cleared.
  expect(graphTheme.getGraphGrid()).toBe('')
  setGrid(' #111')
  expect(graphTheme.getGraphGrid()).toBe('#111')
  setGrid('#222')
  expect(graphTheme.getGraphGrid()).toBe('#111')
  graphTheme.clearCache()
  expect(graphTheme.getGraphGrid()).toBe('#222')
})
