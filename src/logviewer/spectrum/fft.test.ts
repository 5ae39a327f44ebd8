/*
 * Checks `Fft` against a plain sum of the definition, which is slow but easy to verify by eye. The
 * lengths make the plan use radices 2, 3 and 4 as well as larger ones, in both directions and in
 * place. Further tests reuse one plan for real input and try lengths that are fractions or too
 * small.
 */
import { expect, test } from 'vitest'
import { Fft } from './fft'

/** The definition, summed up value by value. */
function slowly(input: Float64Array, sign: -1 | 1): Float64Array {
  const n = input.length / 2
  const angles = Array.from({ length: n }, (_, i) => (sign * 2 * Math.PI * i) / n)
  const cos = angles.map(Math.cos)
  const sin = angles.map(Math.sin)
  const output = new Float64Array(2 * n)
  for (let k = 0; k < n; k++) {
    let re = 0
    let im = 0
    for (let j = 0; j < n; j++) {
      // The roots repeat after `n`, so the remainder finds the right one in a table of a single
      // turn.
      const [a = 0, b = 0, c = 0, s = 0] = [
        input[2 * j],
        input[2 * j + 1],
        cos[(j * k) % n],
        sin[(j * k) % n],
      ]
      re += a * c - b * s
      im += a * s + b * c
    }
    output.set([re, im], 2 * k)
  }
  return output
}

/** Uneven numbers that are the same on every run. */
const signal = (length: number) => Float64Array.from({ length }, (_, i) => Math.sin(i * i + 1))

/**
 * A value missing from `b` counts as NaN, which `Math.max` passes on, so the comparison with the
 * tolerance fails instead of skipping it.
 */
const furthest = (a: Float64Array, b: Float64Array) =>
  a.reduce((most, value, i) => Math.max(most, Math.abs(value - (b[i] ?? NaN))), 0)

// Each length with its expected radices, outermost first. 26 gives 2, and the 13 left has no
// factor up to the root of 26, so it is taken whole.
test.each([
  [1, []],
  [2, [2]],
  [7, [7]],
  [24, [4, 2, 3]],
  [26, [2, 13]],
  [27, [3, 3, 3]],
  [600, [4, 2, 3, 5, 5]],
  [2000, [4, 4, 5, 5, 5]],
  [2048, [4, 4, 4, 4, 4, 2]],
])('transforms %i values, both ways', (n, radices) => {
  const input = signal(2 * n)
  const output = new Float64Array(2 * n)
  const forward = new Fft(n)
  // `factors` alternates radix and remaining length, so the even positions hold the radices.
  expect(forward.state.factors.filter((_, i) => i % 2 === 0)).toEqual(radices)

  forward.simple(output, input, 'complex')
  expect(furthest(output, slowly(input, -1))).toBeLessThan(1e-9)
  // The inverse is not divided by `n`, and neither is the sum it is compared with.
  new Fft(n, true).simple(output, input, 'complex')
  expect(furthest(output, slowly(input, 1))).toBeLessThan(1e-9)

  const inPlace = Float64Array.from(input)
  new Fft(n, true).simple(inPlace, inPlace, 'complex')
  // Exact equality holds because the same steps run in both cases, only by way of the scratch
  // buffer.
  expect(inPlace).toEqual(output)
})

test('takes the first n of a longer list of real numbers, again and again', () => {
  // One plan serves both inputs, so anything the first left in its buffers would show in the
  // second result.
  const plan = new Fft(12)
  const output = new Float64Array(24)
  for (const input of [signal(20), signal(12).reverse()]) {
    plan.simple(output, input, 'real')
    const complex = Float64Array.from({ length: 24 }, (_, i) => (i % 2 ? 0 : (input[i / 2] ?? 0)))
    expect(furthest(output, slowly(complex, -1))).toBeLessThan(1e-12)
  }
})

test('cuts fractions of the length, and refuses what is left below one', () => {
  expect(new Fft(2.9).state.n).toBe(2)
  // The length is cut before it is checked, hence 0 in the message and not 0.7.
  expect(() => new Fft(0.7)).toThrow(new RangeError('FFT size must be positive, got 0'))
  expect(() => new Fft(-3)).toThrow('got -3')
  expect(() => new Fft(NaN)).toThrow(RangeError)
})
