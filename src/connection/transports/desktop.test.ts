// @vitest-environment jsdom
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { expectErrors } from '../../../test/console'
import { follow } from '../../../test/linkEvents'
import { DesktopBle } from './desktopBle'
import { DesktopSerial } from './desktopSerial'
import { DesktopTcp } from './desktopTcp'

/** The desktop shell: answers commands from a table, and notes those that change something. */
class ScriptedShell {
  answers: Record<string, unknown> = {}
  calls: [command: string, values?: unknown][] = []
  private readonly listeners = new Map<string, (payload: unknown) => void>()

  /**
   * The plugin prefix is cut off so that tests can use bare names. Listing ports is answered but
   * not noted, as it changes nothing. An answer that is a function is called with the values,
   * which lets a test reject or delay; a command without an answer gives undefined.
   */
  invoke = async (command: string, values?: unknown) => {
    const name = command.replace('plugin:serialplugin|', '')
    if (name !== 'available_ports') this.calls.push(values ? [name, values] : [name])
    const answer = this.answers[name]
    return typeof answer === 'function' ? answer(values) : answer
  }
  /**
   * Holds one handler for an event name: a later listen replaces the earlier one, and the returned
   * function removes whichever is there.
   */
  listen = async (event: string, handler: (payload: unknown) => void) => {
    this.listeners.set(event, handler)
    return () => this.listeners.delete(event)
  }
  /**
   * The handler itself serves as the channel, so it can be found among the noted values and called
   * directly.
   */
  channel = (handler: unknown) => handler
  tell = (event: string, payload?: unknown) => this.listeners.get(event)?.(payload)

  /** Sends a message through the channel that a command was given. */
  send(command: string, message: unknown) {
    // Takes the latest call, so after a watch is restarted the message goes to the new channel.
    const [, values] = this.calls.findLast(([name]) => name === command) ?? []
    ;(values as { channel: (message: unknown) => void }).channel(message)
  }
  /**
   * Empties the log as it reads, so the next look at it shows just what came since.
   */
  commands = () => this.calls.splice(0).map(([name]) => name)
}

let shell: ScriptedShell
let events: unknown[]

beforeEach(() => {
  shell = new ScriptedShell()
  events = []
  // Has to be in place before a transport is made, because the serial one calls the shell from its
  // constructor.
  vi.stubGlobal('dravolinexDesktop', shell)
})
afterEach(() => vi.useRealTimers())

const options = { baudRate: 115200 }
/**
 * The ids are decimal strings here, and 1155 is 0x483 in decimal.
 */
const stm = { vid: '1155', pid: '22336', serial_number: 'A' }

async function startSerial() {
  Object.assign(shell.answers, { available_ports: { ttyA: stm }, watch_ports: 1, watch: 2 })
  const link = follow(new DesktopSerial(), events)
  // The first noted call is watch_ports, which the constructor sends after its list load. Seeing
  // it means that the list is filled.
  await vi.waitFor(() => expect(shell.calls).toHaveLength(1))
  return link
}

it('lists the serial ports that may be boards, and follows them', async () => {
  const link = await startSerial()
  // ttyB is dropped because a hexadecimal string is not parsed, though 0x483 would be the right
  // number, and ttyC because its product is not in the table.
  shell.answers.available_ports = {
    ttyB: { ...stm, vid: '0x483' },
    ttyC: { ...stm, pid: 1 },
    ttyA: stm,
  }
  expect(await link.getDevices()).toEqual([
    {
      path: 'ttyA',
      displayName: 'Dravolinex STM Electronics',
      vendorId: 1155,
      productId: 22336,
      serialNumber: 'A',
    },
  ])
  // The snapshot replaces the whole list, so ttyA leaves and ttyD comes. The later ttyB has no ids
  // and must cause no event.
  shell.send('watch_ports', { kind: 'snapshot', ports: { ttyD: stm } })
  shell.send('watch_ports', { kind: 'added', path: 'ttyA', info: stm })
  shell.send('watch_ports', { kind: 'added', path: 'ttyB', info: {} })
  shell.send('watch_ports', { kind: 'removed', path: 'ttyD' })
  expect(events).toEqual([
    ['removedDevice', 'ttyA'],
    ['addedDevice', 'ttyD'],
    ['addedDevice', 'ttyA'],
    ['removedDevice', 'ttyD'],
  ])
})

