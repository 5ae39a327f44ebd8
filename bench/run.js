// Runs the benchmarks of this folder, or those whose file name contains the given word.
import { readdirSync } from 'node:fs'
import { setTimeout } from 'node:timers/promises'
import { createServer } from 'vite'

/**
 * Without a word this is empty, which every file name contains.
 */
const word = process.argv[2] ?? ''
const files = readdirSync(import.meta.dirname).filter(
  (file) => file.endsWith('.bench.ts') && file.includes(word),
)
if (files.length === 0) {
  console.error(`No benchmark is called "${word}".`)
  process.exit(1)
}

const server = await createServer({
  server: { middlewareMode: true, watch: null, ws: false },
  appType: 'custom',
  logLevel: 'error',
})
/**
 * Vite loads the module, as it is TypeScript and other benchmarks import by the @ alias.
 */
const { report, slowness } = await server.ssrLoadModule('/bench/measure.ts')

async function giveUp() {
  await setTimeout(120_000)
  throw new Error('It does not end.')
}

let missed = 0
for (const file of files) {
  const factor = await slowness()
  console.log(`\n${file}, with the bars of time × ${factor.toFixed(2)}`)
  const { default: benches } = await server.ssrLoadModule(`/bench/${file}`)
  // A file may export one benchmark or a list; this makes both a list.
  for (const bench of [benches].flat()) {
    try {
      const own = bench.usesAllCores ? await slowness(bench) : factor
      // The timer of a finished benchmark runs on, but the race has already taken up its promise,
      // so its late error is not unhandled.
      if (!(await Promise.race([report(bench, own), giveUp()]))) missed++
    } catch (error) {
      missed++
      console.error(`FAIL ${bench.title}:`, error)
    }
  }
}
await server.close()
// Exits outright, as such timers would keep the process alive for up to two minutes.
process.exit(missed === 0 ? 0 : 1)
