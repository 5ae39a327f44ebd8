import type { FlightController } from '@/msp/board/flightController'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { hasSensor } from '@/msp/board/boardParts'
import { API_VERSION_1_46, API_VERSION_1_47, API_VERSION_1_49 } from '@/msp/board/versions'
import type { SensorTypes } from '@/msp/cli/sensorNames'
import { MspCode } from '@/msp/protocol/codes'
import { t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { read, send } from '../shared/saveRoad'

/** What the sensors tab and the board exchange. */

export async function loadSensorsData(): Promise<void> {
  const { isApiVersionSupported } = useFlightControllerStore()
  await read([
    MspCode.MSP_SENSOR_CONFIG,
    MspCode.MSP_SENSOR_ALIGNMENT,
    MspCode.MSP_BOARD_ALIGNMENT_CONFIG,
    MspCode.MSP_ACC_TRIM,
    // The accelerometer may have been calibrated since the last time.
    MspCode.MSP_BOARD_INFO,
    MspCode.MSP2_SENSOR_CONFIG_ACTIVE,
    // These two choose the model of the craft.
    MspCode.MSP_MIXER_CONFIG,
    MspCode.MSP_MOTOR_CONFIG,
    ...(isApiVersionSupported(API_VERSION_1_46) ? [MspCode.MSP_COMPASS_CONFIG] : []),
    ...(isApiVersionSupported(API_VERSION_1_47) ? [MspCode.MSP2_GYRO_SENSOR_ACTIVE] : []),
  ])
}

export const hasMagnetometer = (board: FlightController) =>
  hasSensor(board.config.activeSensors, 'mag')

/** The tab's working copy. */
export const readSettings = (board: FlightController) => ({
  sensorConfig: { ...board.sensorConfig },
  boardAlignment: { ...board.boardAlignment },
  accelTrims: {
    roll: board.config.accelerometerTrims[1] ?? 0,
    pitch: board.config.accelerometerTrims[0] ?? 0,
  },
  sensorAlignment: { ...board.sensorAlignment },
  magDeclination: board.compassConfig.mag_declination,
})
export type SensorSettings = ReturnType<typeof readSettings>

const taken = <Group extends object>(group: Group, values: Group) => {
  for (const name of Object.keys(group) as (keyof Group)[]) group[name] = values[name]
}

export function writeSettings(board: FlightController, settings: SensorSettings): void {
  taken(board.sensorConfig, settings.sensorConfig)
  taken(board.boardAlignment, settings.boardAlignment)
  taken(board.sensorAlignment, settings.sensorAlignment)
  board.config.accelerometerTrims = [settings.accelTrims.pitch, settings.accelTrims.roll]
  if (hasMagnetometer(board)) board.compassConfig.mag_declination = settings.magDeclination
}

export const sendSensorsData = () =>
  send(
    MspCode.MSP_SET_SENSOR_CONFIG,
    MspCode.MSP_SET_SENSOR_ALIGNMENT,
    MspCode.MSP_SET_BOARD_ALIGNMENT_CONFIG,
    MspCode.MSP_SET_ACC_TRIM,
    ...(useFlightControllerStore().isApiVersionSupported(API_VERSION_1_46)
      ? [MspCode.MSP_SET_COMPASS_CONFIG]
      : []),
  )

/** A sensor that can be switched off, and how the board stores that. */
export interface HardwareSwitch {
  kind: Exclude<keyof SensorTypes, 'gyro'>
  field: keyof SensorSettings['sensorConfig']
  label: TextKeyWith
  off: number
  on: number
  from?: string
  /** The least names that make a choice; without it, there is none. */
  choices?: number
}

const allSwitches: readonly HardwareSwitch[] = [
  { kind: 'acc', field: 'acc_hardware', label: 'configurationAccHardware', off: 1, on: 0 },
  {
    kind: 'mag',
    field: 'mag_hardware',
    label: 'configurationMagHardware',
    off: 1,
    on: 0,
    choices: 2,
  },
  { kind: 'baro', field: 'baro_hardware', label: 'configurationBaroHardware', off: 1, on: 0 },
  {
    kind: 'sonar',
    field: 'sonar_hardware',
    label: 'configurationRangefinder',
    off: 0,
    on: 1,
    from: API_VERSION_1_47,
    choices: 0,
  },
  {
    kind: 'opticalflow',
    field: 'opticalflow_hardware',
    label: 'configurationOpticalflow',
    off: 0,
    on: 1,
    from: API_VERSION_1_47,
    choices: 0,
  },
  {
    kind: 'pitot',
    field: 'pitot_hardware',
    label: 'configurationPitot',
    off: 1,
    on: 0,
    from: API_VERSION_1_49,
    choices: 0,
  },
]

const namesOf = (types: SensorTypes, kind: keyof SensorTypes) => types[kind]?.elements ?? []

/** The switches that the board has. Rangefinders and flow sensors it must also name. */
export const hardwareSwitches = (board: FlightController, types: SensorTypes) =>
  allSwitches.filter(
    ({ kind, from, off }) =>
      (!from || board.isApiVersionSupported(from)) &&
      (off === 1 || namesOf(types, kind).length > 0),
  )

/** What a sensor that is switched on may be. */
export function hardwareChoices(types: SensorTypes, { kind, off, choices }: HardwareSwitch) {
  const items = namesOf(types, kind)
    .map((label, value) => ({ label, value }))
    .filter(({ value }) => value !== off)
  return choices !== undefined && items.length >= choices ? items : undefined
}

const notNames = ['AUTO', 'DEFAULT', 'NONE']

/** What the board has found. */
export function detectedName(
  board: FlightController,
  types: SensorTypes,
  kind: keyof SensorTypes,
): string {
  const found = board.sensorConfigActive[`${kind}_hardware`]
  const name = namesOf(types, kind)[found] ?? ''
  return notNames.includes(name) ? '' : name
}

/** The gyros that can be switched, by their number from 0. */
export const activeGyros = (board: FlightController, types: SensorTypes) =>
  board.gyroSensor.gyro_hardware
    .map((hardware, gyro) => ({ gyro, name: namesOf(types, 'gyro')[hardware] ?? '' }))
    .filter(({ name }) => !notNames.includes(name))

const turns = ['CW 0°', 'CW 90°', 'CW 180°', 'CW 270°']

/** How a chip may sit; the place of each is its number. */
export const alignmentOptions = () =>
  [
    t('configurationSensorAlignmentDefaultOption'),
    ...turns,
    ...turns.map((turn) => `${turn} flip`),
    t('configurationSensorAlignmentCustom'),
  ].map((label, value) => ({ label, value }))
