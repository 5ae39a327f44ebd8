/*
 * Drives a simulated board over a pretend wire and compares its replies byte by byte. Requests go
 * in through receive, ask or type; what comes back is taken from heard, heardText or the chunks of
 * the wire. Time is faked, so storing, rebooting and slow links advance only when a test moves the
 * clock. At the end of many tests, check makes sure that the board has noted no unexpected mistake
 * of the application.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Options } from './core'
import type { Faults } from './faults'
import { crc8 } from './frames'
import { pack } from './huffman'
import { frame, wiredBoard } from './wired'

// The fake clock has to be in place before a test creates its board, or the board's timers would
// run in real time.
beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

const hex = (bytes: Iterable<number>) => Buffer.from([...bytes]).toString('hex')

// In the first row the reply carries 3 bytes for code 1, and its last byte is the XOR of all from
// the length on: 03 ^ 01 ^ 00 ^ 01 ^ 30 = 33. The last row uses the longer frame, with code and
// length in two bytes each and a CRC at its end.
it.each([
  ['24 4D 3C 00 01 01', '24 4D 3E 03 01 00 01 30 33'],
  ['24 4D 3C 00 02 02', '24 4D 3E 04 02 44 52 56 4C 0A'],
  ['24 4D 3C 00 03 03', '24 4D 3E 0C 03 1A 06 00 08 32 30 32 36 2E 36 2E 30 1B'],
  ['24 4D 3C 00 A0 A0', '24 4D 3E 0C A0 01 00 00 00 20 00 00 00 BC 0A 00 00 3B'],
  ['24 58 3C 00 06 30 01 00 02 C5', '24 58 3E 00 06 30 05 00 02 03 4F 77 6C 3C'],
])('answers %s', async (request, reply) => {
  const { board, heard } = await wiredBoard()
  board.receive(Buffer.from(request.replaceAll(' ', ''), 'hex'))
  expect(hex(heard())).toBe(reply.replaceAll(' ', '').toLowerCase())
  board.check()
})

it('has the published check value', () => {
  expect(crc8(Buffer.from('123456789'))).toBe(0xbc)
})

it('sends what is too long for one length byte as a jumbo frame', async () => {
  const { board, heard } = await wiredBoard()
  board.receive(frame(116))
  const reply = heard()
  // A length byte of 255 announces that the real length follows the code, low byte first: 16 + 2 *
  // 256 = 528.
  expect(reply.slice(0, 11)).toEqual([36, 77, 62, 255, 116, 16, 2, 65, 82, 77, 59])
  // The 8 are three bytes of header, the 255, the code, two bytes of length and the checksum.
  expect(reply).toHaveLength(528 + 8)
  // XOR over everything including the checksum gives 0 when the checksum is right.
  expect(reply.slice(3).reduce((sum, byte) => sum ^ byte)).toBe(0)
})

it('finds requests in pieces, in one piece and behind noise', async () => {
  const { board, heard } = await wiredBoard()
  const name = hex(frame(10))
  // The noise holds a "$" that leads nowhere and the header of a reply, which must not be taken
  // for a request.
  const stream = Buffer.from(`00 24 41 24 4d 3e ${name} 03 ${name}`.replaceAll(' ', ''), 'hex')
  // The first piece ends after the three header bytes of the first request, so the board must keep
  // its place between calls.
  board.receive(stream.subarray(0, 9))
  board.receive(stream.subarray(9))
  expect(board.requests.map(({ code }) => code)).toEqual([10, 10])
  expect(heard()).toHaveLength(2 * 9)
})

it('tells what no application should send', async () => {
  const { board, ask } = await wiredBoard({ api: '1.46' })
  const damaged = frame(10)
  // Byte 5 is the checksum of a request without payload; for code 10 it would have to be 10.
  damaged[5] = 0
  board.receive(damaged)
  expect(ask(99, 1, 0)).toEqual([])
  expect(ask(12300), 'known, but not to this firmware').toBeUndefined()
  // The pattern names the one mistake that is expected here; the refused 12300 does not count as
  // one.
  board.check(/damaged/)
  expect(ask(7)).toBeUndefined()
  expect(ask(33, 1)).toBeUndefined()
  // Allowing for the damaged frame does not hide the two new mistakes, and the error lists both.
  expect(() => board.check(/damaged/)).toThrow(/MSP 7, .*MSP 33 with \[1\].*13 bytes/)
})

it('waits for one request after the other', async () => {
  const { board, ask } = await wiredBoard()
  ask(1)
  ask(68)
  ask(250, 1)
  // The request came before the wait for it began, and is still found.
  expect((await board.waitFor(250)).payload).toEqual(Uint8Array.of(1))
  // Emptied in place, the list no longer holds the earlier 68, so only the one with payload 4 can
  // end the next wait.
  board.requests.length = 0
  const next = board.waitFor(68)
  ask(1)
  ask(68, 4)
  expect((await next).payload).toEqual(Uint8Array.of(4))
})

it('forgets at a restart what was not stored', async () => {
  const { board, ask } = await wiredBoard({ reboot: 'keep' })
  // 51 writes the value that 50 reads, and 250 stores it. The 6 is written after that, so it lives
  // only until the restart.
  ask(51, 5)
  ask(250)
  ask(51, 6)
  expect(ask(50)).toEqual([6])
  expect(ask(68)).toEqual([0])
  // 20 ms until the reboot and 1200 ms until the board is back.
  vi.advanceTimersByTime(1220)
  expect(ask(50)).toEqual([5])
  // The reset to 9 survives being plugged in again, so 208 stores as well.
  ask(208)
  board.plugIn()
  expect(ask(50)).toEqual([9])
})

it.each<[Partial<Options>, number[], closed: number, back: boolean]>([
  [{ reboot: 'drop' }, [], 1, true],
  [{ reboot: 'keep' }, [], 0, true],
  [{ reboot: 'away' }, [], 1, false],
  [{ reboot: 'drop' }, [4], 1, false],
])('reboots with %o, kind %j', async (options, kind, closed, back) => {
  const { board, ask, heard, wire } = await wiredBoard(options)
  expect(ask(68, ...kind)).toEqual([kind[0] ?? 0])
  // The board still answers for 19 ms after it has confirmed the reboot, and goes down at the
  // 20th.
  vi.advanceTimersByTime(19)
  expect(ask(50)).toEqual([9])
  vi.advanceTimersByTime(1)
  expect([wire.closed, board.plugged]).toEqual([closed, closed === 0])
  // Even where the link stays open, nothing is answered while the board restarts.
  board.receive(frame(50))
  expect(heard()).toEqual([])
  vi.advanceTimersByTime(1200)
  board.receive(frame(50))
  expect([board.plugged, heard().length > 0]).toEqual([back, back])
})

/**
 * A board without a baud rate is one on USB.
 */
