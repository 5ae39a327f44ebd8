// Starts the simulated flight controller: `npm run board -- --port 6761 --api 1.47 --gps`.
import { parseArgs } from 'node:util'
import { createServer } from 'vite'

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '6761' },
    api: { type: 'string' },
    identifier: { type: 'string' },
    firmware: { type: 'string' },
    reboot: { type: 'string' },
    gps: { type: 'boolean' },
  },
})

const server = await createServer({
  server: { middlewareMode: true, watch: null, ws: false },
  appType: 'custom',
  logLevel: 'error',
})
const { startBoard } = await server.ssrLoadModule('/test/board/startBoard.ts')
const board = await startBoard({ ...values, port: Number(values.port) })
board.on('problem', (/** @type {string} */ problem) =>
  console.warn(`The board was sent ${problem}`),
)
console.log(`The board listens on ${board.url}`)
