import { createBoard, type Options } from './core'
import { listen } from './link-ws'

/** Short for a real one, which takes 0.3 to 4 seconds to store its settings. */
const habits = { storeMs: 300, startMs: 200 }

/**
 * A flight controller to connect to. A journey opens the application with `?connect=` and its `url`,
 * or puts it behind a cable with `scriptedSerial`; at the end come `board.check()` and
 * `board.close()`. By hand, `npm run board` starts the same one.
 */
export async function startBoard({
  port = 0,
  ...options
}: Partial<Options & { port: number }> = {}) {
  const board = await createBoard({ ...habits, ...options })
  return Object.assign(board, await listen(board, port))
}
