import { times } from '../../../src/components/tabs/sensors/magnetometer/matrix'
import { u16 } from '../bytes'
import type { Options } from '../core'
import { copyTo } from '../setCommands'
import type { Handler, Setting, Subject } from '../state'
import { compassTurn } from './liveData'

const turns = ['CW0', 'CW90', 'CW180', 'CW270']
const alignments = ['DEFAULT', ...turns, ...turns.map((turn) => `${turn}FLIP`), 'CUSTOM']
const tenthsOfDegrees = (reply: number, at: number): Setting => ({
  in: reply,
  at,
  size: 2,
  allowed: [-3600, 3600],
})

/** The lowest bit among the problems, which end MSP_BOARD_INFO, and that for "calibrating". */
const uncalibrated = 1
const calibrating = 1 << 4 // of the second byte of the reasons not to arm

/** Takes its time, and then has found what the craft itself adds to the field. It keeps that for good. */
const calibrateCompass: Handler = (_, board) => {
  const { settings, options } = board
  const { compass, compassMs } = options
  if (!compass) return false
  const reasons = settings.read(150).subarray(20)
  reasons[1] = (reasons[1] ?? 0) | calibrating
  setTimeout(() => {
    reasons[1] = (reasons[1] ?? 0) & ~calibrating
    const { x, y, z } = times(compassTurn(board), compass.hardIron)
    settings.read('mag_calibration').set([x, y, z].flatMap(u16))
    board.storeSettings()
  }, compassMs)
  return []
}

// prettier-ignore
export const subject = (api: number, { compass }: Options): Subject => ({
  messages: {
    // MSP_BOARD_ALIGNMENT_CONFIG, MSP_SET_BOARD_ALIGNMENT_CONFIG
    38: [u16(2), u16(-3), u16(45)],
    39: copyTo(38),
    // MSP_SENSOR_ALIGNMENT, MSP_SET_SENSOR_ALIGNMENT
    126: [
      3, 4, 9, 3,
      api >= 47 ? [1, u16(105), u16(-25), u16(900)] : [2, 5, 6],
    ],
    220: copyTo(126, 3),
    // MSP_ACC_TRIM, MSP_SET_ACC_TRIM, MSP_ACC_CALIBRATION, MSP_MAG_CALIBRATION
    240: [u16(-4), u16(7)],
    239: copyTo(240),
    205(_, board) {
      setTimeout(() => {
        const info = board.settings.read(4)
        const problems = info.length - 4
        info[problems] = (info[problems] ?? 0) & ~uncalibrated
        board.storeSettings()
      }, board.options.accelerometerMs)
      return []
    },
    206: calibrateCompass,
    // MSP_SENSOR_CONFIG, MSP_SET_SENSOR_CONFIG
    96: [8, 4, 5, api >= 46 && 2, api >= 47 && 1, api >= 49 && 3],
    97: api === 46 ? copyTo(96, 3) : copyTo(96),
    // MSP2_SENSOR_CONFIG_ACTIVE, MSP2_GYRO_SENSOR_ACTIVE
    12298: [15, 16, 4, compass ? 5 : 1, api >= 46 && 0, api >= 47 && 0, api >= 49 && 0],
    12301: api >= 47 && [2, 15, 17],
    // MSP_COMPASS_CONFIG, MSP_SET_COMPASS_CONFIG
    133: api >= 46 && u16(23),
    224: api >= 46 && copyTo(133),

    mag_calibration: [u16(12), u16(-40), u16(7)],
  },
  settings: {
    align_mag: { in: 126, at: 2, allowed: alignments },
    mag_calibration: { in: 'mag_calibration', at: 0, size: 2, count: 3, allowed: [-32768, 32767] },
    ...(api >= 46 && { mag_declination: tenthsOfDegrees(133, 0) }),
    ...(api >= 47 && {
      mag_align_roll: tenthsOfDegrees(126, 5),
      mag_align_pitch: tenthsOfDegrees(126, 7),
      mag_align_yaw: tenthsOfDegrees(126, 9),
    }),
  },
})
