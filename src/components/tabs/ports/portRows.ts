import type { FeatureSet } from '@/msp/board/featureSet'
import type { SerialPortFunction } from '@/msp/board/serialPorts'
import type { BoardState } from '@/msp/board/state'
import { findFunction, functionLabel } from './portFunctions'
import type { PortFunctionName, PortGroup } from './portFunctions'

/** A serial port as the pilot edits it. */

type SerialPort = BoardState['serialConfig']['ports'][number]

export function readRow(port: SerialPort) {
  const chosen = (group: PortGroup): PortFunctionName | '' =>
    port.functions.map((name) => findFunction(group, name)?.name).find(Boolean) ?? ''
  return {
    identifier: port.identifier,
    /** What the board has, also what the table does not show. */
    functions: port.functions,
    isUsb: port.identifier === 20,
    msp: port.functions.includes('MSP'),
    rxSerial: port.functions.includes('RX_SERIAL'),
    telemetry: chosen('telemetry'),
    sensor: chosen('sensor'),
    peripheral: chosen('peripheral'),
    msp_baudrate: port.msp_baudrate ?? '',
    telemetry_baudrate: port.telemetry_baudrate ?? '',
    gps_baudrate: port.gps_baudrate || 'AUTO',
    blackbox_baudrate: port.blackbox_baudrate || 'AUTO',
  }
}
export type PortRow = ReturnType<typeof readRow>

function chosenFunctions(row: PortRow): SerialPortFunction[] {
  const { msp, rxSerial, telemetry, sensor, peripheral } = row
  const functions = [msp && 'MSP', rxSerial && 'RX_SERIAL', telemetry, sensor, peripheral] as const
  return functions.filter((name) => name !== false && name !== '')
}

export function writeRow(row: PortRow): SerialPort {
  const functions = chosenFunctions(row)
  const isAsBefore = functions.join() === chosenFunctions(readRow(row)).join()
  const rate = (chosen: string, automatic: string) => (chosen === 'AUTO' ? automatic : chosen)
  return {
    identifier: row.identifier,
    // Those that the table does not show only go from a port that gets another use.
    functions: isAsBefore ? row.functions : functions,
    msp_baudrate: row.msp_baudrate,
    telemetry_baudrate: row.telemetry_baudrate,
    gps_baudrate: rate(row.gps_baudrate, '57600'),
    blackbox_baudrate: rate(row.blackbox_baudrate, '115200'),
  }
}

/** Telemetry and peripherals displace each other, and those that cannot share the port displace MSP. */
export function chooseFunction(
  row: PortRow,
  group: PortGroup,
  name: PortFunctionName | '',
): PortRow {
  const changed = { ...row, [group]: name }
  const chosen = findFunction(group, name)
  if (!chosen || group === 'sensor') return changed
  return {
    ...changed,
    [group === 'telemetry' ? 'peripheral' : 'telemetry']: '',
    msp: chosen.msp === 'possible' ? row.msp : chosen.msp === 'needed',
  }
}

/** Whether the last port that speaks MSP shall do so no more. */
export const losesMsp = (rows: readonly PortRow[], before: readonly SerialPort[]): boolean =>
  !rows.some(({ msp }) => msp) && before.some(({ functions }) => functions.includes('MSP'))

/** Switches the features that need a port, or have got one. */
export function followPorts(features: FeatureSet, ports: readonly SerialPort[]): void {
  const isUsed = (wanted: string) =>
    ports.some(({ functions }) => functions.some((name) => name.startsWith(wanted)))
  for (const name of ['RX_SERIAL', 'ESC_SENSOR'] as const) {
    if (isUsed(name)) features.enable(name)
    else features.disable(name)
  }
  // These also work without a port of their own, so they are never switched off here.
  for (const name of ['TELEMETRY', 'GPS'] as const) if (isUsed(name)) features.enable(name)
}

/** What the usage statistics want to know of a save. */
export function newChoices(rows: readonly PortRow[], before: readonly PortRow[]) {
  const choices: Record<string, string> = {}
  rows.forEach(({ telemetry, peripheral }, i) => {
    if (telemetry && telemetry !== before[i]?.telemetry) {
      choices.Telemetry = functionLabel(telemetry)
    }
    if (peripheral === before[i]?.peripheral) return
    if (peripheral === 'VTX_MSP') choices.MspControl = peripheral
    if (peripheral === 'TBS_SMARTAUDIO' || peripheral === 'IRC_TRAMP') {
      choices.VtxControl = peripheral
    }
  })
  return choices
}
