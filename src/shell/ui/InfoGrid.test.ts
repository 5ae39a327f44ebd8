// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { createApp, h } from 'vue'
import { i18n } from '../i18n'
import InfoGrid from './InfoGrid.vue'

// An item with the value or label 'unused' has a second source that must win: the translation over
// the label, the HTML or the slot over the value. The 0 must not pass for an empty value, and an
// item without a label gets one cell instead of two.
it('shows each value beside its name, as text unless it is meant as HTML', () => {
  i18n.addResources({ tabSetup: 'Setup' })
  const items = [
    { i18n: 'tabSetup' as const, label: 'unused', value: 0 },
    { id: 'name', label: 'Name', value: '<i>Owl</i>' },
    { label: 'Place', value: 'unused', html: '<b>here</b>' },
    { label: 'Flags', slotName: 'flags', value: 'unused' },
    { value: 'alone' },
    { label: 'Empty' },
  ]
  const page = document.createElement('div')
  createApp(() => h(InfoGrid, { items }, { flags: () => 'none' })).mount(page)
  const cells = [...page.querySelectorAll('dl > div')].map((row) =>
    [...row.children].map(({ textContent }) => textContent),
  )
  expect(cells).toEqual([
    ['Setup', '0'],
    ['Name', '<i>Owl</i>'],
    ['Place', 'here'],
    ['Flags', 'none'],
    ['alone'],
    ['Empty', ''],
  ])
  expect(page.querySelector('#name-value')?.textContent).toBe('<i>Owl</i>')
})