const usb = undefined
const uart = 115_200

it.each<[work: number[], needsMs: number, options: Partial<Options>]>([
  [[250], 1300, { storeMs: 1300 }],
  [[208], 1300, { storeMs: 1300 }],
  [[50], 700, { requestMs: 700 }],
  // Measured first, then stored.
  [[205], 1300, { storeMs: 1300, accelerometerMs: 1 }],
])(
  'does %j first, then answers what has come over USB meanwhile',
  async (work, needsMs, options) => {
    const { board, heard } = await wiredBoard(options)
    board.receive(frame(...(work as [number])))
    // This millisecond lets the measuring of the last row finish, so that its storing has begun;
    // what was heard up to here is dropped.
    vi.advanceTimersByTime(1)
    heard()
    board.receive(frame(51, 5))
    board.receive(frame(10))
    // One millisecond before the work is done, counting the one above.
    vi.advanceTimersByTime(needsMs - 2)
    expect(heard()).toEqual([])
    // The two waiting requests take their own requestMs each: with 700 that is 1400 ms more.
    vi.advanceTimersByTime(2 + 2 * (options.requestMs ?? 0))
    // First the empty reply to 51, then the one to 10 with three letters and a checksum, which are
    // the eight last digits.
    expect(hex(heard())).toMatch(/244d3e003333244d3e030a.{8}$/)
  },
)

