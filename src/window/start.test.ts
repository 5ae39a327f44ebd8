// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { isDeleteAccountPath, isDevelopmentBuild, purgeStaleStorage } from './start'

// The whole first label of the host must match, in either case: "pr" lacks its number and
// "master2" has one too many. What is no address is no preview.
it.each([
  ['https://pr123.example.org/', true],
  ['https://PR7.example.org/x', true],
  ['https://Master.example.org/', true],
  ['https://pr.example.org/', false],
  ['https://master2.example.org/', false],
  ['http://localhost:8080/', false],
  ['nothing', false],
])('takes %s for a preview: %s', (address, preview) => {
  expect(isDevelopmentBuild(address)).toBe(preview)
})

it.each([
  ['/delete', true],
  ['/delete/', true],
  ['/delete/now', false],
  ['/', false],
])('takes %s for the link that deletes an account: %s', (path, deletes) => {
  expect(isDeleteAccountPath(path)).toBe(deletes)
})

// The stale part may stand anywhere in a key, as in "x-cache". Several such keys show that
// removing one does not make the loop skip another.
it('forgets stale entries, all of them, and keeps the rest', () => {
  const stale = ['firmware_a', 'x-cache', 'https://a', 'selected_board', 'unifiedSourceCache1']
  for (const key of [...stale, 'colorTheme']) localStorage.setItem(key, '1')
  localStorage.setItem('erase_chip', 'false')
  purgeStaleStorage()
  expect(Object.keys(localStorage).sort()).toEqual(['colorTheme', 'erase_chip'])
  expect(localStorage.getItem('erase_chip')).toBe('true')
})
