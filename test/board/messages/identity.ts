import { BUILD_OPTION_CODES } from '../../../src/msp/board/buildOptions'
import { chars, text, u16, u32 } from '../bytes'
import type { Options } from '../core'
import { replace, replaceRow, row } from '../setCommands'
import type { Settings, Subject } from '../state'

/** Three numbers below ten, or else the year, the month and the patch before the text itself. */
const firmwareVersion = (version: string) =>
  /^\d\.\d+\.\d+$/.test(version) ? version.split('.').map(Number) : [26, 6, 0, text(version)]

/** Whether the board keeps from arming because it was told to. */
export function holdBack(settings: Settings, isHeldBack: boolean) {
  const status = settings.read(150)
  status[22] = ((status[22] ?? 0) & ~1) | Number(isHeldBack)
}

/** Gives the board its factory settings. It still keeps from arming if it was told to. */
export function resetSettings(settings: Settings) {
  const isHeldBack = Boolean((settings.read(150)[22] ?? 0) & 1)
  settings.reset()
  holdBack(settings, isHeldBack)
}

// prettier-ignore
export const subject = (
  api: number,
  { identifier, firmware, gps, compass, buildOptions }: Options,
): Subject => ({
  messages: {
    // MSP_API_VERSION
    1: [0, 1, api],
    // MSP_FC_VARIANT
    2: chars(identifier),
    // MSP_FC_VERSION
    3: firmwareVersion(firmware),
    // MSP_BOARD_INFO
    4: [
      chars('WRN7'), u16(3),
      2, // with an OSD chip
      0b1000011, // USB, soft serial ports, binding on request
      text('TGT_Q9'), text('Wren 7'), text('WRNL'),
      Array.from({ length: 32 }, (_, i) => 160 + i), // signature
      1, // processor
      2, // configured
      u16(8000), // gyro samples a second
      u32(0), // problems
    ],
    // MSP_BUILD_INFO
    5: [
      chars('Jun 12 2026'), chars('09:41:27'), chars('4be19c7'),
      api >= 46 && [...buildOptions.map((name) => BUILD_OPTION_CODES[name]), 0].map(u16),
    ],
    // MSP_NAME, MSP_SET_NAME
    10: chars('Owl'),
    11: replace(10),
    // MSP_UID
    160: [u32(0x1), u32(0x20), u32(0xabc)],

    // MSP2_GET_TEXT, MSP2_SET_TEXT
    12294: api >= 45 && row(12294),
    12295: api >= 45 && replaceRow(12294),
    '12294/1': [1, text('Mira')], // pilot
    '12294/2': [2, text('Owl')], // craft
    '12294/3': [3, text('Race')], // PID profile
    '12294/4': [4, text('Fast')], // rate profile
    '12294/5': [5, text('5d0f6c1be2a84793b0c6d1f27e98a453')], // build key
    '12294/11': [11, text('Lipo')], // battery profile

    // MSP2_MCU_INFO
    12300: api >= 47 && [5, text('STM32H743')],

    // MSP_STATUS is how MSP_STATUS_EX begins.
    101: (_, { settings }) => settings.read(150).subarray(0, 11),
    150: [
      u16(125), // microseconds of a loop
      u16(0), // I2C errors
      u16(0b100011 | (compass ? 0b100 : 0) | (gps ? 0b1000 : 0)), // gyro, barometer, accelerometer
      u32(0), // modes
      0, // PID profile
      u16(23), // load in percent
      4, // PID profiles
      0, // rate profile
      3, 0, 0, 0, // more modes
      api >= 48 ? 30 : api >= 47 ? 29 : 26, // reasons not to arm, and which of them hold: MSP
      u32(1 << 16),
      0, // needs no reboot
      api >= 46 && u16(41), // degrees
      api >= 47 && 4, // rate profiles
      api >= 48 && [3, 0], // battery profiles, and which is in use
    ],

    // MSP_SET_ARMING_DISABLED, which a board forgets with a restart
    99([isDisabled = 0], { settings }) {
      holdBack(settings, isDisabled > 0)
      return []
    },
    // MSP_SET_RTC
    246: [],
  },
})