// A request without payload has 6 bytes, and 256 / 6 leaves room for 42 whole ones. USB keeps them
// all.
it.each([
  [usb, 100],
  // 256 bytes of them.
  [uart, 42],
])('at %s baud, hears %i of 100 requests that came while it stored', async (baudRate, count) => {
  const { board } = await wiredBoard({ baudRate, storeMs: 1300 })
  board.receive(frame(250))
  for (let i = 0; i < 100; i++) board.receive(frame(50))
  vi.advanceTimersByTime(1200)
  // At 1200 ms it is still storing, so only the request to store has been taken up.
  expect(board.requests).toHaveLength(1)
  vi.advanceTimersByTime(200)
  expect(board.requests).toHaveLength(1 + count)
})

// USB holds the early request until the board has started; over a UART it is lost. A request sent
// after the start is heard on both.
it.each([
  [usb, 1],
  [uart, 0],
])('at %s baud, hears %i requests from before it has started', async (baudRate, count) => {
  const { board } = await wiredBoard({ baudRate, startMs: 500 })
  board.receive(frame(50))
  vi.advanceTimersByTime(499)
  expect(board.requests).toHaveLength(0)
  vi.advanceTimersByTime(101)
  expect(board.requests).toHaveLength(count)
  board.receive(frame(50))
  vi.advanceTimersByTime(10)
  expect(board.requests).toHaveLength(count + 1)
})

it('needs its time over a UART, and hears nothing in its pauses', async () => {
  const { board, heard } = await wiredBoard({ baudRate: uart, pauseMs: 100 })
  vi.advanceTimersByTime(200)
  board.receive(frame(116))
  vi.advanceTimersByTime(30)
  // At 115200 baud about 11.5 bytes pass in a millisecond, so the 536 bytes of this reply need
  // more than 46 ms and arrive in both halves of the minute steps here.
  expect(heard().length).toBeLessThan(300)
  vi.advanceTimersByTime(30)
  expect(heard().length).toBeGreaterThan(200)

  vi.advanceTimersByTime(750)
  // The steps so far add up to 1010 ms, which falls into a pause. The request is not lost, only
  // answered once the pause is over.
  board.receive(frame(50))
  vi.advanceTimersByTime(80)
  expect(heard()).toEqual([])
  vi.advanceTimersByTime(20)
  expect(hex(heard())).toBe(reply)
})

it('says whether the storage is ready when it is to become a drive', async () => {
  const { ask } = await wiredBoard()
  // The reply repeats the kind of reboot and adds whether the storage is ready.
  expect(ask(68, 3)).toEqual([3, 1])
})

/**
 * The reply to 50 with its value 9; the checksum is 01 ^ 32 ^ 09 = 3a.
 */
const reply = '244d3e0132093a'

// A fault without codes strikes every reply, one with codes only those. Refusing is itself a
// reply, with "!" in its header and no payload, whereas silence leaves no chunk at all. Only a cut
// closes the wire.
it.each<[Faults, string[]]>([
  [{ silent: {} }, []],
  [{ silent: { codes: [51] } }, [reply]],
  [{ unsupported: { codes: [50] } }, ['244d21003232']],
  [{ twice: {} }, [reply + reply]],
  [{ badChecksum: {} }, ['244d3e0132096f']],
  [{ checksumFF: {} }, ['244d3e013209ff']],
  [{ split: { size: 3 } }, ['244d3e', '013209', '3a']],
  [{ cut: { where: 'within' } }, ['244d3e']],
  [{ cut: { where: 'before' } }, []],
])('plays %j', async (faults, chunks) => {
  const { board, wire } = await wiredBoard({ faults })
  board.receive(frame(50))
  expect(wire.chunks.map(hex)).toEqual(chunks)
  expect(wire.closed).toBe(faults.cut ? 1 : 0)
})

it('plays a fault after some replies, for every nth, so many times, until it is off', async () => {
  const { board, ask } = await wiredBoard()
  const answered = (count: number) =>
    Array.from({ length: count }, () => ask(50)?.length ?? 0).join('')
  board.faults.unsupported = { after: 1, every: 2, times: 2 }
  // The first reply is spared by after; of the rest every second is struck, which makes the third
  // and the fifth. Then both times are used up.
  expect(answered(8)).toBe('11010111')
  expect(board.faults.unsupported.struck).toBe(2)
  // A new object starts counting afresh, and without limits it strikes at once.
  board.faults.unsupported = {}
  expect(answered(2)).toBe('00')
  board.faults.unsupported = undefined
  expect(answered(2)).toBe('11')
})

