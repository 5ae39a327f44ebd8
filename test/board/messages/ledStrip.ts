import { u16, u32 } from '../bytes'
import { copyElement, copyTo } from '../setCommands'
import type { Subject } from '../state'

// prettier-ignore
const palette = [
  [0, 0, 0], [0, 255, 255], [0, 0, 255], [30, 0, 255], [60, 0, 255], [90, 0, 255], [120, 0, 255],
  [150, 0, 255], [180, 0, 255], [210, 0, 255], [240, 0, 255], [270, 0, 255], [300, 0, 255],
  [330, 0, 255], [15, 40, 200], [45, 80, 150],
] as const

/** Colours for six flight modes in six directions, for special states, and a channel. */
// prettier-ignore
const modeColours = [
  ...Array.from({ length: 36 }, (_, i) => [Math.floor(i / 6), i % 6, 1 + (i % 13)]),
  ...[[6, 0, 6], [6, 1, 10], [6, 2, 1], [6, 4, 12], [6, 5, 2], [6, 6, 3], [6, 7, 5]],
  [7, 0, 3],
]

export const subject = (api: number): Subject => {
  // From 1.46 on there is room for more overlays, and none for parameters.
  const [colourBit, directionBit, parameters] = api >= 46 ? [22, 26, 0] : [18, 22, 5 << 28]
  /** Column and row, overlays and function: a hexadecimal digit or two for each. */
  const led = (place: number, functions: number, colour: number, directions: number) =>
    u32(
      place | (functions << 8) | (colour << colourBit) | (directions << directionBit) | parameters,
    )
  // prettier-ignore
  const leds = [
    led(0x23, 0x010, 2, 0b1), led(0xd3, 0x041, 5, 0b10), led(0x2c, 0x082, 7, 0b100),
    led(0xdc, 0x003, 9, 0b1000), led(0x67, 0x206, 11, 0b10001), led(0x98, 0x009, 13, 0b100010),
  ]

  return {
    messages: {
      // MSP_LED_STRIP_CONFIG, MSP_SET_LED_STRIP_CONFIG
      48: [Array.from({ length: 256 }, (_, i) => leds[i] ?? u32(0)), 1, 0],
      49: copyElement(48, 4),
      // MSP_LED_COLORS, MSP_SET_LED_COLORS
      46: palette.map(([hue, ...rest]) => [u16(hue), rest]),
      47: copyTo(46),
      // MSP_LED_STRIP_MODECOLOR, MSP_SET_LED_STRIP_MODECOLOR
      127: modeColours,
      221([mode, state, colour = 0], { settings }) {
        const place = modeColours.findIndex((each) => each[0] === mode && each[1] === state)
        if (place < 0) return false
        settings.read(127).set([colour], place * 3 + 2)
        return []
      },
      // MSP2_GET_LED_STRIP_CONFIG_VALUES, MSP2_SET_LED_STRIP_CONFIG_VALUES
      12296: api >= 46 && [65, u16(30), u16(20)],
      12297: api >= 46 && copyTo(12296),
    },
  }
}
