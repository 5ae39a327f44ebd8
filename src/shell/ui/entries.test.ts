/*
 * Types into entries over two shared refs, a value and its highest limit, and checks when a number
 * reaches the value and when it stays in the field as refused. Whether anything is refused is
 * asked without naming an entry, so one left over from an earlier test would count; stopping its
 * scope takes it out.
 */
import { beforeEach, expect, it } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import { dropRefusedEntries, hasRefusedEntry, useEntry } from './entries'

const highest = ref(60)
const value = ref(45)
/**
 * The limit is looked up at every call, so the same 99 is refused at 60 and accepted at 100.
 */
function read(text: string) {
  const entry = parseFloat(text)
  if (Number.isNaN(entry)) return undefined
  return entry > highest.value ? { refusal: 'too much' } : { value: entry }
}
/** Types as a pilot does, sign by sign, and leaves the field. */
async function enter(text: string, field = entry) {
  for (let length = 1; length <= text.length; length++) {
    field.type(text.slice(0, length))
    // Watchers run between two signs, as they would between two key presses.
    await nextTick()
  }
  field.settle()
  await nextTick()
}

let scope = effectScope()
let entry: ReturnType<typeof useEntry<number>>
beforeEach(() => {
  scope.stop()
  scope = effectScope()
  highest.value = 60
  value.value = 45
  scope.run(() => (entry = useEntry(value, read)))
})

it('takes what it can, and leaves the rest as typed', async () => {
  await enter('50')
  expect([value.value, entry.typed.value, hasRefusedEntry()]).toEqual([50, undefined, false])
  // On the way to 99 stands a 9, which could be saved.
  await enter('99')
  expect([value.value, entry.typed.value, hasRefusedEntry()]).toEqual([50, '99', true])
  scope.stop()
  expect(hasRefusedEntry()).toBe(false)
})

it.each<[string, () => void]>([
  ['the same value is read anew', dropRefusedEntries],
  ['another value is read', () => (value.value = 20)],
  ['another value comes with limits that allow it', () => (highest.value = value.value = 100)],
])('drops a refused entry when %s', async (_, change) => {
  await enter('99')
  change()
  await nextTick()
  expect([entry.typed.value, hasRefusedEntry()]).toEqual([undefined, false])
})

it('takes a refused entry once other limits allow it', async () => {
  await enter('99')
  // The limit has a field of its own, where a slip that is put right counts for nothing.
  const limit = scope.run(() => useEntry(highest, (text) => ({ value: Number(text) })))
  // Typed but not settled: had 950 counted as the limit, the 99 would have been taken here.
  limit?.type('950')
  await nextTick()
  expect([value.value, hasRefusedEntry()]).toEqual([45, true])
  await enter('95', limit)
  expect([value.value, entry.typed.value, hasRefusedEntry()]).toEqual([45, '99', true])
  await enter('100', limit)
  expect([value.value, entry.typed.value, hasRefusedEntry()]).toEqual([99, undefined, false])
})
