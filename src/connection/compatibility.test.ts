// @vitest-environment jsdom
import { beforeEach, expect, it } from 'vitest'
import { checkBrowserCompatibility } from './compatibility'

// The head is emptied too, as a meta tag left there would turn the checks off.
beforeEach(() => {
  document.head.innerHTML = ''
  document.body.innerHTML = '<main></main>'
})

// This has to run before the next test, which deletes `WebSocket` from the global object and
// doesn't put it back.
it('lets the application start where any kind of link works', () => {
  checkBrowserCompatibility()
  expect(document.querySelector('main')).not.toBeNull()
})

it('names what is missing where none does, unless the board itself serves the page', () => {
  Reflect.deleteProperty(globalThis, 'WebSocket')
  // On Android, it has no ports.
  Object.assign(navigator, { serial: {}, userAgentData: { platform: 'Android', brands: [] } })
  expect(checkBrowserCompatibility).toThrow('No compatible browser found.')
  // Splitting at the line breaks also pins the order of the interfaces and the empty line after
  // the introduction.
  expect(document.body.textContent?.split('\n')).toEqual([
    expect.stringContaining('requires a browser with at least one of'),
    '',
    '- Serial API support is not available.',
    '- Bluetooth API support is not available.',
    '- USB API support is not available.',
    '- WebSocket API support is not available.',
  ])
  // `WebSocket` is still gone here, so the meta tag alone makes the difference.
  document.head.innerHTML = '<meta name="dv-transport" content="websocket" />'
  expect(checkBrowserCompatibility).not.toThrow()
})
