import { chars, type Fields, flatten, readU16, u16, u32 } from '../bytes'
import { copyTo } from '../setCommands'
import type { Handler, Settings, Subject } from '../state'

/** P, I, D, highest D and feedforward of roll, pitch and yaw, with all sliders at 100 percent. */
const baseGains = [
  [45, 80, 30, 40, 120],
  [47, 84, 34, 46, 125],
  [45, 80, 0, 0, 120],
] as const

/** What the PID sliders make of them, for two axes in mode 1 and for three in mode 2. */
const slidersToGains = ([mode = 0, ...percents]: Uint8Array): Fields => {
  const [master = 0, ratio = 0, i = 0, d = 0, pi = 0, dMax = 0, feedforward = 0, pitchPi = 0] =
    percents.map((percent) => percent / 100)
  return baseGains.slice(0, mode && mode + 1).map(([P, I, D, highest, F], axis) => {
    const [pitchD, pitchRest] = axis === 1 ? [ratio, pitchPi] : [1, 1]
    const spread = highest && dMax + (1 - dMax) * (D / highest)
    return [
      Math.min(P * master * pi * pitchRest, 250),
      Math.min(I * master * pi * i * pitchRest, 250),
      Math.min(D * master * d * pitchD, 250),
      Math.min(highest * master * d * pitchD * spread, 250),
      u16(Math.min(F * master * pitchRest * feedforward, 1000)),
    ]
  })
}

/** What a filter slider makes of the cutoffs; a filter that is off (0) stays off. */
const sliderToCutoffs =
  (base: number) =>
  ([on = 0, percent = 0, ...rest]: Uint8Array): Fields => {
    if (!on) return [0, percent, rest]
    const block = Uint8Array.from(rest)
    const [lowpass, lowpass2, lowest] = [0, 2, 4].map((at) => readU16(block, at) > 0)
    const times = (factor: number) => u16(Math.min((base * factor * percent) / 100, 1000))
    return [
      on,
      percent,
      lowpass ? times(1) : u16(0),
      lowpass2 ? times(2) : u16(0),
      lowest ? [times(1), times(2)] : [...block.subarray(4, 8)],
      [...block.subarray(8)],
    ]
  }

/**
 * What follows from the sliders as the board holds them: each byte with its place, that is its message
 * and its position there. Nothing follows from sliders that are off.
 */
function fromSliders(settings: Settings) {
  const sliders = settings.read(140)
  const bytes = (fields: Fields) => [...Uint8Array.from(flatten(fields))]
  const filter = (at: number, base: number, positions: number[]) => {
    const places = positions.flatMap((position) => [position, position + 1])
    if (!sliders[at]) return []
    return bytes(sliderToCutoffs(base)(sliders.subarray(at, at + 18)))
      .slice(2, 10)
      .map((byte, i) => ({ code: 92, at: places[i] ?? 0, byte }))
  }
  return {
    gains: bytes(slidersToGains(sliders.subarray(0, 9))).map((byte, i) => {
      const axis = Math.floor(i / 6)
      const gain = i % 6
      if (gain < 3) return { code: 112, at: axis * 3 + gain, byte }
      return { code: 94, at: gain === 3 ? 39 + axis : 32 + 2 * axis + (gain - 4), byte }
    }),
    gyro: filter(35, 250, [20, 22, 29, 31]),
    dterm: filter(17, 75, [1, 26, 33, 35]),
  }
}

const takeSliders: Handler = (request, board) => {
  const reply = copyTo(140)(request, board)
  for (const { code, at, byte } of Object.values(fromSliders(board.settings)).flat()) {
    board.settings.read(code)[at] = byte
  }
  return reply
}

/** Whether gains and cutoffs still are those that the sliders give. */
const validateSliders: Handler = (_, { settings }) => {
  const { gains, gyro, dterm } = fromSliders(settings)
  return [gains, gyro, dterm].map((bytes) =>
    Number(bytes.every(({ code, at, byte }) => settings.read(code)[at] === byte)),
  )
}

