/*
 * Changes the registrations in the middle of a sending and checks that only the next sending
 * notices.
 */
import { expect, it } from 'vitest'
import { eventBus } from './eventBus'

it('calls the handlers that were there when the event was sent', () => {
  const calls: string[] = []
  const late = () => calls.push('late')
  const leaving = () => calls.push('leaving')
  const first = () => {
    calls.push('first')
    eventBus.$on('expert-mode-change', late)
    eventBus.$off('expert-mode-change', leaving)
  }
  eventBus.$on('expert-mode-change', first)
  eventBus.$on('expert-mode-change', leaving)
  eventBus.$once('expert-mode-change', () => calls.push('once'))
  eventBus.$emit('expert-mode-change', true)
  expect(calls).toEqual(['first', 'leaving', 'once'])

  eventBus.$off('expert-mode-change', first)
  eventBus.$emit('expert-mode-change', true)
  // Skips the three calls of the first sending; of the four handlers only `late` is still
  // registered.
  expect(calls.slice(3)).toEqual(['late'])
  // The bus outlives the test, so it is emptied.
  eventBus.$off('expert-mode-change')
})
