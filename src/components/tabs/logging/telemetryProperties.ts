/*
 * Turns the state of the board into the header and rows of a CSV file, from a table with one entry
 * for each request that can be recorded. `telemetryColumns` asks the chosen entries for their
 * column names once, and its `row` reads the values afresh at each call. Names and values are
 * matched by index alone, so both functions of an entry must keep the same order.
 */
import type { FlightController } from '@/msp/board/flightController'
import type { MspCode } from '@/msp/protocol/codes'

type Value = number | null | undefined
type Board = Pick<FlightController, 'sensorData' | 'gpsData' | 'analogData' | 'rc' | 'motorData'>

/** What can be recorded, by the request that fetches it. */
interface TelemetryProperty {
  /**
   * The name rather than the number; `useLoggingRequests` looks it up in `MspCode` when it sends
   * the request.
   */
  code: keyof typeof MspCode
  description: string
  /** As many as the board has when the recording starts. */
  columns: (board: Board) => string[]
  values: (board: Board) => readonly Value[]
}

const numbered = (name: string, count: number) =>
  Array.from({ length: count }, (_, i) => `${name}${i}`)
/**
 * A count of 0 falls back to the length of the list. With 4 active out of 6 listed, the columns
 * are RC0 to RC3.
 */
const channelsOf = ({ rc }: Board) => rc.active_channels || rc.channels.length

export const telemetryProperties: readonly TelemetryProperty[] = [
  {
    code: 'MSP_RAW_IMU',
    description: '9 columns (gyro[x, y, z], accel[x, y, z], mag[x, y, z])',
    columns: () =>
      ['gyroscope', 'accelerometer', 'magnetometer'].flatMap((sensor) =>
        ['X', 'Y', 'Z'].map((axis) => sensor + axis),
      ),
    // Each list must hold three values, or those of the sensors after it would slide under the
    // wrong names.
    values: ({ sensorData }) => [
      ...sensorData.gyroscope,
      ...sensorData.accelerometer,
      ...sensorData.magnetometer,
    ],
  },
  {
    code: 'MSP_ATTITUDE',
    description: '3 columns (kine[x, y, z])',
    columns: () => ['kinematicsX', 'kinematicsY', 'kinematicsZ'],
    values: ({ sensorData }) => sensorData.kinematics,
  },
  {
    code: 'MSP_ALTITUDE',
    description: '1 column (alt)',
    columns: () => ['altitude'],
    values: ({ sensorData }) => [sensorData.altitude],
  },
  {
    code: 'MSP_RAW_GPS',
    description: '7 columns (Fix, NumSat, Lat, Lon, Alt, Speed, GroundCourse)',
    columns: () =>
      ['Fix', 'NumSat', 'Lat', 'Lon', 'Alt', 'Speed', 'GroundCourse'].map((name) => `gps${name}`),
    // Both coordinates are scaled down by 1e7, so 473977420 is recorded as 47.397742.
    values: ({ gpsData }) => [
      gpsData.fix,
      gpsData.numSat,
      gpsData.latitude / 1e7,
      gpsData.longitude / 1e7,
      gpsData.alt,
      gpsData.speed,
      gpsData.ground_course,
    ],
  },
  {
    code: 'MSP_ANALOG',
    description: '4 columns (voltage, amperage, mAhdrawn, rssi)',
    columns: () => ['voltage', 'amperage', 'mAhdrawn', 'rssi'],
    values: ({ analogData: { voltage, amperage, mAhdrawn, rssi } }) => [
      voltage,
      amperage,
      mAhdrawn,
      rssi,
    ],
  },
  {
    code: 'MSP_RC',
    description: '8 columns (RC0, RC1, RC2, RC3, RC4, RC5, RC6, RC7)',
    columns: (board) => numbered('RC', channelsOf(board)),
    // The list may be longer than the active channels; `row` drops the surplus.
    values: ({ rc }) => rc.channels,
  },
  {
    code: 'MSP_MOTOR',
    description: '8 columns (Mot1, Mot2, Mot3, Mot4, Mot5, Mot6, Mot7, Mot8)',
    columns: ({ motorData }) => numbered('Motor', motorData.length),
    values: ({ motorData }) => motorData,
  },
  {
    code: 'MSP_DEBUG',
    description: '4 columns (Debug0, Debug1, Debug2, Debug3)',
    columns: ({ sensorData }) => numbered('Debug', sensorData.debug.length),
    values: ({ sensorData }) => sensorData.debug,
  },
]

export type TelemetryCode = TelemetryProperty['code']

/** The columns of one recording, which stay as they are however the board changes meanwhile. */
export function telemetryColumns(codes: readonly TelemetryCode[], board: Board) {
  // The order of `codes` becomes the order of the columns, and a code without an entry adds none.
  const recorded = codes
    .flatMap((code) => telemetryProperties.find((property) => property.code === code) ?? [])
    .map(({ columns, values }) => ({ names: columns(board), values }))
  return {
    telemetryCsvHeader: ['timestamp', ...recorded.flatMap(({ names }) => names)].join(','),
    // This `board` hides the outer one: the names date from the start, the values from now.
    row(time: number, board: Board): string {
      const fields = recorded.flatMap(({ names, values }) => {
        const current = values(board)
        // Going through the names keeps the width constant. `??` empties only null and undefined,
        // so a reading of 0 stays 0.
        return names.map((_, i) => current[i] ?? '')
      })
      return [time, ...fields].join(',')
    },
  }
}
