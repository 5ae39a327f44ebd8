const toInt16 = (value: number) => (value << 16) >> 16

/** The mean error at each whole setpoint from 0 on, whatever the direction; null where none was flown. */
export function findMeanErrors(
  errors: ArrayLike<number>,
  setpoints: ArrayLike<number>,
): (number | null)[] {
  const sums: { error: number; count: number }[] = [{ error: 0, count: 0 }]
  for (let i = 0; i < errors.length; i++) {
    const place = Math.abs(toInt16(setpoints[i] ?? 0))
    while (sums.length <= place) sums.push({ error: 0, count: 0 })
    const sum = sums[place]
    if (!sum) continue
    sum.error += Math.abs(toInt16(errors[i] ?? 0))
    sum.count++
  }
  return sums.map(({ error, count }) => (count > 0 ? error / count : null))
}
