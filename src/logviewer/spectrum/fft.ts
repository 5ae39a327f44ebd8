/** What is known of a transform before its values are. */
interface Plan {
  readonly n: number
  readonly inverse: boolean
  /** Pairs of a radix and the length that remains behind it, outermost stage first. */
  readonly factors: readonly number[]
  /** The nth roots of one. */
  readonly twiddle: Float64Array
  readonly scratch: Float64Array
  /** Room for the values of one large butterfly. */
  readonly work: Float64Array
}

const at = (values: ArrayLike<number>, position: number) => values[position] ?? 0

/** Fours first, as they cost least; a remainder without small factors is taken whole. */
function factorise(n: number): number[] {
  const factors: number[] = []
  const largest = Math.floor(Math.sqrt(n))
  let rest = n
  let radix = 4
  while (rest > 1) {
    while (rest % radix !== 0) {
      radix = radix === 4 ? 2 : radix === 2 ? 3 : radix + 2
      if (radix > largest) radix = rest
    }
    rest /= radix
    factors.push(radix, rest)
  }
  return factors
}

function rootsOfOne(n: number, inverse: boolean): Float64Array {
  const roots = new Float64Array(2 * n)
  for (let k = 0; k < n; k++) {
    const angle = ((inverse ? 2 : -2) * Math.PI * k) / n
    roots[2 * k] = Math.cos(angle)
    roots[2 * k + 1] = Math.sin(angle)
  }
  return roots
}

/** Joins the transforms of `radix` neighbouring parts, each of length `m`, into one. */
type Butterfly = (
  values: Float64Array,
  first: number,
  m: number,
  step: number,
  plan: Plan,
  radix: number,
) => void

/** Multiplies a value by one of the plan's roots. */
function turn(values: Float64Array, value: number, { twiddle }: Plan, root: number) {
  const re = at(values, 2 * value)
  const im = at(values, 2 * value + 1)
  const cos = at(twiddle, 2 * root)
  const sin = at(twiddle, 2 * root + 1)
  values[2 * value] = re * cos - im * sin
  values[2 * value + 1] = re * sin + im * cos
}

const butterfly2: Butterfly = (values, first, m, step, plan) => {
  for (let k = 0; k < m; k++) {
    turn(values, first + k + m, plan, step * k)
    for (let part = 0; part < 2; part++) {
      const a = 2 * (first + k) + part
      const b = a + 2 * m
      const odd = at(values, b)
      values[b] = at(values, a) - odd
      values[a] = at(values, a) + odd
    }
  }
}

const butterfly3: Butterfly = (values, first, m, step, plan) => {
  const sine = at(plan.twiddle, 2 * step * m + 1)
  for (let k = 0; k < m; k++) {
    turn(values, first + k + m, plan, step * k)
    turn(values, first + k + 2 * m, plan, 2 * step * k)
    const a = 2 * (first + k)
    const b = a + 2 * m
    const c = b + 2 * m
    const sumRe = at(values, b) + at(values, c)
    const sumIm = at(values, b + 1) + at(values, c + 1)
    const sideRe = (at(values, b) - at(values, c)) * sine
    const sideIm = (at(values, b + 1) - at(values, c + 1)) * sine
    const middleRe = at(values, a) - sumRe / 2
    const middleIm = at(values, a + 1) - sumIm / 2
    values[a] = at(values, a) + sumRe
    values[a + 1] = at(values, a + 1) + sumIm
    values[b] = middleRe - sideIm
    values[b + 1] = middleIm + sideRe
    values[c] = middleRe + sideIm
    values[c + 1] = middleIm - sideRe
  }
}

