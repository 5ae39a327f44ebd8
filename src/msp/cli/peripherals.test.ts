/*
 * Checks the translation between port numbers, command line names and texts for the pilot, and the
 * parsing of the "peripherals" answer. The functions are pure apart from the labels, which take
 * their texts from `i18n`; that test therefore loads its own resources first.
 */
import { expect, it } from 'vitest'
import { i18n } from '@/shell/i18n'
import {
  claimLabel,
  inactiveReasonLabel,
  parsePeripherals,
  portAssignCommand,
  portDisplayName,
  portIdentifierByName,
  SERIAL_PORT_NAMES,
} from './peripherals'

it('names the ports as the board does', () => {
  // 10 + 1 + 2 + 1 + 16 + 10 names. Were two number ranges to overlap, the later would overwrite
  // the earlier and the map would be smaller.
  expect(SERIAL_PORT_NAMES.size).toBe(40)
  expect([0, 9, 20, 31, 40, 50, 65, 79].map(portDisplayName)).toEqual(
    // prettier-ignore
    ['UART1', 'UART10', 'USB VCP', 'SOFTSERIAL2', 'LPUART1', 'UART0', 'UART15', 'PIOUART9'],
  )
  expect(portDisplayName(99)).toBe('UART (99)')
})

// UART1 stands for both 0 and 51, so only the listed ports can decide between them; with neither
// listed the result is -1. UART0 has the single number 50 and is found without being listed.
it.each([
  { name: ' uart0', listed: [], identifier: 50 },
  { name: 'VCP', listed: [], identifier: 20 },
  { name: 'UART1', listed: [], identifier: -1 },
  { name: 'UART1', listed: [20, 51], identifier: 51 },
  { name: 'UART1', listed: [20, 0], identifier: 0 },
  { name: 'none', listed: [0], identifier: -1 },
  { name: '', listed: [99], identifier: -1 },
])('finds $name among $listed', ({ name, listed, identifier }) => {
  const ports = listed.map((identifier) => ({ identifier }))
  expect(portIdentifierByName(ports, name)).toBe(identifier)
})

it('writes the command that gives a feature its port', () => {
  expect(portAssignCommand('gps_uart', -1)).toBe('set gps_uart = NONE')
  expect(portAssignCommand('gps_uart', 30)).toBe('set gps_uart = SOFT1')
  expect(() => portAssignCommand('gps_uart', 99)).toThrow('No serial port name for identifier 99')
})

it('reads what hangs on the ports', () => {
  // Every line goes through all three parsers, and each keeps what fits its own pattern. "UART 3"
  // fails for the blank in the name, node 13 for want of brackets, and "gyro: x" because a gyro
  // needs a number.
  const answer = [
    'serial UART1: msp*, gps',
    ' serial UART2 (no pins):',
    'serial UART 3: gps',
    'can node 12: Compass (OK, OPERATIONAL) GPS, MAG',
    'can node 13: broken',
    'gyro 1: ICM42688P* on SPI 1',
    'baro: DPS310 configured, not detected',
    'mag: none',
    'gyro: x',
    '',
  ]
  // An asterisk marks what is active or enabled. `detected` is false just for the ending
  // "configured, not detected", which is why "mag: none" counts as detected.
  expect(parsePeripherals(answer)).toEqual({
    serial: [
      {
        portName: 'UART1',
        inactiveReason: null,
        claims: [
          { name: 'msp', active: true },
          { name: 'gps', active: false },
        ],
      },
      { portName: 'UART2', inactiveReason: 'no pins', claims: [] },
    ],
    canNodes: [
      {
        nodeId: 12,
        name: 'Compass',
        health: 'OK',
        mode: 'OPERATIONAL',
        sensors: ['GPS', 'MAG'],
      },
    ],
    sensors: [
      { key: 'gyro 1', hardware: 'ICM42688P', bus: 'SPI 1', detected: true, enabled: true },
      { key: 'baro', hardware: 'DPS310', bus: null, detected: false, enabled: false },
      { key: 'mag', hardware: 'none', bus: null, detected: true, enabled: false },
    ],
  })
})

it('tells what uses a port, and where to change that', () => {
  i18n.addResources({
    portsClaimTelemetry: 'Telemetry',
    portsClaimGps: 'GPS',
    portsInactiveNoPins: 'No pins',
    portsInactiveReason: 'Inactive: {{1}}',
  })
  // "telemetry_2" is split into entry and number because telemetry can have several instances;
  // "gps_2" stays as it is because GPS cannot. "constructor" would find an inherited member if the
  // table were a plain object.
  expect(['gps', 'telemetry_2', 'telemetry', 'gps_2', 'constructor'].map(claimLabel)).toEqual([
    { label: 'GPS', tab: 'gps' },
    { label: 'Telemetry 2' },
    { label: 'Telemetry' },
    { label: 'gps_2' },
    { label: 'constructor' },
  ])
  expect(['no pins', 'in use'].map(inactiveReasonLabel)).toEqual([
    { label: 'No pins' },
    { label: 'Inactive: in use' },
  ])
})
