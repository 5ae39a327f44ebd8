/*
 * Gives the names of sensor hardware, kind by kind, in the order of the numbers that the board
 * stores. `getSensorTypes` is the way in: below API 1.48 it takes fixed lists, adapted for 1.47,
 * and from there on it asks the board by command line. The board's answer is kept in the flight
 * controller store, so later calls reuse it as long as at least one kind has names.
 */
import { errorText } from '@/shell/errorText'
import { useFlightControllerStore } from '../board/flightController'
import { insertAllAfter } from '../board/nameLists'
import type { BoardState } from '../board/state'
import { API_VERSION_1_47, API_VERSION_1_48, API_VERSION_1_49 } from '../board/versions'
import { sendCliCommand } from './cliCommands'
import { SENSOR_NAME_ALIASES } from './peripherals'

/** The names behind the numbers by which a board stores its sensors. */

type SensorNames = BoardState['sensorNames']

/** By kind; the place of each name is its number. */
export type SensorTypes = {
  /**
   * A kind that is left out is one the board's API does not offer; an empty list means that the
   * board did not name any.
   */
  [Kind in keyof SensorNames]?: { name: string; elements: readonly string[] }
}

/**
 * These keys also decide which lists are emptied before a fetch and which lines of the answer are
 * accepted. `satisfies` makes a kind without a title fail to compile.
 */
const kinds = {
  acc: 'Accelerometer',
  gyro: 'Gyroscope',
  baro: 'Barometer',
  mag: 'Magnetometer',
  sonar: 'Sonar',
  opticalflow: 'Optical Flow',
  pitot: 'Pitot',
} satisfies Record<keyof SensorNames, string>

/**
 * The name comes from the board's text, so inherited members such as "constructor" must not pass
 * as kinds.
 */
const isKind = (name: string): name is keyof SensorNames => Object.hasOwn(kinds, name)

const withTitles = (names: Partial<SensorNames>): SensorTypes =>
  Object.fromEntries(
    Object.entries(names).map(([kind, elements]) => [
      kind,
      { name: kinds[kind as keyof SensorNames], elements },
    ]),
  )

const words = (text: string) => text.split(' ')

/** Firmware that cannot tell them. */
const fixedNames = {
  acc: words(
    'AUTO NONE ADXL345 MPU6050 MMA8452 BMA280 LSM303DLHC MPU6000 MPU6500 MPU9250 ICM20601 ICM20602 ICM20608G ICM20649 ICM20689 ICM42605 ICM42688P BMI160 BMI270 LSM6DSO LSM6DSV16X VIRTUAL',
  ),
  gyro: words(
    'AUTO NONE MPU6050 L3G4200D MPU3050 L3GD20 MPU6000 MPU6500 MPU9250 ICM20601 ICM20602 ICM20608G ICM20649 ICM20689 ICM42605 ICM42688P BMI160 BMI270 LSM6DSO LSM6DSV16X VIRTUAL',
  ),
  baro: words('DEFAULT NONE BMP085 MS5611 BMP280 LPS QMP6988 BMP388 DPS310 2SMPB_02B VIRTUAL'),
  mag: words('DEFAULT NONE HMC5883 AK8975 AK8963 QMC5883 LIS2MDL LIS3MDL MPU925X_AK8963 IST8310'),
  sonar: words('NONE HCSR04 TFMINI TF02 MTF01 MTF02 MTF01P MTF02P TFNOVA'),
  opticalflow: words('NONE MT'),
}

/**
 * Taking a name out moves all behind it down by one, so these lists must match the firmware's
 * numbering exactly.
 */
const goneIn147 = words('L3G4200D MPU3050 ADXL345 MMA8452 BMA280 LSM303DLHC')
const newIn147 = words('IIM42653 ICM45605 ICM45686 ICM40609D IIM42652')

/**
 * `filter` makes a new array, so the insertion does not touch the fixed lists, which older boards
 * still need.
 */
function in147(names: readonly string[]): string[] {
  const changed = names.filter((name) => !goneIn147.includes(name))
  insertAllAfter(changed, 'LSM6DSV16X', newIn147)
  return changed
}

export function getLegacySensorTypes(): SensorTypes {
  const { acc, gyro } = fixedNames
  // Equality, not "at least": the changed lists hold for 1.47 alone.
  return useFlightControllerStore().config.apiVersion === API_VERSION_1_47
    ? withTitles({ ...fixedNames, acc: in147(acc), gyro: in147(gyro) })
    : withTitles(fixedNames)
}

/** Has the board name its sensors. What it does not name stays without names. */
export async function fetchSensorHardwareNames(): Promise<void> {
  const { sensorNames } = useFlightControllerStore()
  // Emptied before asking, so that after a failure or a missing line no names from an earlier
  // answer remain.
  for (const kind of Object.keys(kinds).filter(isKind)) sensorNames[kind] = []
  try {
    for (const line of await sendCliCommand('sensor_hardware', { timeoutMs: 5000 })) {
      // Splits at the first colon and blank: "rangefinder: NONE, HCSR04" fills `sonar` with NONE
      // as 0 and HCSR04 as 1. A line of another form gives an empty kind, which `isKind` turns
      // away.
      const [, name = '', names = ''] = /^(.*?): (.*)$/.exec(line) ?? []
      const kind = SENSOR_NAME_ALIASES.get(name.trim()) ?? name.trim()
      // An empty name keeps its place: the numbers behind it would shift.
      if (isKind(kind)) sensorNames[kind] = names.split(',').map((item) => item.trim())
    }
  } catch (error) {
    console.warn(`Failed to fetch sensor hardware names: ${errorText(error)}`)
  }
}

export async function getSensorTypes(): Promise<SensorTypes> {
  const board = useFlightControllerStore()
  if (!board.isApiVersionSupported(API_VERSION_1_48)) return getLegacySensorTypes()
  // One filled list is enough to skip the question; a kind that the board left out does not cause
  // another.
  if (Object.values(board.sensorNames).every((names) => names.length === 0))
    await fetchSensorHardwareNames()
  // Pitot is offered from 1.49 on; for 1.48 it is dropped even if the store has a list for it.
  const { pitot, ...others } = board.sensorNames
  return withTitles(board.isApiVersionSupported(API_VERSION_1_49) ? { ...others, pitot } : others)
}
