/*
 * Checks which sources a board type is offered, and which meter numbers belong to each source.
 */
import { expect, it } from 'vitest'
import { metersOfSource, sourceItems } from './meters'

it('offers a board without extras only its own sensors', () => {
  const sources = (boardType: number) =>
    (['voltage', 'current'] as const).map((kind) => sourceItems(kind, { boardType }).length)
  expect([0, 1, 2].map(sources)).toEqual([
    [3, 5],
    [2, 2],
    [3, 5],
  ])
})

it.each([
  { kind: 'voltage', shown: [[], [10], [50, 60, 80, 85, 90]] },
  { kind: 'current', shown: [[], [10], [80], [50, 60], [90]] },
] as const)('shows the meters of each $kind source', ({ kind, shown }) => {
  const meters = [10, 20, 50, 60, 80, 85, 90].map((id) => ({ id }))
  // The position in `shown` is the source's value. Meter 20 lies in no range, so it never shows
  // up.
  const ids = shown.map((_, source) => metersOfSource(kind, source, meters).map(({ id }) => id))
  expect(ids).toEqual(shown)
})
