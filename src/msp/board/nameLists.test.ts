/*
 * Runs each list helper on a new list of a, b and c, and compares the joined text, so that order
 * counts as well as content.
 */
import { expect, test } from 'vitest'
import { appendIfMissing, insertAfter, insertAllAfter, removeItem, replaceItem } from './nameLists'

// A missing anchor has index -1, so `insertAfter` puts x at -1 + 1 = 0, the front.
// `insertAllAfter` skips the a that is already there.
test.each<[string, (list: string[]) => void, string]>([
  ['insert', (list) => insertAfter(list, 'a', 'x'), 'axbc'],
  ['insert what is there', (list) => insertAfter(list, 'a', 'c'), 'abc'],
  ['insert without an anchor', (list) => insertAfter(list, 'q', 'x'), 'xabc'],
  ['insert several', (list) => insertAllAfter(list, 'b', ['x', 'a', 'y']), 'abxyc'],
  ['insert several without an anchor', (list) => insertAllAfter(list, 'q', ['x']), 'abc'],
  ['append what is there', (list) => appendIfMissing(list, 'a'), 'abc'],
  ['replace', (list) => replaceItem(list, 'b', 'x'), 'axc'],
  ['replace what is not there', (list) => replaceItem(list, 'q', 'x'), 'abc'],
  ['remove what is not there', (list) => removeItem(list, 'q'), 'abc'],
  ['remove', (list) => removeItem(list, 'a'), 'bc'],
])('%s', (_, change, result) => {
  const list = ['a', 'b', 'c']
  change(list)
  expect(list.join('')).toBe(result)
})
