/*
 * Pins down which signs `escapeHtml` replaces and that `clamp` holds to the maximum when its
 * limits cross.
 */
import { expect, test } from 'vitest'
import { clamp, escapeHtml } from './utilities'

test('text for a page keeps its signs', () => {
  expect(escapeHtml(`a<b> & "c" 'd'`)).toBe(`a&lt;b&gt; &amp; &quot;c&quot; 'd'`)
  expect(escapeHtml(5)).toBe('5')
})

test('the maximum wins over a greater minimum', () => {
  expect([clamp(5, 0, 3), clamp(-1, 0, 3), clamp(2, 4, 3)]).toEqual([3, 0, 3])
})
