import { createBoard } from '../test/board/core'
import { frame } from '../test/board/wired'
import { type Bench, milliseconds } from './measure'

/** The microseconds that the board takes for one of many equal requests. */
const answering = (request: Uint8Array) => async () => {
  const board = await createBoard()
  board.connect({ send() {}, close() {} })
  const total = await milliseconds(() => {
    for (let i = 0; i < 5000; i++) board.receive(request)
  })
  return total / 5
}

// The other benchmarks measure the application against this board, so it must be much faster.
export default [
  { title: 'the test board answers with 49 mode names', request: frame(116) },
  { title: 'and with 4 KB of flight log, packed', request: frame(71, 0, 0, 0, 0, 0, 16, 1) },
].map(({ title, request }): Bench => ({
  title,
  unit: 'µs',
  bar: 100,
  run: answering(request),
}))
