/*
 * Runs the port choice of a feature against a simulated board, from loading through choosing to
 * writing, and checks both its state and the commands that reach the board. Most tests empty or
 * filter the command log after loading, so that only the writes count. Faults set on the board
 * make answers late or wrong, to show which choices survive and what is sent again. The last two
 * tests turn to the port claims, which are shared by a connection and refreshed after a port is
 * written.
 */
import '@/shell/storeRoot'
import { expect, it, onTestFinished, vi } from 'vitest'
import { connectMsp } from '../../../../test/board/connectMsp'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { loadPortClaims } from '@/msp/cli/portClaims'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { i18n } from '@/shell/i18n'
import { useFeaturePort } from './featurePort'

i18n.addResources({
  portsPortNone: 'None',
  portsPortFree: 'free',
  portsPortInactive: 'inactive',
  portsClaimMsp: 'MSP',
  portsClaimRx: 'Receiver',
  portsClaimGps: 'GPS',
  portsClaimVtx: 'VTX',
  portsClaimEscSensor: 'ESC',
  portsClaimTelemetry: 'Telemetry',
  portsClaimBlackbox: 'Log',
})
/**
 * Keeps the output quiet, and lets a later test count the warnings.
 */
const warn = vi.spyOn(console, 'warn').mockReturnValue()

/**
 * The speeds for GPS are given here; telemetry names only its settings, so its lists come from
 * what the board allows.
 */
const gpsSettings = { setting: 'gps_uart', baud: { setting: 'gps_baud', rates: ['9600'] } }
const telemetrySettings = {
  setting: 'telemetry_1_uart',
  baud: { setting: 'telemetry_1_baud' },
  protocol: { setting: 'telemetry_1_protocol' },
}

const labels = (options: { label: string }[]) => options.map(({ label }) => label)

it('offers the ports with what uses them, and the speeds and protocols', async () => {
  await connectMsp({ api: '1.49' })
  const gps = useFeaturePort(gpsSettings)
  await gps.load()
  expect(labels(gps.options)).toEqual([
    'None',
    'USB VCP (MSP)',
    'UART1 (Receiver)',
    'UART2 (GPS)',
    'UART3 (VTX)',
    'UART4 (ESC, Telemetry 1)',
    'UART6 (Log)',
    'SOFTSERIAL1 (inactive)',
    'SOFTSERIAL2 (inactive)',
  ])
  expect(gps).toMatchObject({ available: true, writable: true, changed: false })
  expect([gps.selectedIdentifier, gps.selectedBaud]).toEqual([1, '57600'])
  // 57600 is not among the given rates, but the board uses it, so it is offered as well.
  expect(labels(gps.baudOptions)).toEqual(['9600', '57600'])

  const telemetry = useFeaturePort(telemetrySettings)
  await telemetry.load()
  expect(telemetry.selectedProtocol).toBe('LTM')
  expect(labels(telemetry.protocolOptions)).toContain('MAVLINK')
  expect(labels(telemetry.baudOptions)).toContain('460800')
})

it('shows a port that the board does not list, and which ones are free', async () => {
  const board = await connectMsp({ api: '1.49' })
  // UART0 is not among the ports in the board's serial configuration. It is offered only because
  // it is the selected one, hence last and without a note on its use.
  board.firmware.commands.get = () => ['gps_uart = UART0']
  board.firmware.commands.peripherals = () => ['serial VCP: msp*', 'serial UART1:']
  board.store.config.targetCapabilities = 0
  const gps = useFeaturePort({ setting: 'gps_uart' })
  await gps.load()
  expect(gps.selectedIdentifier).toBe(50)
  expect(labels(gps.options)).toEqual([
    'None',
    'USB VCP (MSP)',
    ...['UART1', 'UART2', 'UART3', 'UART4', 'UART6'].map((port) => `${port} (free)`),
    'UART0',
  ])
})

it('writes what has changed, and reads then what uses the ports', async () => {
  const { commands } = await connectMsp({ api: '1.49' })
  const telemetry = useFeaturePort(telemetrySettings)
  await telemetry.load()
  commands.length = 0
  await telemetry.write()
  expect(commands).toEqual([])

  telemetry.selectedBaud = '115200'
  telemetry.selectedIdentifier = -1
  telemetry.selectedProtocol = 'MAVLINK'
  await telemetry.write()
  // The order is that of `write`, not of the choices above: protocol, port, speed. A written port
  // has the claims read again at once, before the speed, which is why UART4 no longer shows
  // Telemetry 1 below.
  expect(commands).toEqual([
    'set telemetry_1_protocol = MAVLINK',
    'set telemetry_1_uart = NONE',
    'peripherals',
    'set telemetry_1_baud = 115200',
  ])
  expect(telemetry.changed).toBe(false)
  expect(labels(telemetry.options)).toContain('UART4 (ESC)')
})

