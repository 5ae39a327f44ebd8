/*
 * Turns named settings into text and back, for two binary messages and for the commands of a text
 * console. Each entry in firmware.settings says where its bytes lie, how many there are and what
 * is allowed; describe writes them as "name = value", and change parses that form back into bytes.
 * Message 12304 and the set command share change, but the message answers a refusal with false
 * where the command throws. Changes go to the current settings; save, or defaults without nosave,
 * also stores them before the reboot.
 */
import { chars, readU16, u16 } from '../bytes'
import type { Board } from '../core'
import type { Setting, Subject } from '../state'
import { resetSettings } from './identity'

const isWords = (allowed: Setting['allowed']): allowed is readonly string[] =>
  typeof allowed[0] === 'string'

function valueIn(bytes: Uint8Array, { at, size = 1, count = 1, allowed }: Setting): string {
  const numbers = Array.from({ length: count }, (_, i) => {
    const position = at + i * size
    const number = size === 1 ? (bytes[position] ?? 0) : readU16(bytes, position)
    if (isWords(allowed)) return allowed[number]
    const unused = 32 - size * 8
    // Shifting up and back down carries the sign, and is done only if the range starts below zero:
    // the byte 255 reads as -1 with a minimum of -10, but as 255 with a minimum of 0.
    return allowed[0] < 0 ? (number << unused) >> unused : number
  })
  return numbers.join()
}

const describe = (name: string, setting: Setting, { settings }: Board) =>
  `${name} = ${valueIn(settings.read(setting.in), setting)}`

const describeAllowed = ({ allowed }: Setting) =>
  isWords(allowed)
    ? `Allowed values: ${allowed.join(', ')}`
    : `Allowed range: ${allowed.join(' - ')}`

/** The number that stands for a written value; NaN if it is not allowed. */
function numberOf(written: string, allowed: Setting['allowed']): number {
  // Only the written word is put in upper case, so "on" finds ON; an allowed word with small
  // letters could not be matched.
  if (isWords(allowed)) {
    const position = allowed.indexOf(written.toUpperCase())
    return position < 0 ? NaN : position
  }
  // Number('') would be 0, so an empty value is made NaN first and is refused even where 0 is
  // allowed.
  const number = Number(written || NaN)
  return number >= allowed[0] && number <= allowed[1] ? number : NaN
}

/** Takes "name = value", and gives the setting as it then stands, or nothing if it is refused. */
function change(assignment: string, board: Board): string | undefined {
  const [name = '', value = ''] = assignment.split('=').map((part) => part.trim())
  const setting = board.firmware.settings[name]
  if (!setting) return undefined
  const { at, size = 1, count = 1, allowed } = setting
  const numbers = value.split(',').map((written) => numberOf(written.trim(), allowed))
  // Everything is checked before the first byte is written, so a list with one bad value or the
  // wrong count leaves the setting untouched.
  if (numbers.length !== count || numbers.some(isNaN)) return undefined
  // The low byte comes first, so cutting to size keeps the right one: 300 gives 44, 1 in two
  // bytes, and 7 gives just 7 in one.
  const bytes = numbers.flatMap((number) => u16(number).slice(0, size))
  board.settings.read(setting.in).set(bytes, at)
  return describe(name, setting, board)
}

function info({ allowed }: Setting): string {
  return isWords(allowed)
    ? `type = LOOKUP\nvalues = ${allowed.join()}`
    : `type = INT16\nmin = ${allowed[0]}\nmax = ${allowed[1]}`
}

/**
 * Stores before it restarts the board; exit restarts it without storing.
 */
function saveAndReboot(board: Board) {
  board.storeSettings()
  board.reboot()
  return []
}

export const subject = (): Subject => ({
  messages: {
    // MSP2_CLI_SETTING: a name alone reads
    12304(request, board) {
      const text = String.fromCharCode(...request)
      const setting = board.firmware.settings[text]
      const answer = setting ? describe(text, setting, board) : change(text, board)
      return answer === undefined ? false : chars(answer)
    },
    // MSP2_CLI_SETTING_INFO: the name, a zero, and where to go on; at most 24 bytes at a time
    12305(request, { firmware }) {
      const end = request.indexOf(0)
      const setting = firmware.settings[String.fromCharCode(...request.subarray(0, end))]
      if (!setting) return false
      const text = info(setting)
      // The full length goes with every piece, so the asker knows when to stop: a text of 29
      // characters comes as 24 from position 0 and 5 from position 24.
      const from = readU16(request, end + 1)
      return [u16(text.length), chars(text.slice(from, from + 24))]
    },
  },
  commands: {
    help: (_, { firmware }) =>
      Object.keys(firmware.commands).map((name) => `${name} - what it does`),
    dump: () => [
      '# resources',
      ...[1, 2, 3, 4].map((motor) => `resource MOTOR ${motor} A0${motor}`),
      'resource LED_STRIP 1 B06',
      'feature -GPS',
      'feature OSD',
      'beeper -GYRO_CALIBRATED',
    ],
    mixer: () => ['Available: TRI QUADP QUADX BI'],
    get(part, board) {
      const found = Object.entries(board.firmware.settings).filter(([name]) => name.includes(part))
      if (found.length === 0) throw new Error(`no setting is called ${part}`)
      return found.flatMap(([name, setting]) => [
        describe(name, setting, board),
        describeAllowed(setting),
        '',
      ])
    },
    set(assignment, board) {
      const changed = change(assignment, board)
      if (changed === undefined) throw new Error('no such setting or value')
      return [changed]
    },
    diff(_, board) {
      const { options, settings, firmware } = board
      // Compares values as written out, so only bytes that belong to a named setting can show up
      // as a change.
      const changes = Object.entries(firmware.settings).filter(
        ([, each]) =>
          valueIn(settings.read(each.in), each) !== valueIn(settings.asNew(each.in), each),
      )
      return [
        '# version',
        `# ${options.identifier} / TGT_Q9 ${options.firmware} MSP API: ${options.api}`,
        `# name: ${String.fromCharCode(...settings.read(10))}`,
        '',
        '# master',
        ...changes.map(([name, setting]) => `set ${describe(name, setting, board)}`),
      ]
    },
    defaults(words, board) {
      if (words && words !== 'nosave') throw new Error('only with nosave')
      resetSettings(board.settings)
      return words ? [] : saveAndReboot(board)
    },
    save: (_, board) => saveAndReboot(board),
    exit(_, board) {
      board.reboot()
      return []
    },
  },
})