it('holds replies back, and sends several in one piece', async () => {
  const { board, wire } = await wiredBoard({ faults: { delay: { ms: 300, codes: [50] } } })
  board.receive(frame(50))
  board.receive(frame(51, 1))
  // The reply to 51 is not delayed and overtakes the one to 50.
  expect(wire.chunks).toHaveLength(1)
  vi.advanceTimersByTime(300)
  // splice also empties the list, so the merged chunk below is counted alone.
  expect(wire.chunks.splice(0)).toHaveLength(2)

  board.faults.delay = undefined
  board.faults.merge = {}
  board.receive(frame(50))
  board.receive(frame(50))
  vi.advanceTimersByTime(20)
  // Two replies of 7 bytes each in one chunk.
  expect(wire.chunks.map((chunk) => chunk.length)).toEqual([14])
})

it('makes the same noise and the same pieces from the same seed', async () => {
  const hear = async (seed: number) => {
    const { board, wire } = await wiredBoard({ seed, faults: { noise: {}, split: {} } })
    board.receive(frame(116))
    return wire.chunks.map(hex)
  }
  const first = await hear(1)
  // The noise before the reply contains 24, 02 and 03, bytes that begin or end frames and could
  // mislead a reader. The chunks are joined because the reply is also split.
  expect(first.join('')).toMatch(/^..24..02....03244d3eff74/)
  expect(first.length).toBeGreaterThan(10)
  expect(await hear(1)).toEqual(first)
  expect(await hear(2)).not.toEqual(first)
})

it('refuses a place beyond its lists, which is no mistake of the application', async () => {
  const { board, ask } = await wiredBoard()
  // The second number is the last place that the list has: for 35 place 19 is taken and 20
  // refused.
  const requests: [code: number, last: number, ...element: number[]][] = [
    [35, 19, 1, 2, 3, 4, 0, 0], // mode range
    [53, 15, 0, 4, 12, 36, 1, 5, 0, 0, 0, 0], // adjustment
    [78, 17, 1, 220, 5], // channel at failsafe
    [212, 7, ...Array<number>(12).fill(1)], // servo
    [49, 255, 1, 2, 3, 4], // LED
  ]
  for (const [code, last, ...element] of requests) {
    const before = structuredClone(board.settings.live)
    // 255 is the highest place that fits into the byte, so there is none beyond it to try.
    if (last < 255) expect(ask(code, last + 1, ...element), `${code}`).toBeUndefined()
    // A refused element must leave the settings untouched.
    expect(board.settings.live).toEqual(before)
    expect(ask(code, last, ...element), `${code}`).toEqual([])
  }
  expect(ask(221, 6, 99, 1)).toBeUndefined()
  // None of the refusals was noted as a mistake.
  board.check()
})

it('tells what its firmware was built with', async () => {
  const { ask } = await wiredBoard({ buildOptions: ['USE_GPS', 'USE_CHIRP'] })
  // Only what follows the first 26 bytes of the reply is compared.
  expect(ask(5)?.slice(26)).toEqual([28, 64, 42, 64, 0, 0])
})

