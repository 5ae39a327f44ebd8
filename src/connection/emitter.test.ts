/*
 * Pins down when a listener is called: once per dispatch however often it was added, and even if
 * an earlier one threw.
 */
import { expect, it, vi } from 'vitest'
import { expectErrors } from '../../test/console'
import { Emitter } from './emitter'

it('calls each listener once, in order, and only those that were there when it began', () => {
  const source = new Emitter<{ event: number }>()
  const heard: string[] = []
  const first = (detail: number) => heard.push(`first ${detail}`)
  source.on('event', first)
  source.on('event', first)
  source.once('event', () => {
    heard.push('once')
    // Added while event 1 is being dispatched, which walks a copy of the list, so it is first
    // heard with event 2, behind `first`.
    source.once('event', () => heard.push('once more'))
  })
  source.dispatch('event', 1)
  source.dispatch('event', 2)
  source.off('event', first)
  // Nobody is left to hear this: `first` is off and both `once` listeners are used up.
  source.dispatch('event', 3)
  expect(heard).toEqual(['first 1', 'once', 'first 2', 'once more'])
})

it('goes on to the next listener when one fails', () => {
  expectErrors(/broken/)
  const source = new Emitter<{ event: string }>()
  const next = vi.fn()
  source.on('event', () => {
    throw new Error('broken')
  })
  source.on('event', next)
  source.dispatch('event', 'bytes')
  expect(next).toHaveBeenCalledWith('bytes')
})
