// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { h, render, withDirectives } from 'vue'
import { vForeignHtml } from './foreignHtml'

function drawn(html: string, modifiers: { unstyled?: boolean } = {}): string {
  const page = document.createElement('main')
  render(
    h(() => withDirectives(h('div'), [[vForeignHtml, html, '', modifiers]])),
    page,
  )
  return page.firstElementChild?.innerHTML ?? ''
}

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

it('takes foreign styles away where only our own are wanted', () =>
  expect(drawn('<p style="position: absolute">A</p>', { unstyled: true })).toBe('<p>A</p>'))
