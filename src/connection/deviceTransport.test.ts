/*
 * Takes a DeviceTransport from closed to open and back without hardware, and checks the order in
 * which things happen. ScriptedLink notes its steps and events in one list; a test sets takeReader
 * or passOn to stall, fail or interrupt an open or a write, then compares what news gives. Since
 * news empties the list, tests also call it to drop the notes of their setup.
 */
import { expect, it, vi } from 'vitest'
import { expectErrors } from '../../test/console'
import { DeviceTransport } from './deviceTransport'
import type { Link } from './link'

// Nobody waits: time goes on as soon as nothing else is left to do.
vi.useFakeTimers().setTimerTickMode('nextTimerAsync')

/** A link made of a port and, in it, a reader. It notes what happens. */
class ScriptedLink extends DeviceTransport {
  readonly logHead = '[TEST]'
  notes: string[] = []
  takeReader: () => unknown = () => {}
  passOn: (text: string) => unknown = () => {}

  constructor() {
    super()
    this.on('connect', (opened) => this.notes.push(`connect ${opened}`))
    this.on('disconnect', (clean) => this.notes.push(`disconnect ${clean}`))
  }

  /**
   * The port is registered for closing before the reader is taken, so a failure or a close in
   * between still finds it. A reader that comes after the close is registered all the same, and is
   * then undone late.
   */
  protected async open(link: Link) {
    link.whenClosed(() => this.notes.push('port closed'))
    await this.takeReader()
    link.whenClosed(() => this.notes.push('reader closed'))
    return true
  }

  protected async write(bytes: Uint8Array) {
    const text = new TextDecoder().decode(bytes)
    this.notes.push(`${text} begun`)
    await this.passOn(text)
    this.notes.push(`${text} written`)
  }

  start = () => this.connect('path', { baudRate: 9600 })
  say = (text: string) => this.send(new TextEncoder().encode(text))
  /** What happened since the last look. */
  news = () => this.notes.splice(0)
}

it('undoes an open during which a close came, and opens the next time', async () => {
  const link = new ScriptedLink()
  // The close comes from inside open, before connected is set: the port is undone first and the
  // reader once it is registered, hence the order below.
  link.takeReader = () => link.disconnect()
  expect(await link.start()).toBe(false)
  expect(link.news()).toEqual(['port closed', 'reader closed', 'connect false'])
  link.takeReader = () => {}
  expect(await link.start()).toBe(true)
  expect(link).toMatchObject({ connected: true, connectionId: 'path', bitrate: 9600 })
})

/** An attempt that hangs is given up. `answer` has it succeed after all. */
async function giveUp() {
  const link = new ScriptedLink()
  let answer = () => {}
  const hanging = vi.fn(() => new Promise<void>((resolve) => (answer = resolve)))
  link.takeReader = hanging
  const givenUp = link.start()
  // connect waits for earlier closes before it calls open, so the attempt does not hang yet when
  // start returns.
  await vi.waitFor(() => expect(hanging).toHaveBeenCalled())
  await link.disconnect()
  link.takeReader = () => {}
  return { link, givenUp, answer: () => answer() }
}

it('does not make the next attempt wait for one that was given up', async () => {
  const { link, givenUp, answer } = await giveUp()
  expect(await link.start()).toBe(true)
  link.news()
  answer()
  expect(await givenUp).toBe(false)
  // The late reader is undone on its own link, and no connect false follows, since a newer link is
  // in place.
  expect(link.news()).toEqual(['reader closed'])
  expect(link.connected).toBe(true)
})

it('opens after the last close, even if an attempt from before ends meanwhile', async () => {
  const { link, givenUp, answer } = await giveUp()
  await link.start()
  const closing = link.disconnect()
  // The old attempt now adds its own close to the wait. If that replaced the wait for the running
  // close, the next start would open too early, and the end of that close would reset it.
  answer()
  await givenUp
  expect(await link.start()).toBe(true)
  await closing
  expect(link.connected).toBe(true)
})

it('leaves nothing open when a later step fails', async () => {
  expectErrors(/Error connecting: .*busy/)
  const link = new ScriptedLink()
  link.takeReader = () => Promise.reject(new Error('busy'))
  expect(await link.start()).toBe(false)
  expect(link.news()).toEqual(['port closed', 'connect false'])
})

