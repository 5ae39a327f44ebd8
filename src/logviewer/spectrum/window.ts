/**
 * Weights that fade `n` samples in and out. Without them a stretch that begins and ends amid a swing
 * shows frequencies that are not there.
 */
export const hannWindow = (n: number): Float64Array =>
  new Float64Array(n).map((_, i) =>
    n === 1 ? 1 : 0.5 * (1 - Math.cos((2 * Math.PI * i) / (n - 1))),
  )