it('opens a serial port, carries bytes, and closes when the port goes', async () => {
  expectErrors(/Error sending data: os error 32/)
  const link = await startSerial()
  await link.connect('ttyA', { ...options, parityBit: 'even' })
  // toEqual ignores undefined properties, so the settings that were not given may be passed along
  // as undefined.
  expect(shell.calls.find(([name]) => name === 'open')?.[1]).toEqual({
    path: 'ttyA',
    baudRate: 115200,
    parity: 'even',
  })
  // The port list watch has to stop before the port opens, and the data watch starts after it.
  // Reading the log here also clears it for the checks below.
  expect(shell.commands()).toEqual(['watch_ports', 'unwatch_ports', 'open', 'watch'])
  // Connecting again to the port that is open must send nothing to the shell and cause no second
  // connect event.
  await link.connect('ttyA', options)

  expect(await link.send(Uint8Array.of(1, 2))).toEqual({ bytesSent: 2 })
  expect(shell.calls).toEqual([['write_binary', { path: 'ttyA', value: [1, 2] }]])
  // Rejects with a bare string instead of an Error, and with a text that counts as the port being
  // gone, so the failed write also ends the link.
  shell.answers.write_binary = () => Promise.reject('os error 32')
  expect(await link.send(Uint8Array.of(1))).toMatchObject({ bytesSent: 0 })
  await vi.waitFor(() => expect(link.connectionId).toBe(false))
  // The two writes are skipped. What remains is the undoing of the open steps in reverse order,
  // ending with a new watch of the port list.
  expect(shell.commands().slice(2)).toEqual(['unwatch', 'close', 'watch_ports'])
  expect(events).toEqual([
    ['connect', true],
    ['disconnect', true],
  ])
})

it('hears what a serial port says, and when it goes', async () => {
  expectErrors(/ttyA was disconnected: unplugged/)
  const link = await startSerial()
  await link.connect('ttyA', options)
  shell.send('watch', { kind: 'data', data: [36, 77] })
  // A read error is merely logged: it adds no event and leaves the link open for the disconnect
  // after it.
  shell.send('watch', { kind: 'error', message: 'once' })
  shell.send('watch', { kind: 'disconnect', reason: 'unplugged' })
  await vi.waitFor(() => expect(events).toHaveLength(3))
  expect(events).toEqual([
    ['connect', true],
    [36, 77],
    ['disconnect', true],
  ])
})

it('repeats a write once when the port was locked', async () => {
  expectErrors(/Error sending data: lock timeout/)
  const link = await startSerial()
  await link.connect('ttyA', options)
  // The first write fails and its repeat succeeds. The capital L shows that the case of the
  // message does not matter.
  const write = vi.fn().mockRejectedValueOnce({ message: 'Lock timeout' }).mockResolvedValueOnce(1)
  shell.answers.write_binary = write
  expect(await link.send(Uint8Array.of(1))).toEqual({ bytesSent: 1 })
  write.mockRejectedValue('lock timeout')
  expect(await link.send(Uint8Array.of(1))).toMatchObject({ bytesSent: 0 })
  // Two calls for each of the two sends: a repeat that fails is not repeated again. A lock timeout
  // does not count as a lost port, so the link stays open.
  expect(write).toHaveBeenCalledTimes(4)
  expect(link.connected).toBe(true)
})

// A missing port is noticed before the list watch is stopped, so no further command is sent. When
// the data watch fails, the port is open already and has to be closed, and the list watch has to
// start again.
it.each([
  ['is missing', 'available_ports', {}, ['watch_ports']],
  [
    'cannot be watched',
    'watch',
    () => Promise.reject(new Error('no')),
    ['watch_ports', 'unwatch_ports', 'open', 'watch', 'close', 'watch_ports'],
  ],
])('leaves no port open that %s', async (_, command, answer, commands) => {
  expectErrors(/Error connecting/)
  const link = await startSerial()
  shell.answers[command] = answer
  expect(await link.connect('ttyA', options)).toBe(false)
  expect(shell.commands()).toEqual(commands)
  expect(events).toEqual([['connect', false]])
})

