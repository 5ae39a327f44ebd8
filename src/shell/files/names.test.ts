/*
 * Checks the pure helpers that take paths and names apart, and those that turn extensions into
 * what each kind of picker wants. Plain values go in and whole results are compared, so no page or
 * shell is needed.
 */
import { expect, it } from 'vitest'
import { joinFolderAndName, nameWithExtension, pathBaseName, pathDirName } from './names'
import {
  dialogFilters,
  mimeForDownload,
  mimeForExtension,
  normalizeExtensions,
  pickerAcceptTypes,
} from './types'

it.each([
  ['/home/u/f.txt', '/home/u', 'f.txt'],
  ['/f.txt', '/', 'f.txt'],
  ['C:\\f.txt', 'C:\\', 'f.txt'],
  ['C:\\dir\\f.txt', 'C:\\dir', 'f.txt'],
  ['ab/f.txt', 'ab', 'f.txt'],
  ['f.txt', '', 'f.txt'],
])('takes %s apart and puts it together again', (path, folder, name) => {
  expect([pathDirName(path), pathBaseName(path)]).toEqual([folder, name])
  // A root keeps its separator in the folder, so `C:\` gets no second one, while `ab` gets a
  // slash.
  expect(joinFolderAndName(folder, name)).toBe(path)
})

// A dot anywhere in the name counts as an ending: `a.json` stays, though `.txt` was offered.
it.each([
  ['cli_backup', ['.txt', '.TXT'], 'cli_backup.txt'],
  ['a.json', ['.txt'], 'a.json'],
  ['', ['.csv'], 'download.csv'],
  ['', [], 'download'],
])('suggests for "%s" with %j the name %s', (name, extensions, suggested) => {
  expect(nameWithExtension(name, extensions)).toBe(suggested)
})

// `.BBL` and `.bbl` give the same pair, which is kept once. `.7` has no letters, so its two forms
// are one.
it.each([
  ['csv', ['.csv', '.CSV']],
  [
    ['.BBL', 'txt', '.bbl', ''],
    ['.bbl', '.BBL', '.txt', '.TXT'],
  ],
  [['.7'], ['.7']],
  ['', []],
  [undefined, []],
])('offers %j as %j', (extensions, offered) => {
  expect(normalizeExtensions(extensions)).toEqual(offered)
})

// `.dvl` comes after `.txt` but joins the first group, because its type already has one.
it('groups the extensions for the browser by type, in the order in which the types appear', () => {
  expect(pickerAcceptTypes('Logs', ['.bbl', '.BBL', '.txt', '.TXT', '.dvl'])).toEqual([
    {
      description: 'Logs',
      accept: {
        'application/octet-stream': ['.bbl', '.BBL', '.dvl'],
        'text/plain': ['.txt', '.TXT'],
      },
    },
  ])
  expect(pickerAcceptTypes('Anything', [])).toBeUndefined()
})

it('gives the desktop dialogs extensions without dots', () => {
  const text = ['.txt', '.TXT']
  expect(dialogFilters('', text)).toEqual([{ name: 'Files', extensions: ['txt', 'TXT'] }])
  expect(dialogFilters('Text', text, false)).toEqual([{ name: 'Text', extensions: ['txt'] }])
  expect(dialogFilters('Anything', [])).toBeUndefined()
})

it('knows types by extension, and gives every download one', () => {
  expect(['BBL', '.csv', 'xyz', ''].map(mimeForExtension)).toEqual([
    'application/octet-stream',
    'text/csv',
    '*/*',
    '*/*',
  ])
  expect(mimeForDownload('.xyz')).toBe('application/octet-stream')
})
