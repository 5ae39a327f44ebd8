/*
 * Checks how a printed line is split into toned pieces, and which keys turn the board's input line
 * into another text.
 */
import { expect, test } from 'vitest'
import { highlightCliLine, toDeleteSequence } from './cliText'

test.each([
  ['set gyro_lpf = 250', ['cli-cmd:set', ' gyro_lpf = ', 'cli-num:250']],
  ['# master 1', ['cli-comment:# master ', 'cli-num:1']],
  [
    'Allowed range: 0 - 0xFF',
    ['cli-label:Allowed range:', ' ', 'cli-num:0', ' - ', 'cli-num:0xFF'],
  ],
  ['Voltage: 16.20', ['cli-label:Voltage:', ' ', 'cli-num:16.20']],
  ['###ERROR: set: <b>1</b>', ['error_message:###ERROR: set: <b>1</b>']],
  ['  = 5', ['  = 5']],
])('"%s" is coloured by what its words are', (line, expected) => {
  expect(highlightCliLine(line).map(({ text, tone }) => (tone ? `${tone}:${text}` : text))).toEqual(
    expected,
  )
})

// The prompt does not count. From "get gyro" to "get acc" the first four characters stay, so four
// deletes and "acc" are typed.
test.each([
  ['exit\r', '# ', 'exit\r'],
  ['exit\r', '# se', '\x7f\x7fexit\r'],
  ['get gyro', '# get g', 'yro'],
  ['get acc', '# get gyro', '\x7f\x7f\x7f\x7facc'],
])('to have "%s" where "%s" stands', (text, there, typed) => {
  expect(toDeleteSequence(text, there)).toBe(typed)
})