// prettier-ignore
export const subject = (api: number): Subject => ({
  messages: {
    // MSP_PID, MSP_SET_PID, MSP_PIDNAMES, MSP_PID_CONTROLLER
    112: [
      59, 100, 37,
      77, 131, 45,
      46, 81, 4,
      50, 60, 75,
      40, 0, 0,
    ],
    202: copyTo(112),
    117: chars('ROLL;PITCH;YAW;LEVEL;MAG;'),
    59: [1],

    // MSP_PID_ADVANCED, MSP_SET_PID_ADVANCED
    94: [
      u16(200), u16(55), u16(400), // I ignored above, limit of yaw P
      1, 2, 20, 37, 3, 4, 5, u16(610), u16(720), // what older firmware had
      55, 56, // level: highest angle, sensitivity
      u16(250), u16(80), // anti-gravity: threshold, gain
      u16(37), // D setpoint weight, again
      1, 1, 2, 1, // I: rotation; smart feedforward; I relaxes on these axes, by this measure
      api < 48 ? 6 : 0, // absolute control
      7, 22, // throttle boost, highest angle of the trainer
      u16(112), u16(146), u16(118), // feedforward
      1, // anti-gravity mode
      49, 59, 8, 38, 21, // highest D, its gain and advance
      1, 201, // integrated yaw
      15, // I relax cutoff
      98, 4, 31, // output limit, cells of this profile, lowest speed
      2, 64, 16, 91, 9, // feedforward: averaging, smoothing, boost, rate limit, jitter
      100, 23, // sag compensation, thrust linearisation
      1, 65, u16(1350), // throttle attenuation
    ],
    95: copyTo(94),

    // MSP_RC_TUNING, MSP_SET_RC_TUNING
    111: [
      7, 11, 67, 68, 66, // centre, expo, rates
      api < 45 ? 65 : 0,
      50, 12, // throttle: middle, expo
      u16(api < 45 ? 1350 : 0),
      14, 8, 9, 13, // yaw expo, yaw and pitch centre, pitch expo
      1, 95, // throttle limit
      u16(1997), u16(1996), u16(1995),
      3, // actual rates
      api >= 47 && 38, // hover throttle
    ],
    204: copyTo(111),

    // MSP_FILTER_CONFIG, MSP_SET_FILTER_CONFIG
    92: [
      300 & 255, u16(82), u16(101), // gyro, D and yaw lowpass
      u16(402), u16(303), u16(263), u16(164), u16(205), u16(106), // notches: gyro, D, second gyro
      1, 2, 0,
      u16(300), u16(600), 1, 1, // gyro lowpasses again, and their types
      u16(165), 1, // second D lowpass
      u16(300), u16(600), u16(82), u16(165), // lowpasses that follow the throttle
      1, 8, u16(300), u16(102), // notches that follow the noise: range, width, Q, lowest
      3, 105, u16(610), 5, 4, // harmonics of the motors, lowest; highest, expo, how many notches
      api >= 48 && [u16(50), u16(500), 100, 80, 60], // harmonics: fade, Q, weights
    ],
    93: copyTo(92),

    // MSP_SIMPLIFIED_TUNING, MSP_SET_SIMPLIFIED_TUNING: sliders of gains, D filters, gyro filters
    140: [
      1, 110, 105, 95, 115, 120, 90, 85, 125, u32(0), u32(0),
      1, 110, u16(82), u16(165), u16(82), u16(165), u32(0), u32(0),
      1, 120, u16(300), u16(600), u16(300), u16(600), u32(0), u32(0),
    ],
    141: takeSliders,
    // MSP_CALCULATE_SIMPLIFIED_PID, _GYRO and _DTERM, MSP_VALIDATE_SIMPLIFIED_TUNING
    142: slidersToGains,
    143: sliderToCutoffs(250),
    144: sliderToCutoffs(75),
    145: validateSliders,

    // MSP_WING, MSP_SET_WING
    169: [
      11, 12, 13, u16(101), u16(102), u16(103), u16(201), u16(202), u16(203), 1, 2, 3, // S-term, SPA
      1, 30, u16(200), u16(70), 20, // throttle attenuation: curve
      2, u16(1000), u16(50), u16(370), u16(1100), u16(1200), u16(2000), u16(2520), u16(-5), // speed
      1, u16(-10), // yaw, pitch offset
      21, 22, u16(25), u16(210), 40, // curve over speed
    ],
    203: copyTo(169),
  },
})