const butterfly4: Butterfly = (values, first, m, step, plan) => {
  const sign = plan.inverse ? -1 : 1
  for (let k = 0; k < m; k++) {
    turn(values, first + k + m, plan, step * k)
    turn(values, first + k + 2 * m, plan, 2 * step * k)
    turn(values, first + k + 3 * m, plan, 3 * step * k)
    const a = 2 * (first + k)
    const b = a + 2 * m
    const c = b + 2 * m
    const d = c + 2 * m
    const evenRe = at(values, a) + at(values, c)
    const evenIm = at(values, a + 1) + at(values, c + 1)
    const evenSideRe = at(values, a) - at(values, c)
    const evenSideIm = at(values, a + 1) - at(values, c + 1)
    const oddRe = at(values, b) + at(values, d)
    const oddIm = at(values, b + 1) + at(values, d + 1)
    const oddSideRe = (at(values, b) - at(values, d)) * sign
    const oddSideIm = (at(values, b + 1) - at(values, d + 1)) * sign
    values[a] = evenRe + oddRe
    values[a + 1] = evenIm + oddIm
    values[b] = evenSideRe + oddSideIm
    values[b + 1] = evenSideIm - oddSideRe
    values[c] = evenRe - oddRe
    values[c + 1] = evenIm - oddIm
    values[d] = evenSideRe - oddSideIm
    values[d + 1] = evenSideIm + oddSideRe
  }
}

/** Any radix, at a cost that grows with its square. */
const butterfly: Butterfly = (values, first, m, step, { n, twiddle, work }, radix) => {
  for (let u = 0; u < m; u++) {
    for (let q = 0; q < radix; q++) {
      work[2 * q] = at(values, 2 * (first + u + q * m))
      work[2 * q + 1] = at(values, 2 * (first + u + q * m) + 1)
    }
    for (let k = u; k < radix * m; k += m) {
      let re = at(work, 0)
      let im = at(work, 1)
      let root = 0
      for (let q = 1; q < radix; q++) {
        root += step * k
        if (root >= n) root -= n
        const cos = at(twiddle, 2 * root)
        const sin = at(twiddle, 2 * root + 1)
        re += at(work, 2 * q) * cos - at(work, 2 * q + 1) * sin
        im += at(work, 2 * q) * sin + at(work, 2 * q + 1) * cos
      }
      values[2 * (first + k)] = re
      values[2 * (first + k) + 1] = im
    }
  }
}

const quickButterflies: Record<number, Butterfly> = { 2: butterfly2, 3: butterfly3, 4: butterfly4 }

/** Transforms every `step`th value from `from` on into the block that begins at `first`. */
function transform(
  output: Float64Array,
  first: number,
  input: ArrayLike<number>,
  from: number,
  step: number,
  plan: Plan,
  stage = 0,
) {
  const radix = at(plan.factors, stage)
  const m = at(plan.factors, stage + 1)
  for (let q = 0; q < radix; q++) {
    if (m === 1) {
      output[2 * (first + q)] = at(input, 2 * (from + q * step))
      output[2 * (first + q) + 1] = at(input, 2 * (from + q * step) + 1)
    } else {
      transform(output, first + q * m, input, from + q * step, step * radix, plan, stage + 2)
    }
  }
  const join = quickButterflies[radix] ?? butterfly
  join(output, first, m, step, plan, radix)
}

/**
 * The discrete Fourier transform of `n` complex values, forward or inverse, neither of them scaled.
 * Complex values lie as real and imaginary part in turn. Lengths with large prime factors are slow.
 */
export class Fft {
  readonly state: Plan

  constructor(length: number, inverse = false) {
    const n = Math.trunc(length)
    if (!(n >= 1)) throw new RangeError(`FFT size must be positive, got ${n}`)
    const factors = factorise(n)
    this.state = {
      n,
      inverse,
      factors,
      twiddle: rootsOfOne(n, inverse),
      scratch: new Float64Array(2 * n),
      work: new Float64Array(2 * Math.max(0, ...factors.filter((_, i) => i % 2 === 0))),
    }
  }

  /** Transforms `n` numbers, real or complex, into `n` complex ones. */
  simple(output: Float64Array, input: ArrayLike<number>, kind: 'real' | 'complex') {
    const { n, scratch } = this.state
    if (kind === 'real') {
      for (let i = 0; i < n; i++) {
        scratch[2 * i] = at(input, i)
        scratch[2 * i + 1] = 0
      }
      this.#transform(output, scratch)
    } else if (input === output) {
      this.#transform(scratch, input)
      output.set(scratch)
    } else {
      this.#transform(output, input)
    }
  }

  #transform(output: Float64Array, input: ArrayLike<number>) {
    if (this.state.n > 1) transform(output, 0, input, 0, 1, this.state)
    else output.set([at(input, 0), at(input, 1)])
  }
}
