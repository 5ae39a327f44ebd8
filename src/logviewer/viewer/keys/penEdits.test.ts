/*
 * Checks the edits that wheel and middle button make to pens, both by the notice they return and
 * by what they leave in the pen objects. The edits change the pens in place, so the steps of a
 * test build on each other and their order matters.
 */
import { expect, it } from 'vitest'
import type { Pen } from '@/logviewer/stores/graphObjects'
import {
  restorePenDefaults,
  stepPenExpo,
  stepPenSmoothing,
  stepSmoothing,
  zoomPenRange,
} from './penEdits'

const pen = (friendlyName: string, power = 1, smoothing = 0): Pen => ({
  name: friendlyName,
  friendlyName,
  smoothing,
  curve: { power, MinMax: { min: -10, max: 30 } },
})

it.each([
  [9000, true, 10_000],
  [10_000, true, 20_000],
  [10_000, false, 9000],
  [20_000, false, 10_000],
  [1500, true, 2000],
  [1500, false, 1000],
  [0, false, 0],
  [1_000_000, true, 1_000_000],
])('smooths %i µs in round steps (upwards: %s)', (value, upwards, expected) => {
  expect(stepSmoothing(value, upwards)).toBe(expected)
})

it('edits one pen or all, says so, and brings them back but for their range', () => {
  const fields = [pen('Gyro <b>', 0.5, 3000), pen('Motor')]
  const graphs = [{ label: '', fields }]
  // Gyro goes from 0.5 to 0.55, Motor is held at 1, and the name comes out escaped.
  expect(stepPenExpo(graphs, 0, null, false)).toBe(
    '<h4>Expo</h4>Gyro &lt;b&gt; 55.00%<br>Motor 100.00%<br>',
  )
  expect(stepPenSmoothing(graphs, 0, 1, true)).toBe('<h4>Smoothing</h4>Motor 0.00%<br>')
  // The range -10 to 30 has its middle at 10; its half width grows from 20 to 21.
  zoomPenRange(graphs, 0, 0, true)
  expect(restorePenDefaults(graphs, 0, null)).toMatch('all pens')
  expect(fields.map(({ curve, smoothing }) => [curve?.power, smoothing, curve?.MinMax])).toEqual([
    [0.5, 3000, { min: -11, max: 31 }],
    [1, 0, { min: -10, max: 30 }],
  ])
})

it('steps the expo down to its end and back to exactly 1', () => {
  const graphs = [{ label: '', fields: [pen('Gyro')] }]
  const turn = (upwards: boolean) => {
    // From 1 down to 0.05 takes 19 turns, so 30 run into the limit.
    for (let i = 0; i < 30; i++) stepPenExpo(graphs, 0, 0, upwards)
    return graphs[0]?.fields[0]?.curve?.power
  }
  expect(turn(true)).toBe(0.05)
  expect(turn(false)).toBe(1)
})
