import { createBoard, type Options } from './core'
import { process_data } from '@/msp/messages/dispatch'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { MSP } from '@/msp/protocol/MSP'

/** A board at the other end of the application's `MSP`, without a transport or a handshake. */
export async function connectMsp(options: Partial<Options> = {}) {
  const board = await createBoard(options)
  board.connect({ send: (bytes) => MSP.read(bytes), close() {} })
  const cable = {
    connected: true,
    async send(bytes: Uint8Array) {
      // Without delays the reply comes within `receive`, so the microtask lets `send` return
      // first.
      queueMicrotask(() => board.receive(bytes))
      return { bytesSent: bytes.length }
    },
  }
  MSP.disconnect_cleanup()
  MSP.clearListeners()
  MSP.listen(process_data)
  Object.assign(MSP, { link: cable })

  const store = useFlightControllerStore()
  store.resetState()
  store.config.flightControllerVersion = board.options.firmware
  await MSP.promise(1) // MSP_API_VERSION
  await MSP.promise(4) // MSP_BOARD_INFO
  // `selectAt` in `connectProfiles` compares this length, so the two requests above must not
  // count.
  board.requests.length = 0
  return Object.assign(board, { cable, store })
}
