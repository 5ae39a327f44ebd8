/*
 * Checks how MainStream steps over iterations that are not logged, by comparing its jumps with a
 * test of each single iteration.
 */
import { expect, test } from 'vitest'
import { createHeader } from './header'
import { MainStream } from './mainStream'
import { createStatistics } from './statistics'

/** Iterations that carry a frame, found by stepping from each to the next. */
function loggedIterations(interval: number, num: number, denom: number, end: number): number[] {
  const header = createHeader()
  Object.assign(header.sysConfig, {
    frameIntervalI: interval,
    frameIntervalPNum: num,
    frameIntervalPDenom: denom,
  })
  const stream = new MainStream(header, createStatistics())
  const iterations: number[] = []
  for (let iteration = 0; iteration < end; iteration += stream.countSkippedIterations() + 1) {
    iterations.push(iteration)
    // The next count starts from the iteration set here.
    stream.resume(iteration, 0)
  }
  return iterations
}

test.each([
  [32, 1, 2],
  [32, 2, 3],
  [7, 2, 5],
  [4, 1, 9],
  [1, 1, 1],
])('knows which iterations are logged at %d, %d/%d', (interval, num, denom) => {
  const all = Array.from({ length: 100 }, (_, i) => i)
  // With 32 and 2/3, this keeps 0, 2, 3, 5, 6 and so on, and starts over at 32.
  const logged = all.filter((i) => ((i % interval) + num - 1) % denom < num)
  expect(loggedIterations(interval, num, denom, 100)).toEqual(logged)
})

test('is not held up by a damaged interval', () => {
  // From 0 it skips 1,999,999,999 iterations in one step, where counting singly would take
  // billions.
  expect(loggedIterations(2e9, 1, 2e9, 3e9)).toEqual([0, 2e9])
})
