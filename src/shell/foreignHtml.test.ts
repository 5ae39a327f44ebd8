// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { h, render, withDirectives } from 'vue'
import { vForeignHtml } from './foreignHtml'

/**
 * Gives what is inside the element, without the element and the `contain` style that the directive
 * sets on it. The third entry is the directive's argument, which merely holds the place before the
 * modifiers.
 */
function drawn(html: string, modifiers: { unstyled?: boolean } = {}): string {
  const page = document.createElement('main')
  render(
    h(() => withDirectives(h('div'), [[vForeignHtml, html, '', modifiers]])),
    page,
  )
  return page.firstElementChild?.innerHTML ?? ''
}

// A forbidden control loses its tag but keeps its text, so the form leaves `AB`; a style sheet
// goes with its content. Inline styles may stay here.
it.each([
  ['<p style="color: red">A <em>b</em></p>', '<p style="color: red">A <em>b</em></p>'],
  ['A<style>.sidebar { display: none }</style>', 'A'],
  ['<svg><style>* { opacity: 0 }</style></svg>A', '<svg></svg>A'],
  ['<p id="main" class="fixed inset-0" name="vm">A</p>', '<p>A</p>'],
  ['<form action="https://a"><label>A</label><input><button>B</button></form>', 'AB'],
  ['<img src="x" onerror="go()"><script>go()</script>', '<img src="x">'],
  [
    '<a href="https://a" target="_top">A</a>',
    '<a href="https://a" target="_blank" rel="noopener noreferrer">A</a>',
  ],
])('gives %s no say in the page', (html, expected) => expect(drawn(html)).toBe(expected))

// Attributes pass by a list of allowed ones: `colspan` and `align` stay, while `background`, which
// would load a picture, goes.
it.each([
  ['<p style="position: absolute" class="fixed" data-x="1" aria-label="B">A</p>', '<p>A</p>'],
  [
    '<table background="https://a"><tbody><tr><td colspan="2" align="right">A</td></tr></tbody></table>',
    '<table><tbody><tr><td colspan="2" align="right">A</td></tr></tbody></table>',
  ],
])('leaves of %s what our own texts have, where only that is wanted', (html, expected) =>
  expect(drawn(html, { unstyled: true })).toBe(expected),
)
