// @vitest-environment jsdom
import { beforeEach, expect, it, vi } from 'vitest'
import { applyHeaderLayout, getHeaderLayout, onHeaderLayoutChange } from './headerLayout'

// The three lists live in localStorage, which the tests share.
beforeEach(() => localStorage.clear())

it('reads each list by itself, whatever is stored', () => {
  // Only texts count, each once and in the order first met: 5, null and the second "rates" drop
  // out.
  localStorage.setItem('bbv-hidden-fields', '["rates", 5, "looptime", "rates", null]')
  // An object is no array, so it reads as an empty list.
  localStorage.setItem('bbv-pane-order', '{"0": "PID"}')
  localStorage.setItem('bbv-hidden-groups', 'no JSON')
  const layout = { hiddenGroups: [], hiddenFields: ['rates', 'looptime'], paneOrder: [] }
  expect(getHeaderLayout()).toEqual(layout)
})

it('stores a layout and tells of it, until the listener is taken back', () => {
  const listener = vi.fn()
  const stop = onHeaderLayoutChange(listener)
  const layout = { hiddenGroups: ['PID'], hiddenFields: [], paneOrder: ['Rates', 'PID'] }
  expect(applyHeaderLayout({ ...layout, paneOrder: ['Rates', 'PID', 'Rates'] })).toEqual(layout)
  expect(getHeaderLayout()).toEqual(layout)
  expect(listener).toHaveBeenCalledExactlyOnceWith(layout)

  stop()
  // None of these has the named lists as properties, so every list ends up empty, and that is
  // stored over the former pane order.
  for (const nothing of [null, 'text', [1]])
    expect(applyHeaderLayout(nothing).hiddenGroups).toEqual([])
  expect(listener).toHaveBeenCalledTimes(1)
  expect(getHeaderLayout().paneOrder).toEqual([])
})
