/*
 * Keeps a flight plan as lines of text that the waypoint command lists, clears or adds to. The
 * lines live as bytes under a named entry beside the numbered messages, which starts out empty.
 */
import { chars } from '../bytes'
import type { Board } from '../core'
import type { Subject } from '../state'

/** Lines such as "waypoint insert 0 ...", kept as text. */
const memory = 'waypoints'

/**
 * Splitting an empty text gives one empty line; unless dropped, it would count as a waypoint and
 * the first index would be 1.
 */
const listed = ({ settings }: Board) =>
  Buffer.from(settings.read(memory)).toString().split('\n').filter(Boolean)

function keep(lines: string[], { settings }: Board) {
  settings.live[memory] = Uint8Array.from(chars(lines.join('\n')))
}

const word = '[A-Z_0-9]+'
const fields = new RegExp(
  `^insert (\\d+) -?\\d+\\.\\d{7} -?\\d+\\.\\d{7} \\d+ \\d+ ${word} \\d+ ${word}$`,
)

export const subject = (): Subject => ({
  messages: { [memory]: [] },
  commands: {
    waypoint(words, board) {
      if (words === 'list') return ['# waypoints', ...listed(board)]
      if (words === 'clear') {
        keep([], board)
        return []
      }
      // Waypoints can only be appended: with two lines kept, the index must be 2. Words that do
      // not fit the pattern give NaN, which equals no length.
      const lines = listed(board)
      const [, index] = fields.exec(words) ?? []
      if (Number(index) !== lines.length) throw new Error(`cannot take "${words}"`)
      keep([...lines, `waypoint ${words}`], board)
      return []
    },
  },
})
