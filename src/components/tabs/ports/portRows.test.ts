/*
 * Checks how a port's function list turns into table choices and back, and which choices a board
 * gets offered. Most row tests take the same road: `readRow` makes a row, `chooseFunction` changes
 * it and `writeRow` gives the port to be sent. The tests of the offers put an API version or build
 * options into the shared store first, since `functionItems` and `portColumns` read them from the
 * board.
 */
import '@/shell/storeRoot'
import { expect, it } from 'vitest'
import { FeatureSet } from '@/msp/board/featureSet'
import type { FeatureName } from '@/msp/board/featureSet'
import { useFlightControllerStore } from '@/msp/board/flightController'
import type { SerialPortFunction } from '@/msp/board/serialPorts'
import { portColumns } from './portColumns'
import { functionItems } from './portFunctions'
import { chooseFunction, followPorts, readRow, writeRow } from './portRows'

/**
 * Identifier 1 keeps this from being the USB port, which `readRow` knows by the number 20.
 */
const port = (...functions: SerialPortFunction[]) => ({
  identifier: 1,
  functions,
  msp_baudrate: '115200',
  gps_baudrate: 'AUTO',
  telemetry_baudrate: 'AUTO',
  blackbox_baudrate: 'AUTO',
})

it('takes functions that the table does not show only from a port that gets another use', () => {
  const before = port('GPS', 'TELEMETRY_LTM', 'GIMBAL')
  const row = readRow(before)
  expect(row).toMatchObject({ telemetry: 'TELEMETRY_LTM', sensor: 'GPS', peripheral: '' })
  const speeds = { gps_baudrate: '57600', blackbox_baudrate: '115200' }
  // A new speed alone leaves the choices equal to those read from `functions`, so the whole old
  // list is kept, GIMBAL included. The two speeds differ from `before` because `writeRow` replaces
  // AUTO with a fixed rate.
  expect(writeRow({ ...row, msp_baudrate: '9600' })).toEqual({
    ...before,
    ...speeds,
    msp_baudrate: '9600',
  })
  const changed = chooseFunction(row, 'telemetry', '')
  expect(writeRow(changed)).toEqual({ ...port('GPS'), ...speeds })
  // `chooseFunction` leaves `row.functions` alone, so going back to the first choice matches it
  // again and brings GIMBAL back.
  expect(writeRow(chooseFunction(changed, 'telemetry', 'TELEMETRY_LTM')).functions).toContain(
    'GIMBAL',
  )
})

it.each([
  { on: port('MSP', 'TELEMETRY_LTM'), choice: 'TBS_SMARTAUDIO', result: ['TBS_SMARTAUDIO'] },
  { on: port('MSP', 'TELEMETRY_LTM'), choice: 'BLACKBOX', result: ['MSP', 'BLACKBOX'] },
  { on: port('TELEMETRY_LTM'), choice: 'BLACKBOX', result: ['BLACKBOX'] },
  { on: port('GPS'), choice: 'VTX_MSP', result: ['MSP', 'GPS', 'VTX_MSP'] },
] as const)('the peripheral $choice leaves $result', ({ on, choice, result }) => {
  // The order counts here: `chosenFunctions` puts MSP first, then the receiver, telemetry, sensor
  // and peripheral.
  expect(writeRow(chooseFunction(readRow(on), 'peripheral', choice)).functions).toEqual(result)
})

// An empty choice finds no function, so `chooseFunction` returns early and neither BLACKBOX nor
// MSP is displaced.
it.each([
  { on: port('MSP', 'VTX_MSP'), choice: 'TELEMETRY_SMARTPORT', result: ['TELEMETRY_SMARTPORT'] },
  { on: port('MSP', 'BLACKBOX'), choice: 'TELEMETRY_LTM', result: ['MSP', 'TELEMETRY_LTM'] },
  { on: port('MSP', 'BLACKBOX'), choice: '', result: ['MSP', 'BLACKBOX'] },
] as const)('the telemetry "$choice" leaves $result', ({ on, choice, result }) => {
  expect(writeRow(chooseFunction(readRow(on), 'telemetry', choice)).functions).toEqual(result)
})

const followed: FeatureName[] = ['RX_SERIAL', 'ESC_SENSOR', 'TELEMETRY', 'GPS']
// In the second case nothing uses the receiver or the ESC sensor, so both go off. TELEMETRY and
// GPS are only ever switched on by `followPorts`, and OSD is none of its business.
it.each<{ used: SerialPortFunction[]; before: FeatureName[]; after: FeatureName[] }>([
  { used: ['RX_SERIAL', 'ESC_SENSOR', 'TELEMETRY_LTM', 'GPS'], before: [], after: followed },
  { used: ['BLACKBOX'], before: [...followed, 'OSD'], after: ['TELEMETRY', 'GPS', 'OSD'] },
])('with $used on the ports, $before become $after', ({ used, before, after }) => {
  const enabled = (names: FeatureName[]) => {
    const features = new FeatureSet({ apiVersion: '1.47.0', buildOptions: [] })
    for (const name of names) features.enable(name)
    return features
  }
  const features = enabled(before)
  followPorts(features, [port(), port(...used)])
  expect(features.peekMask()).toBe(enabled(after).peekMask())
})

it.each([
  { api: '1.44.0', gps: '115200', hasVtxMsp: false },
  { api: '1.46.0', gps: '115200', hasVtxMsp: true },
  { api: '1.47.0', gps: '230400', hasVtxMsp: true },
])('offers what API $api knows', ({ api, gps, hasVtxMsp }) => {
  const board = useFlightControllerStore()
  board.config.apiVersion = api
  const sensorColumn = portColumns(board).find(({ field }) => field === 'sensor')
  expect(sensorColumn?.speed?.rates.at(-1)).toBe(gps)
  const peripherals = functionItems(board, 'peripheral', false)
  expect(peripherals.some(({ value }) => value === 'VTX_MSP')).toBe(hasVtxMsp)
})

it('offers no function that the firmware lacks, and none that takes MSP from the USB port', () => {
  const board = useFlightControllerStore()
  Object.assign(board.config, { apiVersion: '1.47.0', buildOptions: ['USE_TELEMETRY_SMARTPORT'] })
  const offered = (isUsb: boolean) =>
    functionItems(board, 'telemetry', isUsb).filter(
      (item) => !('disabled' in item && item.disabled),
    )
  // The empty choice stays first because only the functions after it are sorted.
  expect(offered(false).map(({ value }) => value)).toEqual(['', 'TELEMETRY_SMARTPORT'])
  // SMARTPORT has no `msp` entry, so it cannot share the USB port.
  expect(offered(true).map(({ value }) => value)).toEqual([''])
})
