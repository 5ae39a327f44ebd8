import { Fft } from './fft'

export const getNearPower2Value = (x: number): number => 2 ** Math.ceil(Math.log2(x))

interface Plan {
  fft: Fft
  input: Float64Array
  output: Float64Array
}

/** Spectra of stretches of samples. Plans are kept, as making one takes as long as using it. */
export class Transforms {
  private readonly plans = new Map<number, Plan>()

  /**
   * The squared magnitudes up to half the sample rate of as many samples as there are weights, filled
   * up with zeros to `length`.
   */
  findPowers(
    samples: Float64Array,
    start: number,
    weights: Float64Array,
    length: number,
  ): Float64Array {
    const { fft, input, output } = this.getPlan(length)
    const count = weights.length
    for (let i = 0; i < count; i++) input[i] = (samples[start + i] ?? 0) * (weights[i] ?? 0)
    input.fill(0, count)
    fft.simple(output, input, 'real')

    const powers = new Float64Array(Math.floor(length / 2))
    for (let bin = 0; bin < powers.length; bin++) {
      const re = output[2 * bin] ?? 0
      const im = output[2 * bin + 1] ?? 0
      powers[bin] = re * re + im * im
    }
    return powers
  }

  findMagnitudes(...stretch: Parameters<Transforms['findPowers']>): Float64Array {
    const magnitudes = this.findPowers(...stretch)
    for (let bin = 0; bin < magnitudes.length; bin++) {
      magnitudes[bin] = Math.sqrt(magnitudes[bin] ?? 0)
    }
    return magnitudes
  }

  private getPlan(length: number): Plan {
    const kept = this.plans.get(length)
    if (kept) return kept
    const plan = {
      fft: new Fft(length),
      input: new Float64Array(length),
      output: new Float64Array(2 * length),
    }
    this.plans.set(length, plan)
    return plan
  }
}
