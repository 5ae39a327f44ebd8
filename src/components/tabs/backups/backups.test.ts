// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { restoreCommands } from './backups'

/**
 * Expected ahead of a file without such a line. The second case has its own, in capitals and
 * between blanks, so its lines come back just as they are.
 */
const first = ['defaults nosave', '']

it.each<[string, string, string[]]>([
  ['resets the board first', 'set a = 1\r\nset b = 2', [...first, 'set a = 1', 'set b = 2']],
  [
    'does so only once',
    '# x\n Defaults NOSAVE \nset a = 1',
    ['# x', ' Defaults NOSAVE ', 'set a = 1'],
  ],
  ['needs settings', ' \n\n', []],
  ['is not what a board said in their place', '# diff\n###ERROR: busy###\n', []],
])('a backup %s', (_, file, commands) => {
  expect(restoreCommands(file)).toEqual(commands)
})
