/*
 * Times how long the log viewer's graphs take to draw a window of one second and one of 100
 * seconds. The drawing code is bundled into a page of its own, and the four benchmarks each pick
 * one figure from the same result.
 */
import { bundle } from '../test/bundle'
import { inBrowser } from './browser'
import { type Bench, once } from './measure'

type GraphsPage = typeof import('./graphs/page')
declare const graphs: GraphsPage

async function measure() {
  const code = await bundle('bench/graphs/page.ts', 'graphs')
  return inBrowser(async (page, address) => {
    await page.setViewportSize({ width: 1920, height: 1000 })
    const body = '<!doctype html><style>body { margin: 0 }</style>'
    // The page shares the application's address but gets an empty body, so nothing else draws or
    // runs in it.
    await page.route('**/graphs-page', (route) => route.fulfill({ contentType: 'text/html', body }))
    await page.goto(`${address}graphs-page`)
    await page.addScriptTag({ content: code })
    return page.evaluate(async () => {
      graphs.open(16)
      return {
        second: await graphs.play(1),
        long: await graphs.play(100),
      }
    })
  })
}
const measured = once(measure)

const bench = (
  title: string,
  window: 'second' | 'long',
  figure: 'script' | 'picture',
  bar: number,
): Bench => ({
  title,
  unit: 'ms',
  bar,
  run: async () => (await measured())[window][figure],
})

const benches: Bench[] = [
  bench('A second of 12 curves, until it is seen', 'second', 'picture', 100),
  bench('of it the script', 'second', 'script', 6),
  bench('100 seconds of 12 curves, until they are seen', 'long', 'picture', 250),
  bench('of it the script', 'long', 'script', 60),
]
export default benches
