import { u16 } from './bytes'
import { createBoard, type Options } from './core'
import { checksum } from './frames'

/** A request as the application sends it. */
export function frame(code: number, ...payload: number[]): Uint8Array {
  const { length } = payload
  const request =
    code < 255
      ? [36, 77, 60, length, code, ...payload, 0]
      : [36, 88, 60, 0, ...u16(code), ...u16(length), ...payload, 0]
  request[request.length - 1] = checksum(request)
  return Uint8Array.from(request)
}

/** A board with nothing but two wires: what goes in, and what has come out. */
export async function wiredBoard(options: Partial<Options> = {}) {
  const board = await createBoard(options)
  const wire = { chunks: [] as Uint8Array[], closed: 0 }
  board.connect({ send: (bytes) => wire.chunks.push(bytes), close: () => wire.closed++ })

  /** All that the board has said since the last look. */
  const heard = () => [...Buffer.concat(wire.chunks.splice(0))]
  const heardText = () => String.fromCharCode(...heard())
  /** Asks, and gives the answer's payload, or nothing if the board refuses. */
  function ask(code: number, ...payload: number[]) {
    board.receive(frame(code, ...payload))
    const answer = heard()
    if (answer[2] === 33) return undefined
    const head = answer[1] === 88 ? 8 : answer[3] === 255 ? 7 : 5
    return answer.slice(head, -1)
  }
  const type = (text: string) => board.receive(Buffer.from(text, 'latin1'))
  return { board, wire, heard, heardText, ask, type }
}