it('stops at the first value that the board refuses, and keeps the choices', async () => {
  const { commands } = await connectMsp({ api: '1.49' })
  const telemetry = useFeaturePort(telemetrySettings)
  await telemetry.load()
  telemetry.selectedProtocol = 'MAVLINK'
  telemetry.selectedIdentifier = 79 // which this board lacks
  telemetry.selectedBaud = '9600'
  await expect(telemetry.write()).rejects.toThrow('###ERROR')
  commands.length = 0
  await expect(telemetry.write()).rejects.toThrow('###ERROR')
  // The first try got the protocol through, which now counts as loaded and is not sent again. The
  // port is still unwritten, so it is tried anew, and its refusal keeps the speed from being sent.
  expect(commands).toEqual(['set telemetry_1_uart = PIOUART9'])
  expect([telemetry.selectedIdentifier, telemetry.selectedBaud]).toEqual([79, '9600'])
})

it('takes back a port that the board has taken without an answer', async () => {
  const board = await connectMsp({ api: '1.49' })
  const receiver = useFeaturePort({ setting: 'rx_uart' })
  await receiver.load()
  // Only after loading, which needs the real clock.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  board.faults.cliLate = { ms: 9000 }
  receiver.selectedIdentifier = 2
  // The expectation is attached before the clock moves; otherwise the rejection would come while
  // nobody handles it.
  const failure = expect(receiver.write()).rejects.toThrow('Timed out')
  await vi.advanceTimersByTimeAsync(30_000)
  await failure
  board.faults.cliLate = undefined
  // 0 is UART1, the port loaded at the start. It is written although it equals the loaded value,
  // because after the time-out the board may already have taken 2.
  receiver.selectedIdentifier = 0
  await receiver.write()
  expect(board.firmware.commands.get?.('rx_uart', board)).toContain('rx_uart = UART1')
})

it('counts a choice made while the last one is being written', async () => {
  const { commands, faults } = await connectMsp({ api: '1.49' })
  const gps = useFeaturePort(gpsSettings)
  await gps.load()
  faults.cliLate = { ms: 10 }
  gps.selectedIdentifier = 30
  const writing = gps.write()
  // Waits until the command is out but its answer is not, so that the new choice falls in between.
  // The write holds on to 30 and notes that as loaded, so 31 still counts as a change.
  await vi.waitUntil(() => commands.includes('set gps_uart = SOFT1'))
  gps.selectedIdentifier = 31
  await writing
  expect(gps.changed).toBe(true)
})

// The first board has too old an API; the second shows the port but its firmware takes no
// commands; the third is asked for a setting it does not know.
it.each([
  { api: '1.48', firmware: '2026.6.0', setting: 'gps_uart', available: false, writable: false },
  { api: '1.49', firmware: '4.5.3', setting: 'gps_uart', available: true, writable: false },
  { api: '1.49', firmware: '4.5.4', setting: 'new_uart', available: false, writable: false },
])(
  'hides or locks what the board cannot set: $setting, API $api, firmware $firmware',
  async ({ api, firmware, setting, ...expected }) => {
    const { commands } = await connectMsp({ api, firmware })
    const port = useFeaturePort({ setting })
    await port.load()
    port.selectedIdentifier = 0
    if (!expected.available) await port.write()
    expect(port).toMatchObject(expected)
    // Reading the setting is the one command allowed.
    expect(commands.filter((command) => command !== `get ${setting}`)).toEqual([])
  },
)

it('asks once for the claims of a connection, and anew after a failure', async () => {
  const board = await connectMsp({ api: '1.49' })
  const { commands } = board
  const [first, second] = await Promise.all([loadPortClaims(), loadPortClaims()])
  expect(first?.get('UART4')).toEqual(['esc_sensor', 'telemetry_1'])
  expect(second).toEqual(first)
  // Saving ports and reading them again leaves the object, and with it the claims.
  await MSP.promise(
    MspCode.MSP2_COMMON_SET_SERIAL_CONFIG,
    mspHelper.crunch(MspCode.MSP2_COMMON_SET_SERIAL_CONFIG),
  )
  await mspHelper.loadSerialConfig()
  await loadPortClaims()
  // Four calls, two of them at the same time, have led to a single command.
  expect(commands).toHaveLength(1)

  board.store.resetState()
  board.store.config.flightControllerVersion = '2026.6.0'
  board.cable.connected = false
  warn.mockClear()
  expect(await loadPortClaims()).toBeNull()
  expect(warn).toHaveBeenCalledOnce()
  board.cable.connected = true
  board.faults.cliError = { times: 1 }
  expect(await loadPortClaims()).toBeNull()
  expect(await loadPortClaims()).toBeNull()
  // One command from before the reset and one after. The call without a cable never reached the
  // board, and after the error answer the null is kept instead of asking again.
  expect(commands).toHaveLength(2)
})

it('does not keep claims that a refresh has overtaken', async () => {
  const board = await connectMsp({ api: '1.49' })
  const answers = [['serial UART1: old'], ['serial UART1: new']]
  board.firmware.commands.peripherals = () => answers.shift() ?? []
  const [old, fresh] = await Promise.all([loadPortClaims(), loadPortClaims({ refresh: true })])
  expect([old?.get('UART1'), fresh?.get('UART1')]).toEqual([['old'], ['new']])
  // The answers have run out, so a further question would give no claims. Equal claims show that
  // the refreshed ones were kept, though the older call still got its own answer.
  expect(await loadPortClaims()).toEqual(fresh)
})