it('runs commands between frames', async () => {
  const { board, type, heardText } = await wiredBoard()
  // A command stands between the bytes 02 and 03, and so does its answer. Several can come in one
  // piece, each answered in its own frame.
  type('\x02get mag_declination\n\x03')
  expect(heardText()).toBe('\x02mag_declination = 23\nAllowed range: -3600 - 3600\n\n\x03')
  type('\x02set align_mag = cw180\n\x03\x02set mag_calibration = 12,-41,7\n\x03')
  expect(heardText()).toBe('\x02align_mag = CW180\n\x03\x02mag_calibration = 12,-41,7\n\x03')
  // Text commands and messages share the same settings: align_mag is the third byte of message
  // 126.
  expect(board.settings.live[126]?.[2]).toBe(3)
  // Names, values, ranges and commands that do not exist; 3601 is just one above the limit. The
  // error must still end with 03, or the reader would wait on.
  for (const wrong of [
    'set align_mag = UP',
    'set mag_declination = 3601',
    'set mag_calibration = 1',
    'set x = 1',
    'get x',
    'profile 4',
    'defaults all',
    'fly',
  ]) {
    type(`\x02${wrong}\n\x03`)
    expect(heardText(), wrong).toMatch(/^\x02###ERROR.*\n\x03$/)
  }
  expect(board.commands.slice(0, 2)).toEqual(['get mag_declination', 'set align_mag = cw180'])
  type('\x02diff all\n\x03')
  // The s flag lets the dot run across the lines before the changed settings.
  expect(heardText()).toMatch(
    /^\x02#.*\nset align_mag = CW180\nset mag_calibration = 12,-41,7\n\x03$/s,
  )
  // With nosave there is no restart, so the next command in the same piece is answered right away.
  type('\x02defaults nosave\n\x03\x02profile 2\n\x03')
  expect(heardText()).toBe('\x02\x03\x02profile 2\n\x03')
  expect(board.settings.live[126]?.[2]).toBe(9)
})

it('reads, sets and describes settings in messages too', async () => {
  const { ask } = await wiredBoard()
  const say = (code: number, text: string, ...rest: number[]) => {
    const answer = ask(code, ...Buffer.from(text), ...rest)
    return answer && String.fromCharCode(...answer)
  }
  expect(say(12304, 'mag_declination')).toBe('mag_declination = 23')
  expect(say(12304, 'mag_declination = -5')).toBe('mag_declination = -5')
  // -5 in two's complement is 65531, sent as 251 + 255 * 256.
  expect(ask(133)).toEqual([251, 255])
  expect(say(12304, 'mag_declination = x')).toBeUndefined()
  expect(say(12304, 'dronecan_device')).toBeUndefined()
  // The description comes in parts: behind the name and its closing 0 stands the offset from which
  // to go on, low byte first. The first part has 24 characters, so the second is asked from there.
  const parts = [0, 24].map((from) => say(12305, 'mag_declination', 0, from, 0))
  // Two bytes before each part are no text; the first of them tells the whole length, 35.
  expect(parts.map((part) => part?.slice(2)).join('')).toBe('type = INT16\nmin = -3600\nmax = 3600')
  expect(parts[0]?.charCodeAt(0)).toBe(35)
})

// Frames of commands are understood from 4.5.4 on; older firmware stays silent instead of
// reporting an error.
it.each([
  ['4.5.3', ''],
  ['4.5.4', '\x02\x03'],
  ['2026.12.0', '\x02\x03'],
])('hears commands between frames with firmware %s or not', async (firmware, answer) => {
  const { type, heardText } = await wiredBoard({ firmware })
  type('\x02defaults nosave\n\x03')
  expect(heardText()).toBe(answer)
})

it.each([true, false])('stores and reboots on "save", answered: %s', async (answersSave) => {
  const { board, type, ask, heardText, wire } = await wiredBoard({ answersSave })
  // Written but not stored, so the 5 can survive the restart only through "save", whether that is
  // answered or not.
  ask(51, 5)
  type('\x02save\n\x03')
  expect(heardText()).toBe(answersSave ? '\x02\x03' : '')
  vi.advanceTimersByTime(20)
  expect(wire.closed).toBe(1)
  board.plugIn()
  expect(ask(50)).toEqual([5])
})

it('answers commands late, or with an error', async () => {
  const { type, heardText } = await wiredBoard({
    faults: { cliLate: { ms: 500, times: 1 }, cliError: { after: 1 } },
  })
  type('\x02profile\n\x03')
  vi.advanceTimersByTime(499)
  expect(heardText()).toBe('')
  vi.advanceTimersByTime(1)
  expect(heardText()).toBe('\x02profile 0\n\x03')
  type('\x02profile\n\x03')
  expect(heardText()).toMatch(/###ERROR/)
})

it('gives the whole link to its command line after "#", until it restarts', async () => {
  const { board, type, ask, heardText, wire } = await wiredBoard({ reboot: 'keep' })
  type('#')
  expect(heardText()).toMatch(/^\r\n.*CLI.*\r\n# $/)
  board.receive(frame(50))
  // A reply to the request would have ">" in its header; an echo of the request has only "<".
  expect(heardText()).not.toContain('>')
  // The bytes of the request are now part of the typed line. Nine deletions are more than its six
  // bytes, so the next command starts on an empty line.
  type('\x7f'.repeat(9))
  heardText()
  type('profilx\x7fe\r')
  // Deleting is echoed as back, blank, back, which wipes the x before the e is typed.
  expect(heardText()).toBe('profilx\b \be\r\nprofile 0\r\n# ')
  type('exit\n')
  expect(heardText()).toBe('exit\r\nRebooting\r\n')
  // The restart ends the command line and messages are answered again, over a wire that never
  // closed.
  vi.advanceTimersByTime(1220)
  expect(ask(50)).toEqual([9])
  expect(wire.closed).toBe(0)
})

it('packs with the codes that the application unpacks', () => {
  expect(hex(pack(Uint8Array.of(0, 1, 2)))).toBe('ec80')
  // The codes have 5, 5, 5, 11 and 12 bits, 38 together; the two bits that fill up the last byte
  // are cut off before comparing.
  const lastCodes = '10001' + '10000' + '01111' + '00000000001' + '000000000001'
  const bits = [...pack(Uint8Array.of(3, 4, 80, 254, 249))].map((byte) =>
    byte.toString(2).padStart(8, '0'),
  )
  expect(bits.join('').slice(0, 38)).toBe(lastCodes)
})

it('gives its flight log block by block, rightly and wrongly, and erases it', async () => {
  const flash = Uint8Array.from({ length: 5000 }, (_, i) => i)
  const { board, ask } = await wiredBoard({ flash, packsFlash: false })
  const read = (address: number) => {
    // The address goes low byte first, then the wanted length 16 * 256 = 4096, then whether the
    // application can unpack.
    const reply = ask(71, address & 255, address >> 8, 0, 0, 0, 16, 1) ?? []
    return { head: reply.slice(0, 7), data: reply.slice(7) }
  }
  const last = [...flash.subarray(4096)]
  // Only 5000 - 4096 = 904 bytes are left, told as 136 + 3 * 256. The 0 behind them means not
  // packed.
  expect(read(4096)).toEqual({ head: [0, 16, 0, 0, 136, 3, 0], data: last })
  expect(read(5000)).toEqual({ head: [136, 19, 0, 0, 0, 0, 0], data: [] })

  // Each fault alters one part of the head: the address, the kind of packing, or the length, which
  // becomes 452 or 1004 where 904 is right.
  for (const [block, head] of [
    ['elsewhere', [0, 32, 0, 0, 136, 3, 0]],
    ['unknown', [0, 16, 0, 0, 136, 3, 9]],
    ['short', [0, 16, 0, 0, 196, 1, 0]],
    ['oversized', [0, 16, 0, 0, 236, 3, 0]],
  ] as const) {
    board.faults.flash = { block }
    expect(read(4096).head, block).toEqual(head)
  }

  expect(ask(70)?.slice(0, 1)).toEqual([3])
  ask(72)
  // The first byte changes from 3 to 2 while the chip erases, and an application has to ask until
  // it is 3 again.
  expect(ask(70)?.[0]).toBe(2)
  vi.advanceTimersByTime(1000)
  expect(ask(70)).toEqual([3, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0])
})

it('packs a block only when it becomes smaller, and only for who can unpack it', async () => {
  const flash = Uint8Array.from({ length: 200 }, (_, i) => (i < 100 ? 0 : 249))
  const { ask } = await wiredBoard({ flash })
  const read = (from: number, canUnpack: number) => ask(71, from, 0, 0, 0, 100, 0, canUnpack)
  // Each of the 100 zeros packs into 2 bits, so 25 bytes, and 2 more tell the unpacked length: 27.
  expect(read(0, 1)?.slice(4, 10)).toEqual([27, 0, 1, 100, 0, 255])
  expect(read(0, 0)?.slice(4, 8)).toEqual([100, 0, 0, 0])
  // 249 has a code of 12 bits, so 100 of them would grow to 150 bytes and are sent as they are.
  expect(read(100, 1)?.slice(4, 8)).toEqual([100, 0, 0, 249])
})
