import { hasBuildOption } from '@/msp/board/boardParts'
import type { BuildOption } from '@/msp/board/buildOptions'
import type { FlightController } from '@/msp/board/flightController'
import type { SerialPortFunction } from '@/msp/board/serialPorts'
import { API_VERSION_1_45 } from '@/msp/board/versions'
import { t } from '@/shell/i18n'

/** What a port can do besides MSP and the receiver, which are switches of their own. */

interface PortFunction {
  name: SerialPortFunction
  /** Whether the port can, or must, speak MSP as well. By default it cannot. */
  msp?: 'possible' | 'needed'
  buildOption?: BuildOption
  since?: string
}

/** A port does at most one thing of each group. */
const groups = {
  telemetry: [
    { name: 'TELEMETRY_FRSKY', msp: 'possible', buildOption: 'USE_TELEMETRY_FRSKY_HUB' },
    { name: 'TELEMETRY_HOTT', msp: 'possible', buildOption: 'USE_TELEMETRY_HOTT' },
    { name: 'TELEMETRY_SMARTPORT', buildOption: 'USE_TELEMETRY_SMARTPORT' },
    { name: 'TELEMETRY_LTM', msp: 'possible', buildOption: 'USE_TELEMETRY_LTM' },
    { name: 'TELEMETRY_MAVLINK', msp: 'possible', buildOption: 'USE_TELEMETRY_MAVLINK' },
    { name: 'TELEMETRY_IBUS', buildOption: 'USE_TELEMETRY_IBUS_EXTENDED' },
  ],
  sensor: [{ name: 'GPS', buildOption: 'USE_GPS' }, { name: 'ESC_SENSOR' }],
  peripheral: [
    { name: 'BLACKBOX', msp: 'possible' },
    { name: 'IRC_TRAMP', buildOption: 'USE_VTX' },
    { name: 'TBS_SMARTAUDIO', buildOption: 'USE_VTX' },
    { name: 'RUNCAM_DEVICE_CONTROL', buildOption: 'USE_CAMERA_CONTROL' },
    { name: 'LIDAR_TF' },
    { name: 'FRSKY_OSD', buildOption: 'USE_FRSKYOSD' },
    { name: 'VTX_MSP', msp: 'needed', since: API_VERSION_1_45 },
  ],
} as const satisfies Record<string, PortFunction[]>

export type PortGroup = keyof typeof groups
export type PortFunctionName = (typeof groups)[PortGroup][number]['name']

const functionsOf = (group: PortGroup): readonly (PortFunction & { name: PortFunctionName })[] =>
  groups[group]

export const findFunction = (group: PortGroup, wanted: string) =>
  functionsOf(group).find(({ name }) => name === wanted)

export const functionLabel = (name: PortFunctionName) => t(`portsFunction_${name}`)

/** The choices for one port. The USB port must keep MSP: over it, this computer reaches the board. */
export const functionItems = (board: FlightController, group: PortGroup, isUsb: boolean) => [
  { value: '' as const, label: t('portsTelemetryDisabled') },
  ...functionsOf(group)
    .filter(({ since }) => !since || board.isApiVersionSupported(since))
    .map(({ name, msp, buildOption }) => ({
      value: name,
      label: functionLabel(name),
      disabled:
        (buildOption !== undefined && !hasBuildOption(board.config, buildOption)) ||
        (isUsb && group !== 'sensor' && !msp),
    }))
    .sort((a, b) => a.label.localeCompare(b.label)),
]
