import { expect, it } from 'vitest'
import { createLiveSamples } from './liveSamples'

it('keeps the newest 300 samples of each line, and the extremes of all', () => {
  const samples = createLiveSamples(2)
  for (let i = 0; i < 310; i++) samples.add(i === 5 ? [-7, 900] : [i, -i / 100])
  const [first = [], second = []] = samples.lines()
  expect([first.length, first[0], first[299]]).toEqual([300, 10, 309])
  expect([second[0], second[299]]).toEqual([-0.1, -3.09])
  expect([samples.count, samples.extremes]).toEqual([310, [-7, 900]])

  samples.clear()
  samples.add([0.5])
  samples.add([])
  expect([samples.lines(), samples.extremes]).toEqual([
    [
      [0.5, NaN],
      [NaN, NaN],
    ],
    [-1, 1],
  ])
})
