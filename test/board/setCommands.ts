import type { Handler } from './state'

// What most set commands do: their bytes replace those of a reply. The answer is empty.

/** The first byte goes to the first of these positions in the reply, and so on. */
export const copyInOrder =
  (code: number, ...positions: number[]): Handler =>
  (request, { settings }) => {
    if (request.length < positions.length) throw new Error(`wants ${positions.length} bytes`)
    const reply = settings.read(code)
    positions.forEach((position, i) => (reply[position] = request[i] ?? 0))
    return []
  }

/** All of the reply, or all but the bytes at these positions. */
export const copyTo =
  (code: number, ...gaps: number[]): Handler =>
  (request, board) => {
    const positions = [...board.settings.read(code).keys()].filter((each) => !gaps.includes(each))
    return copyInOrder(code, ...positions)(request, board)
  }

/** A list that may come back longer or shorter. */
export const replace =
  (code: number): Handler =>
  (request, { settings }) => {
    settings.live[code] = request
    return []
  }

/** One element of a list: its number, then its bytes. One beyond the list is refused. */
export const copyElement =
  (code: number, size: number): Handler =>
  (request, { settings }) => {
    const [index = 0, ...element] = request
    if (element.length < size) throw new Error(`wants ${size + 1} bytes`)
    const list = settings.read(code)
    if ((index + 1) * size > list.length) return false
    list.set(element.slice(0, size), index * size)
    return []
  }

/** One of several replies of the same code, told apart by their first byte. */
export const row =
  (code: number): Handler =>
  (request, { settings }) =>
    settings.live[`${code}/${request[0]}`] ?? false

export const replaceRow =
  (code: number): Handler =>
  (request, { settings }) => {
    settings.live[`${code}/${request[0]}`] = request
    return []
  }
