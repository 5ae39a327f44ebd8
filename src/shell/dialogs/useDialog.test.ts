/*
 * Drives the dialog helpers through a real store, with no component mounted: a test opens a
 * dialog, calls the handler that a button would trigger, and looks at which dialog the store then
 * holds.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { useDialogStore } from './store'
import { useDialog } from './useDialog'

beforeEach(() => setActivePinia(createPinia()))

const shown = () => useDialogStore().activeDialog

/** Presses a button of the shown dialog. */
function press(event: string, ...values: unknown[]) {
  const listeners = shown()?.listeners as Record<string, (...values: unknown[]) => void>
  listeners[event]?.(...values)
}

it.each([
  ['yes', true],
  ['no', false],
])('answers a question, whose dialog is closed by then: %s', async (button, expected) => {
  const answer = useDialog().showYesNo('Erase?', 'All of it.')
  // Closing and answering both happen within this call, while the watcher that answers no runs
  // later and can no longer change a yes.
  press(button)
  expect(shown()).toBeNull()
  expect(await answer).toBe(expected)
})

it('lets a handler open the next dialog', () => {
  const { openProfileSelection, openInfo } = useDialog()
  const copy = vi.fn((profile: number) => openInfo('Copied', `Profile ${profile}`))
  openProfileSelection('Copy', 'Where to?', [{ value: 2, label: 'Profile 3' }], copy)
  press('confirm', 2)
  // The text shows the value of the choice, 2, and not its label. Were the dialog closed after the
  // handler instead of before, nothing would be shown here.
  expect(shown()).toMatchObject({ type: 'InformationDialog', props: { text: 'Profile 2' } })
})

it('ends a wait, but leaves the dialog that has taken its place', () => {
  const { openInfo, showWait } = useDialog()
  const first = showWait('Reading')
  first.close()
  expect(shown()).toBeNull()

  // Opened within the same millisecond, and of the same type, it is still another dialog.
  const second = showWait('Writing')
  first.close()
  expect(shown()).toMatchObject({ props: { title: 'Writing', showCancel: false } })

  openInfo('Failed', 'The board does not answer.')
  second.close()
  expect(shown()).toMatchObject({ props: { title: 'Failed' } })
})
