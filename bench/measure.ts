import { Worker } from 'node:worker_threads'

/** One benchmark: what is measured, and the most it may take on a machine that does nothing else. */
export interface Bench {
  title: string
  unit: string
  bar: number
  /** It keeps all cores busy, and is slower where these together are, however quick a few of them. */
  usesAllCores?: boolean
  run: () => number | Promise<number>
}

/** The milliseconds that a job takes. */
export async function milliseconds(job: () => unknown): Promise<number> {
  const start = performance.now()
  await job()
  return performance.now() - start
}

export const median = (values: number[]) =>
  values.toSorted((a, b) => a - b)[values.length >> 1] ?? NaN

/** The median of the milliseconds that a short job takes. */
export async function medianTime(job: () => unknown): Promise<number> {
  const times: number[] = []
  for (let i = 0; i < 15; i++) times.push(await milliseconds(job))
  return median(times)
}

/** Measures once for several figures. */
export function once<T>(measure: () => Promise<T>) {
  let result: Promise<T> | undefined
  return () => (result ??= measure())
}

const computing = `
  for (let i = 0; i < 4; i++) Float64Array.from({ length: 1e6 }, (_, i) => Math.sin(i)).sort()`
/** The milliseconds that it took where the bars were set. */
const computingTime = 700

/**
 * How many times as long as there everything takes right now: on a slower machine, or a busy one. Four
 * threads compute at once, since a browser and its board keep about so many busy: a single one still
 * finds a free core where they have to wait. Eight cores take no longer for eight threads.
 */
export async function slowness({ usesAllCores }: Partial<Bench> = {}): Promise<number> {
  const compute = () =>
    new Promise((done) => new Worker(computing, { eval: true }).on('exit', done))
  const length = usesAllCores ? 8 : 4
  const time = await milliseconds(() => Promise.all(Array.from({ length }, compute)))
  return Math.max(1, time / computingTime)
}

/** What takes longer on a slower machine; per cent are how much of the time a page is busy. */
const timeUnits = ['s', 'ms', 'µs', '%']

const shown = (value: number) =>
  value.toLocaleString('en', { maximumFractionDigits: value < 10 ? 2 : 0 })

/** Measures and prints one benchmark; gives whether it kept its bar, of which slowness moves those of time. */
export async function report({ title, unit, bar, run }: Bench, slowness: number): Promise<boolean> {
  const figure = await run()
  const limit = timeUnits.includes(unit) ? bar * slowness : bar
  const kept = figure <= limit
  console.log(`${kept ? 'ok  ' : 'OVER'} ${title}: ${shown(figure)} ${unit} (bar ${shown(limit)})`)
  return kept
}
