/**
 * One benchmark: what is measured, the most it may take, and a plain job of the same size measured
 * in the same run, so that a slow machine is not mistaken for slow code.
 */
export interface Bench {
  title: string
  unit: string
  bar: number
  run: () => number | Promise<number>
  baseline: { title: string; run: () => number | Promise<number> }
}

/** The milliseconds that a job takes. */
export async function milliseconds(job: () => unknown): Promise<number> {
  const start = performance.now()
  await job()
  return performance.now() - start
}

const shown = (value: number) =>
  value.toLocaleString('en', { maximumFractionDigits: value < 10 ? 2 : 0 })

/** Measures and prints one benchmark; gives whether it kept its bar. */
export async function report(bench: Bench): Promise<boolean> {
  const baseline = await bench.baseline.run()
  const figure = await bench.run()
  const kept = figure <= bench.bar
  console.log(
    `${kept ? 'ok  ' : 'OVER'} ${bench.title}: ${shown(figure)} ${bench.unit}` +
      ` (bar ${shown(bench.bar)}; ${bench.baseline.title}: ${shown(baseline)})`,
  )
  return kept
}