it('finds bridges in the network, but not while a link is open', async () => {
  vi.useFakeTimers()
  const bridge = (name: string, ...addresses: string[]) => ({ name, addresses, port: 5760 })
  // Bob is listed under the first of his addresses. The bridge without an address cannot be
  // reached and is left out.
  shell.answers.mdns_browse = [bridge('Bob', 'fe80::2', '10.0.0.5'), bridge('mute')]
  const link = follow(new DesktopTcp(), events)
  await vi.advanceTimersByTimeAsync(2000)
  expect(link.devices).toMatchObject([{ path: 'tcp://[fe80::2]:5760', displayName: 'Bob' }])
  await link.connect('tcp://[fe80::2]:5760', options)
  // The empty answer would remove Bob, but no browse takes place while the link is open, so no
  // removal is heard until it has closed.
  shell.answers.mdns_browse = []
  await vi.advanceTimersByTimeAsync(4000)
  expect(events).toEqual([
    ['addedDevice', 'tcp://[fe80::2]:5760'],
    ['connect', 'tcp://[fe80::2]:5760'],
  ])
  shell.tell('tcp-closed')
  await vi.advanceTimersByTimeAsync(4000)
  expect(events.slice(2)).toEqual([
    ['disconnect', true],
    ['removedDevice', 'tcp://[fe80::2]:5760'],
  ])
})

it('speaks TCP through the shell', async () => {
  expectErrors(/Error disconnecting: .*stuck/)
  const link = follow(new DesktopTcp(), events)
  await link.connect('192.168.4.1', options)
  shell.tell('tcp-data', [36])
  await link.send(Uint8Array.of(1))
  expect(link).toMatchObject({ bytesReceived: 1, bytesSent: 1, bitrate: 0 })
  // Even when the shell fails to disconnect, the link lets go: the byte 37 sent afterwards must
  // not arrive, and the event carries false.
  shell.answers.tcp_disconnect = () => Promise.reject(new Error('stuck'))
  expect(await link.disconnect()).toBe(false)
  shell.tell('tcp-data', [37])
  expect(shell.calls).toEqual([
    ['tcp_connect', { ip: '192.168.4.1', port: 5761 }],
    ['tcp_send', { data: [1] }],
    ['tcp_disconnect'],
  ])
  expect(events).toEqual([['connect', 'tcp://192.168.4.1:5761'], [36], ['disconnect', false]])
})

it('speaks to a Bluetooth module through the shell, also to one that no scan has found', async () => {
  // No scan has run, so the id X comes from the path alone. The service id in the answer picks the
  // module's entry from the device table.
  shell.answers.ble_connect = { serviceUuid: '0000ffe0-0000-1000-8000-00805f9b34fb' }
  const link = follow(new DesktopBle(), events)
  await link.connect('bluetooth_X', options)
  shell.tell('ble-data', [36])
  await link.send(Uint8Array.of(1))
  expect(link.shouldBypassCrc(0xff, 1)).toBe(true)
  shell.tell('ble-disconnected')
  await vi.waitFor(() => expect(events).toEqual([['connect', true], [36], ['disconnect', true]]))
  expect(shell.calls).toEqual([
    ['ble_connect', { id: 'X', devices: expect.objectContaining({ length: 9 }) }],
    ['ble_send', { data: [1] }],
    ['ble_disconnect'],
  ])
})

it('hears nothing more of the link before', async () => {
  const link = await startSerial()
  await link.connect('ttyA', options)
  // Keeps the channel of the first link, to speak through it after a second link to the same port
  // has opened.
  const [, old] = shell.calls.findLast(([name]) => name === 'watch') ?? []
  const { channel } = old as { channel: (message: unknown) => void }
  await link.disconnect()
  await link.connect('ttyA', options)
  events.length = 0
  channel({ kind: 'data', data: [36] })
  channel({ kind: 'disconnect', reason: 'closed' })
  expect(link.connected).toBe(true)
  expect(events).toEqual([])
})

it('keeps an open link when an attempt before it succeeds late', async () => {
  const link = follow(new DesktopTcp(), events)
  // Holds back the answer to the first attempt until the test calls succeed.
  let succeed: (answer: boolean) => void = () => {}
  shell.answers.tcp_connect = () => new Promise((resolve) => (succeed = resolve))
  const givenUp = link.connect('tcp://a', options)
  await vi.waitFor(() => expect(shell.commands()).toContain('tcp_connect'))
  await link.disconnect()
  shell.answers.tcp_connect = true
  await link.connect('tcp://b', options)
  succeed(true)
  await givenUp
  // tcp_disconnect names no connection, so sending it for the late first attempt would cut the
  // second link, which is in use.
  expect(shell.commands()).not.toContain('tcp_disconnect')
})
