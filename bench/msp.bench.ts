/*
 * Measures how fast replies of the board get into the flight controller store, without a browser
 * or a connection. Hand-made payloads go straight to the message dispatcher. Each benchmark first
 * makes a fresh Pinia the active one, so that nothing in the store is left from the one before.
 */
import { JSDOM } from 'jsdom'
import { createPinia, setActivePinia } from 'pinia'
import { watchEffect } from 'vue'
import { MspCode } from '../src/msp/protocol/codes'
import { MspDataView } from '../src/msp/protocol/dataView'
import { useFlightControllerStore } from '../src/msp/board/flightController'
import { type Bench, medianTime, milliseconds } from './measure'

// Replies may write into the status log, which needs a page as soon as it loads.
const { window } = new JSDOM()
// Has to come before the import below. That one is dynamic because static imports are loaded
// before any statement here runs.
Object.assign(globalThis, { window, document: window.document })
const { process_data } = await import('../src/msp/messages/dispatch')

type Payload = Uint8Array<ArrayBuffer>

/**
 * Gives 49 names in one text, each closed by a semicolon: MODE NO 0;MODE NO 1; and so on.
 */
const names = new TextEncoder().encode(
  Array.from({ length: 49 }, (_, i) => `MODE NO ${i};`).join(''),
)

/** What a board sends while the motors and sensors tabs are watched. Some values differ each time. */
const livePayloads: [code: number, payload: Payload][] = [
  [MspCode.MSP_STATUS_EX, new Uint8Array(28)],
  [MspCode.MSP_BOXNAMES, names],
  [MspCode.MSP_ATTITUDE, new Uint8Array(6)],
  [MspCode.MSP_RAW_IMU, new Uint8Array(18)],
  [MspCode.MSP_MOTOR, new Uint8Array(16)],
  [MspCode.MSP_MOTOR_TELEMETRY, new Uint8Array(1 + 8 * 13).fill(8, 0, 1)],
]

function connectedBoard() {
  const board = useFlightControllerStore(setActivePinia(createPinia()))
  board.config.apiVersion = '1.48.0'
  return board
}

const receive = (code: number, payload: Payload) =>
  process_data({
    code,
    dataView: new MspDataView(payload.buffer, payload.byteOffset, payload.byteLength),
    crcError: false,
    unsupported: 0,
    // The dispatcher gets a whole message, so these two stand in for the decoder's own and do
    // nothing.
    settleCallbacks() {},
    _release_parked() {},
  })

/** Each payload again and again, with a value that changes every time. */
function forEachFrame(frames: number, use: (code: number, payload: Payload) => void) {
  // Whole rounds only: 100,000 frames over six payloads make 16,667 rounds, which is 100,002
  // frames.
  for (let round = 0; round < frames / livePayloads.length; round++) {
    for (const [code, payload] of livePayloads) {
      // The names stay as they are, since a changed byte would spoil their text. Elsewhere the
      // byte wraps, so round 256 writes 0 again.
      if (code !== MspCode.MSP_BOXNAMES) payload[4] = round
      use(code, payload)
    }
  }
}

const lights = new Uint8Array(256 * 4 + 2).fill(0x55)

const benches: Bench[] = [
  {
    title: '100,000 mixed frames into a store that is watched',
    unit: 'ms',
    bar: 2000,
    run() {
      const board = connectedBoard()
      // Turning the state into text reads it deeply, which makes the effect depend on its values.
      // Vue puts off reruns until the loop is over, so the loop pays for the notices and not for a
      // new text per frame.
      watchEffect(() => JSON.stringify(board.$state))
      return milliseconds(() => forEachFrame(100_000, receive))
    },
  },
  {
    title: 'a strip of 256 lights',
    unit: 'ms',
    bar: 3,
    async run() {
      const board = connectedBoard()
      const time = await medianTime(() => receive(MspCode.MSP_LED_STRIP_CONFIG, lights))
      // Guards against a good time for a message that was not read in full.
      if (board.ledStrip.length !== 256) throw new Error(`${board.ledStrip.length} lights came in.`)
      return time
    },
  },
  {
    title: 'forgetting a board',
    unit: 'ms',
    bar: 2,
    run() {
      const board = connectedBoard()
      return medianTime(() => board.resetState())
    },
  },
]
export default benches
