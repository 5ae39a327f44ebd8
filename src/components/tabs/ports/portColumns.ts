/*
 * Lays out the settings of a serial port as columns, each pairing a function field of the port's
 * row with the field for its speed and the rates on offer. The list is built for the connected
 * board, because newer firmware takes more rates. A speed counts only while its column has a
 * function chosen, or one particular function where the column names it.
 */
import type { FlightController } from '@/msp/board/flightController'
import { API_VERSION_1_47 } from '@/msp/board/versions'
import type { TextKeyWith } from '@/shell/i18n'
import type { PortFunctionName, PortGroup } from './portFunctions'
import type { PortRow } from './portRows'

/** What the pilot sets of a port, each with the speed that belongs to it. */

export interface PortColumn {
  /**
   * Must also be a key of PortRow, since usesSpeed looks the value up in the row by it.
   */
  field: 'msp' | 'rxSerial' | PortGroup
  label: TextKeyWith
  help?: TextKeyWith
  speed?: {
    /**
     * Lets through only those keys of the row that end in _baudrate.
     */
    field: Extract<keyof PortRow, `${string}_baudrate`>
    /**
     * Text rather than numbers, as AUTO can be among them.
     */
    rates: string[]
    /** The only function that goes by it. */
    of?: PortFunctionName
  }
}

/** Whether the port does something at the speed of this column. */
export const usesSpeed = (port: PortRow, { field, speed }: PortColumn): boolean =>
  speed?.of ? port[field] === speed.of : Boolean(port[field])

/**
 * Spread between the lower and higher rates, so each list stays in rising order.
 */
const common = ['19200', '38400', '57600', '115200']

export function portColumns({ isApiVersionSupported }: FlightController): PortColumn[] {
  // From this version on, telemetry gains 230400 and 460800, and GPS gains 230400.
  const from147 = isApiVersionSupported(API_VERSION_1_47)
  return [
    {
      field: 'msp',
      label: 'portsConfiguration',
      speed: {
        field: 'msp_baudrate',
        rates: ['9600', ...common, '230400', '250000', '500000', '1000000'],
      },
    },
    { field: 'rxSerial', label: 'portsSerialRx', help: 'portsSerialRxHelp' },
    {
      field: 'telemetry',
      label: 'portsTelemetryOut',
      speed: {
        field: 'telemetry_baudrate',
        rates: ['AUTO', '9600', ...common, ...(from147 ? ['230400', '460800'] : [])],
      },
    },
    {
      field: 'sensor',
      label: 'portsSensorIn',
      speed: {
        field: 'gps_baudrate',
        of: 'GPS',
        rates: ['AUTO', '9600', ...common, ...(from147 ? ['230400'] : [])],
      },
    },
    {
      field: 'peripheral',
      label: 'portsPeripherals',
      speed: {
        field: 'blackbox_baudrate',
        of: 'BLACKBOX',
        rates: ['AUTO', ...common, '230400', '250000', '1500000', '2000000', '2470000'],
      },
    },
  ]
}
