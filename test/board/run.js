// Starts the simulated flight controller: `npm run board -- --port 6761 --api 1.47 --gps`.
import { parseArgs } from 'node:util'
import { createServer } from 'vite'

/**
 * These stay text: as a number, an `api` of 1.50 would turn into 1.5.
 */
const texts = ['api', 'identifier', 'firmware', 'reboot']
const numbers = [
  'port',
  'bootMs',
  'startMs',
  'storeMs',
  'requestMs',
  'pauseMs',
  'accelerometerMs',
  'eraseMs',
  'baudRate',
]

/**
 * `parseArgs` throws on a name it does not know, so a new option has to go into one of the lists.
 */
const { values } = parseArgs({
  options: {
    gps: { type: 'boolean' },
    ...Object.fromEntries([...texts, ...numbers].map((name) => [name, { type: 'string' }])),
  },
})
const options = Object.entries(values).map(([name, value]) => [
  name,
  numbers.includes(name) ? Number(value) : value,
])

const server = await createServer({
  server: { middlewareMode: true, watch: null, ws: false },
  appType: 'custom',
  logLevel: 'error',
})
const { startBoard } = await server.ssrLoadModule('/test/board/startBoard.ts')
/**
 * The port given here comes first, so that `--port` overrides it; options left out keep the
 * defaults of `startBoard`.
 */
const board = await startBoard({ port: 6761, ...Object.fromEntries(options) })
board.on('problem', (/** @type {string} */ problem) =>
  console.warn(`The board was sent ${problem}`),
)
console.log(`The board listens on ${board.url}`)
