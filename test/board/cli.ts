/*
 * Plays a board's command line. The terminal turns typed bytes into lines, with echo, completion
 * and backspace; a whole line is recorded, run, and its output passed to a callback, at once, late
 * or not at all, as the board's faults have it.
 */
import type { Board } from './core'
import { struck } from './faults'

function run(line: string, board: Board): string[] {
  const [, name = '', words = ''] = /^\s*(\S*)\s*(.*?)\s*$/.exec(line) ?? []
  if (name === '' || name.startsWith('#')) return []
  try {
    const command = board.firmware.commands[name.toLowerCase()]
    if (!command || struck(board.faults, 'cliError')) throw new Error('unknown command')
    return command(words, board)
  } catch (error) {
    return [`###ERROR: ${name}: ${error instanceof Error ? error.message : error}###`]
  }
}

/** Runs one line, whichever road it came on, and hands over what the board prints. */
export function runCommand(line: string, board: Board, answer: (lines: string[]) => void) {
  board.commands.push(line)
  if (struck(board.faults, 'silent')) return
  // The command itself runs only when the delay is over, not just its output.
  const finish = () => answer(run(line, board))
  const late = struck(board.faults, 'cliLate')
  if (late) setTimeout(finish, late.ms)
  else finish()
}

/** The command line on the raw link; takes the typed bytes. */
export function createTerminal(board: Board, print: (text: string) => void) {
  let typed = ''
  const prompt = '# '
  if (!struck(board.faults, 'silent'))
    print(`\r\nThe board's command line (CLI); "exit" leaves it\r\n${prompt}`)

  return (byte: number) => {
    if (byte === 10 || byte === 13) {
      // Cleared before the command runs, so that keys pressed while an answer is late begin a new
      // line.
      const line = typed
      typed = ''
      print('\r\n')
      runCommand(line, board, (lines) => {
        if (board.rebooting) lines = [...lines, 'Rebooting']
        print(lines.map((each) => `${each}\r\n`).join('') + (board.rebooting ? '' : prompt))
      })
    } else if (byte === 9) {
      const fitting = Object.keys(board.firmware.commands).filter((name) => name.startsWith(typed))
      if (fitting.length === 1) {
        // With "sa" typed and only "save" fitting, this prints "ve" and a space.
        print(`${fitting[0]} `.slice(typed.length))
        typed = `${fitting[0]} `
      } else print(`\r\n${fitting.join('\t')}\r\n${prompt}${typed}`)
    } else if (byte === 8 || byte === 127) {
      // Nothing is rubbed out on an empty line, so the prompt stays.
      if (typed) print('\b \b')
      typed = typed.slice(0, -1)
    } else if (byte >= 32) {
      typed += String.fromCharCode(byte)
      print(String.fromCharCode(byte))
    }
  }
}
