/*
 * Drives the sender with a fake clock and a link whose writes stay open until the test closes
 * them. A test starts a text, calls report to finish the write under way, and moves the clock on
 * by the pause before the next line; hear plays the board's echo. Three lists, emptied before each
 * test, gather the lines sent, the cut-off calls and the notes.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createPacedSender } from './pacedSender'

const sent: { line: string; at: number }[] = []
/**
 * An undefined entry is a call that named no command; an empty list means that there was no call.
 */
const cutOff: (string | undefined)[] = []
const notes: string[] = []
/** Ends the write that is under way. */
let report: (bytes?: number) => void = () => {}

let sender: ReturnType<typeof createPacedSender>
beforeEach(() => {
  vi.useFakeTimers({ now: 0 })
  sent.length = cutOff.length = notes.length = 0
  sender = createPacedSender({
    lineBuffer: () => '',
    lastArrival: () => 0,
    onCutOff: (line) => cutOff.push(line),
    noteText: () => {
      notes.push('mixed')
      return () => notes.push('whole')
    },
    sendLine: (line) => {
      sent.push({ line, at: Date.now() })
      return new Promise((resolve) => (report = (bytesSent = 1) => resolve({ bytesSent })))
    },
  })
})
afterEach(() => sender.end())

test('leaves the board time, and more of it after another profile', async () => {
  sender.sendPacedText('profile 1\nget a\nget b')
  for (const pause of [100, 5]) {
    report()
    await vi.advanceTimersByTimeAsync(pause)
  }
  expect(sent).toEqual([
    { line: 'profile 1', at: 0 },
    { line: 'get a', at: 100 },
    { line: 'get b', at: 105 },
  ])
})

test('has the board take no key for a part of the text', async () => {
  sender.sendPacedText(' #\x7f\bsave\x1b\x00\tg\u00e4be \x9f\u98de\r')
  // Each control character becomes a question mark, except the tab; the blank in front and the
  // carriage return at the end are trimmed.
  expect(sent[0]?.line).toBe('#??save??\tg\u00e4be \x9f\u98de')
})

test('has no more on its way than the input of a UART holds', async () => {
  const lines = Array.from({ length: 40 }, (_, i) => `set name_${i} = \u98de`)
  sender.sendPacedText(lines.join('\n'))
  const goOn = async () => {
    for (let time = 0; time < 200; time += 5) {
      report()
      await vi.advanceTimersByTimeAsync(5)
    }
    return Buffer.from(sent.map(({ line }) => `${line}\n`).join('')).length
  }
  // The first ten lines take 17 bytes each with their line feed, the later ones 18. Fourteen lines
  // make 242, and a fifteenth would pass the sender's limit of 250.
  const whole = await goOn()
  expect(whole).toBeLessThanOrEqual(256)
  expect(whole).toBeGreaterThan(200)
  // What a command prints is no prompt. A board may leave out letters that it does not know.
  sender.hear(lines[3] ?? '')
  expect(await goOn()).toBe(whole)
  sender.hear('# set name_3 = ')
  const more = await goOn()
  expect(more).toBeGreaterThan(whole)
  // The echo of the fourth line also frees the three before it, 68 bytes in all, which makes room
  // for four more lines: 242 - 68 + 72 = 246.
  expect(more - 4 * 17).toBeLessThanOrEqual(256)
  // An echo may be lost, too.
  await vi.advanceTimersByTimeAsync(5000)
  expect(await goOn()).toBeGreaterThan(more)
})

test('a newer text waits for the line under way, and ends the older one', async () => {
  sender.sendPacedText('old 1\n# old\nold 2')
  sender.sendPacedText('new')
  await vi.advanceTimersByTimeAsync(500)
  expect(sent.map(({ line }) => line)).toEqual(['old 1'])
  report()
  await vi.advanceTimersByTimeAsync(500)
  expect(sent.map(({ line }) => line)).toEqual(['old 1', 'new'])
  // The remark is skipped, as the text is to be run again from a command.
  expect(cutOff).toEqual(['old 2'])
})

test('a link that takes nothing more ends the text', async () => {
  sender.sendPacedText('one\ntwo')
  report(0)
  await vi.advanceTimersByTimeAsync(500)
  expect(sent).toHaveLength(1)
  // The refused line counts as not sent, and the note is never closed.
  expect([cutOff, notes]).toEqual([[undefined], ['mixed']])
})

test.each<{ text: string; goesOut: number; read?: string[]; next?: string; from: unknown[] }>([
  { text: 'a\nb\nc', goesOut: 3, from: [] },
  { text: 'a\nb\nc', goesOut: 2, read: ['a', 'b'], from: [undefined] },
  { text: 'a\nb\nc', goesOut: 2, next: 'get a', from: ['c'] },
  { text: 'a\nb\nc', goesOut: 2, next: 'exit', from: [undefined] },
  { text: 'a\nb\nc', goesOut: 2, next: 'defaults nosave', from: [undefined] },
  // The board stores and restarts, and never reads what has come meanwhile.
  { text: 'a\nsave\n# b\nc\nd', goesOut: 5, read: ['a', 'save'], from: ['c'] },
  { text: 'a\ndefaults nosave\nc\nd', goesOut: 3, read: ['defaults nosave'], from: [undefined] },
  { text: 'a\nsave', goesOut: 2, from: [] },
])('says from where on to run it again: %o', async ({ text, goesOut, read = [], next, from }) => {
  sender.sendPacedText(text)
  // The first line goes out within sendPacedText, so two reports bring out three lines, and the
  // write of the last stays open.
  for (let line = 1; line < goesOut; line++) {
    report()
    await vi.advanceTimersByTimeAsync(5)
  }
  // Only a line behind the prompt counts as an echo. In the case with "save", all five lines are
  // out but two are read, so "c" has to be run again.
  for (const line of read) sender.hear(`# ${line}`)
  if (next) {
    sender.sendPacedText(next)
    report()
    await vi.advanceTimersByTimeAsync(5)
  }
  sender.end()
  expect(cutOff).toEqual(from)
})

test('holds a text for a mixture until all of it has gone out', async () => {
  sender.sendPacedText('a\nb')
  report()
  await vi.advanceTimersByTimeAsync(5)
  expect(notes).toEqual(['mixed'])
  report()
  await vi.advanceTimersByTimeAsync(5)
  sender.sendPacedText('one')
  // A text of one line makes no note of its own.
  expect(notes).toEqual(['mixed', 'whole'])
})
