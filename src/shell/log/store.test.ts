// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { useLogStore, writeAppLog } from './store'

beforeEach(() => {
  // Each test gets an empty log. Without an active Pinia, writeAppLog would drop its line
  // silently.
  setActivePinia(createPinia())
})

it('keeps the last thousand lines, and counts on', () => {
  for (let line = 0; line < 1001; line++) writeAppLog('x')
  const { entries } = useLogStore()
  expect([entries.length, entries[0]?.id, entries.at(-1)?.id]).toEqual([1000, 2, 1001])
  useLogStore().clear()
  writeAppLog('x')
  // An id is the last entry's plus one, so numbering starts again at 1 once the list is empty.
  expect(useLogStore().entries).toMatchObject([{ id: 1 }])
})

it.each([
  ['<strong>bold</strong>', '<strong>bold</strong>'],
  ['<script>x()</script>a', 'a'],
  ['<img src="x" onerror="x()">', '<img src="x">'],
  [
    '<a href="https://a.example">a</a>',
    '<a href="https://a.example" target="_blank" rel="noopener noreferrer">a</a>',
  ],
  ['<<b>img src="x" onerror="x()"></b>', '&lt;<b>img src="x" onerror="x()"&gt;</b>'],
  ['<a href="">nowhere</a>', '<a>nowhere</a>'],
  ['<a href="javascript:x()">a</a>', '<a>a</a>'],
  [
    '<map><area href="https://a.example"></map>',
    '<map><area href="https://a.example" target="_blank" rel="noopener noreferrer"></map>',
  ],
  ['<form action="https://a.example"><button>a</button></form>', '<button>a</button>'],
])('shows %s as %s', (message, shown) => {
  writeAppLog(message)
  // Markup is sanitized when a line is appended, so the stored message is already what a window
  // shows.
  expect(useLogStore().entries[0]?.message).toBe(shown)
})

it('says when, in the time of the pilot', () => {
  writeAppLog('x')
  // This checks the form only: single digits are padded to two.
  expect(useLogStore().entries[0]?.timestamp).toMatch(/^\d{4}-\d\d-\d\d @\d\d:\d\d:\d\d$/)
})
