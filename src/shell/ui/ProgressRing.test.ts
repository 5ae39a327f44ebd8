// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { createApp } from 'vue'
import ProgressRing from './ProgressRing.vue'

/**
 * The gap is the undrawn part of the ring, in hundredths: 30 of 40 is 75%, which leaves 25.
 */
function draw(props: Record<string, unknown>) {
  const page = document.createElement('div')
  createApp(ProgressRing, props).mount(page)
  return {
    text: page.textContent,
    value: page.querySelector('[role=progressbar]')?.getAttribute('aria-valuenow'),
    gap: Number(page.querySelector('[stroke-dashoffset]')?.getAttribute('stroke-dashoffset')),
  }
}

// A maximum of 0 counts as 100, and 130 stops at the full ring. A null value means that the
// progress bar is there without the attribute; a missing element would give undefined.
it.each([
  [
    { value: 30, max: 40 },
    { text: '75%', value: '75', gap: 25 },
  ],
  [
    { value: 30, max: 0 },
    { text: '30%', value: '30', gap: 70 },
  ],
  [{ value: 130 }, { text: '100%', value: '100', gap: 0 }],
  [{ value: NaN }, { text: '', value: '0', gap: 100 }],
  [
    { value: 30, indeterminate: true },
    { text: '', value: null, gap: 25 },
  ],
])('draws %o', (props, drawn) => {
  expect(draw(props)).toEqual(drawn)
})
