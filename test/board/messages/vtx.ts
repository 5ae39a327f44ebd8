import { chars, text, u16, u32 } from '../bytes'
import { copyInOrder, replaceRow, row } from '../setCommands'
import type { Subject } from '../state'

// prettier-ignore
const bands: [name: string, letter: string, frequencies: number[]][] = [
  ['BAND_A', 'A', [5865, 5845, 5825, 5805, 5785, 5765, 5745, 5725]],
  ['BAND_B', 'B', [5733, 5752, 5771, 5790, 5809, 5828, 5847, 5866]],
  ['BAND_E', 'E', [5705, 5685, 5665, 5645, 5885, 5905, 5925, 5945]],
  ['BAND_F', 'F', [5740, 5760, 5780, 5800, 5820, 5840, 5860, 5880]],
  ['RACE', 'R', [5658, 5695, 5732, 5769, 5806, 5843, 5880, 5917]],
]
const levels: [power: number, label: string][] = [
  [14, '25'],
  [23, '200'],
  [27, '500'],
  [29, '800'],
]

// prettier-ignore
export const subject = (): Subject => ({
  messages: {
    // MSP_VTX_CONFIG
    88: [
      3, // kind: reports by itself
      5, 6, 2, 1, u16(5843), // band, channel, power, pit mode, frequency
      1, // ready
      2, u16(5584), // low power when disarmed, frequency in pit mode
      1, bands.length, 8, levels.length, // table
    ],
    // MSP_SET_VTX_CONFIG has the same in another order, and may empty the table: its rows then say nothing.
    89(request, board) {
      const { live } = board.settings
      const [bands = 0, channels = 0, levels = 0, isEmptied] = request.subarray(11)
      if (isEmptied) {
        for (const code of Object.keys(live)) if (/^13[78]\//.test(code)) delete live[code]
        const frequencies = Array<number>(2 * channels).fill(0)
        for (let i = 1; i <= bands; i++)
          live[`137/${i}`] = Uint8Array.of(i, 0, 32, 0, channels, ...frequencies)
        for (let i = 1; i <= levels; i++) live[`138/${i}`] = Uint8Array.of(i, 0, 0, 0)
      }
      return copyInOrder(88, 5, 6, 3, 4, 8, 9, 10, 1, 2, 5, 6, 12, 13, 14)(request, board)
    },
    // MSP_VTXTABLE_BAND, MSP_SET_VTXTABLE_BAND, MSP_VTXTABLE_POWERLEVEL, MSP_SET_VTXTABLE_POWERLEVEL
    137: row(137),
    227: replaceRow(137),
    138: row(138),
    228: replaceRow(138),
    ...Object.fromEntries(
      bands.map(([name, letter, frequencies], i) => [
        `137/${i + 1}`,
        [i + 1, text(name), chars(letter), i === 4 ? 0 : 1, 8, frequencies.map(u16)],
      ]),
    ),
    ...Object.fromEntries(
      levels.map(([power, label], i) => [`138/${i + 1}`, [i + 1, u16(power), text(label)]]),
    ),
    // MSP2_GET_VTX_DEVICE_STATUS
    12292: [
      3, 1, // kind, ready
      1, 5, 6, // band, channel
      1, 2, // power
      1, u16(5843),
      1, u32(4), // status
      levels.length, levels.map(([power], i) => [u16(i + 1), u16(power)]),
      4, 3, 26, u16(5843), 1, // of this kind only: version, mode, frequency, starts in pit mode
    ],
  },
})