it('opens once, however often it is asked, and closes once', async () => {
  const link = new ScriptedLink()
  // The second call finds a link that is still opening and gives connected as it is, false,
  // without opening again.
  expect(await Promise.all([link.start(), link.start()])).toEqual([true, false])
  expect(await link.start()).toBe(true)
  expect(link.news()).toEqual(['connect true'])
  const closing = link.disconnect()
  expect(await link.disconnect()).toBe(true)
  // Not before the end of the first: it would be taken for the end of a link opened meanwhile.
  expect(link.notes).toContain('disconnect true')
  expect([await closing, await link.disconnect()]).toEqual([true, true])
  expect(link.news()).toEqual(['reader closed', 'port closed', 'disconnect true'])
  expect(link).toMatchObject({ connected: false, connectionId: false, bitrate: 0 })
})

it('waits for a close before it opens again', async () => {
  const link = new ScriptedLink()
  await link.start()
  void link.disconnect()
  await link.start()
  expect(link.news().slice(-2)).toEqual(['disconnect true', 'connect true'])
})

it('goes on after a second without a port that hangs as it closes', async () => {
  expectErrors(/A step of the close hangs/)
  const link = new ScriptedLink()
  link.takeReader = () => {}
  await link.start()
  // Registered last, this step that never ends comes first in the close; the reader and the port
  // still follow once the wait for it is over.
  link['link']?.whenClosed(() => new Promise(() => {}))
  const closed = link.disconnect()
  const next = link.start()
  expect([await closed, await next]).toEqual([false, true])
  expect(link.news()).toEqual([
    'connect true',
    'reader closed',
    'port closed',
    'disconnect false',
    'connect true',
  ])
})

it('writes in order, one after the other, and what came before a close as well', async () => {
  const link = new ScriptedLink()
  await link.start()
  link.news()
  link.passOn = () => new Promise((resolve) => setTimeout(resolve, 5))
  const sent = [link.say('first'), link.say('exit')]
  // The two writes take 5 ms each, 10 together, and the close waits 50 before it touches the link,
  // so they get out.
  void link.disconnect()
  expect(await Promise.all(sent)).toEqual([{ bytesSent: 5 }, { bytesSent: 4 }])
  expect(link.news()).toEqual(['first begun', 'first written', 'exit begun', 'exit written'])
  expect(await link.say('late')).toMatchObject({ bytesSent: 0 })
})

it('writes first what is urgent, but in its own order', async () => {
  const link = new ScriptedLink()
  await link.start()
  link.news()
  link.passOn = () => new Promise((resolve) => setTimeout(resolve, 5))
  const urge = (text: string) => link.send(new TextEncoder().encode(text), true)
  const poll = link.say('poll')
  await new Promise((begun) => setTimeout(begun))
  // The queue grows from [other] to [spin, other], [spin, other, last] and [spin, stop, other,
  // last]; poll has already left it.
  await Promise.all([poll, link.say('other'), urge('spin'), link.say('last'), urge('stop')])
  const begun = link.news().filter((note) => note.endsWith('begun'))
  expect(begun.map((note) => note.split(' ')[0])).toEqual(['poll', 'spin', 'stop', 'other', 'last'])
})

it('writes at once what a page that is going away still has to say, and nothing older after it', async () => {
  const link = new ScriptedLink()
  await link.start()
  link.news()
  link.passOn = () => new Promise((resolve) => setTimeout(resolve, 5))
  const poll = link.say('poll')
  await new Promise((begun) => setTimeout(begun))
  const spin = link.send(new TextEncoder().encode('spin'), true)
  link.hurry(new TextEncoder().encode('stop'))
  // Read without waiting: hurry goes past the queue and calls write directly, while poll is still
  // under way.
  expect(link.news()).toEqual(['poll begun', 'stop begun'])
  await Promise.all([poll, spin])
  // The waiting spin has had its bytes replaced by those of stop, so its turn writes stop once
  // more and its promise still ends.
  expect(link.news()).not.toContain('spin begun')
})

it('never brings bytes meant for one link to the next', async () => {
  expectErrors(/Error sending data: .* closed/)
  const link = new ScriptedLink()
  await link.start()
  let release = () => {}
  link.passOn = () => new Promise<void>((resolve) => (release = resolve))
  void link.say('stuck')
  const stale = link.say('stale')
  await link.disconnect()
  await link.start()
  link.news()

  link.passOn = () => {}
  expect(await link.say('fresh')).toEqual({ bytesSent: 5 })
  release()
  expect(await stale).toMatchObject({ bytesSent: 0 })
  // The write of stuck had begun and may finish, but its bytes do not count for the new link;
  // stale finds its link closed and is not written.
  expect(link.news()).toEqual(['fresh begun', 'fresh written', 'stuck written'])
  expect(link.bytesSent).toBe(5)
})
