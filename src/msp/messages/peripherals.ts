import { isAtLeast } from '@/shell/versions'
import { bitCheck } from '../board/bits'
import { MspCode } from '../protocol/codes'
import {
  characters,
  counted,
  flag,
  lowestBit,
  rest,
  shortText,
  uint16,
  uint32,
  uint8,
} from './kinds'
import type { Kind } from './kinds'
import { afterwards, group, inOrder, oneByOne, record, slots, whole } from './layout'
import type { Message } from './layout'
import {
  decodeLedStripWord,
  encodeLedStripWord,
  LED_STRIP_WORD_LAYOUT,
  LED_STRIP_WORD_LAYOUT_LEGACY,
} from './ledStripWord'
import type { LedRecord } from './ledStripWord'
import type { BoardState } from '../board/state'
import { API_VERSION_1_45, API_VERSION_1_46 } from '../board/versions'
import { createVtxDeviceStatus } from './vtxDeviceStatus'

/** What is connected to the board: OSD, video transmitter, LED strip, flight recorder. */

const ledLayout = (apiVersion: string) =>
  isAtLeast(apiVersion, API_VERSION_1_46) ? LED_STRIP_WORD_LAYOUT : LED_STRIP_WORD_LAYOUT_LEGACY
const led: Kind<LedRecord> = {
  read: (view, apiVersion) => decodeLedStripWord(uint32.read(view), ledLayout(apiVersion)),
  write: (buffer, light, apiVersion) =>
    buffer.push32(encodeLedStripWord(light, ledLayout(apiVersion))),
}
const ledStrip: Kind<LedRecord[]> = {
  ...rest(led, 2),
  // The board knows each light by one byte. What looks like more of them is for newer applications.
  read: (view, apiVersion) => rest(led, 2).read(view, apiVersion).slice(0, 256),
}
const ledColor = record<BoardState['ledColors'][number]>([
  [uint16, 'h'],
  [uint8, 's'],
  [uint8, 'v'],
])
const ledModeColor = record<BoardState['ledModeColors'][number]>([
  [uint8, 'mode'],
  [uint8, 'direction'],
  [uint8, 'color'],
])

const bandLetter: Kind<string> = {
  ...characters(1),
  write: (buffer, letter) => buffer.push8((letter || ' ').charCodeAt(0)),
}

export const peripheralMessages: Message[] = [
  {
    reply: MspCode.MSP_OSD_CANVAS,
    read(view, board) {
      const [cols, rows] = [uint8.read(view), uint8.read(view)]
      if (cols > 0 && rows > 0) {
        board.osdCanvas = { cols, rows }
        console.log(`Canvas ${cols} x ${rows}`)
      } else console.log('OSD canvas not reported')
    },
  },

  {
    reply: MspCode.MSP_VTX_CONFIG,
    ...inOrder(
      group('vtxConfig', [
        [uint8, 'vtx_type'],
        [uint8, 'vtx_band'],
        [uint8, 'vtx_channel'],
        [uint8, 'vtx_power'],
        [flag, 'vtx_pit_mode'],
        [uint16, 'vtx_frequency'],
        [flag, 'vtx_device_ready'],
        [uint8, 'vtx_low_power_disarm'],
        [uint16, 'vtx_pit_mode_frequency'],
        [flag, 'vtx_table_available'],
        [uint8, 'vtx_table_bands'],
        [uint8, 'vtx_table_channels'],
        [uint8, 'vtx_table_powerlevels'],
      ]),
      afterwards(({ vtxConfig }) => (vtxConfig.vtx_table_clear = false)),
    ),
  },
  {
    request: MspCode.MSP_SET_VTX_CONFIG,
    ...group('vtxConfig', [
      [uint16, 'vtx_frequency'],
      [uint8, 'vtx_power'],
      [flag, 'vtx_pit_mode'],
      [uint8, 'vtx_low_power_disarm'],
      [uint16, 'vtx_pit_mode_frequency'],
      [uint8, 'vtx_band'],
      [uint8, 'vtx_channel'],
      [uint16, 'vtx_frequency'],
      [uint8, 'vtx_table_bands'],
      [uint8, 'vtx_table_channels'],
      [uint8, 'vtx_table_powerlevels'],
      [flag, 'vtx_table_clear'],
    ]),
  },
  {
    reply: MspCode.MSP_VTXTABLE_BAND,
    request: MspCode.MSP_SET_VTXTABLE_BAND,
    ...group('vtxTableBand', [
      [uint8, 'vtxtable_band_number'],
      [shortText, 'vtxtable_band_name'],
      [bandLetter, 'vtxtable_band_letter'],
      [flag, 'vtxtable_band_is_factory_band'],
      [counted(uint16), 'vtxtable_band_frequencies'],
    ]),
  },
  {
    reply: MspCode.MSP_VTXTABLE_POWERLEVEL,
    request: MspCode.MSP_SET_VTXTABLE_POWERLEVEL,
    ...group('vtxTablePowerLevel', [
      [uint8, 'vtxtable_powerlevel_number'],
      [uint16, 'vtxtable_powerlevel_value'],
      [shortText, 'vtxtable_powerlevel_label'],
    ]),
  },
  {
    reply: MspCode.MSP2_GET_VTX_DEVICE_STATUS,
    read(view, board) {
      board.vtxDeviceStatus = view.byteLength > 0 ? createVtxDeviceStatus(view) : null
    },
  },

  {
    reply: MspCode.MSP_LED_STRIP_CONFIG,
    requestEach: MspCode.MSP_SET_LED_STRIP_CONFIG,
    ...whole('ledStrip', ledStrip),
    payloads: oneByOne(({ ledStrip }) => ledStrip, led),
  },
  {
    reply: MspCode.MSP_LED_COLORS,
    request: MspCode.MSP_SET_LED_COLORS,
    ...slots('ledColors', rest(ledColor), (colors) => colors.every(({ h }) => h <= 360)),
  },
  {
    reply: MspCode.MSP_LED_STRIP_MODECOLOR,
    requestEach: MspCode.MSP_SET_LED_STRIP_MODECOLOR,
    // It has one colour for each mode and direction.
    ...slots('ledModeColors', rest(ledModeColor), (colors) => {
      const places = colors.map(({ mode, direction }) => `${mode}/${direction}`)
      return new Set(places).size === colors.length
    }),
    payloads: oneByOne(({ ledModeColors }) => ledModeColors, ledModeColor, { numbered: false }),
  },
  {
    reply: MspCode.MSP2_GET_LED_STRIP_CONFIG_VALUES,
    request: MspCode.MSP2_SET_LED_STRIP_CONFIG_VALUES,
    ...group('ledConfigValues', [
      [uint8, 'brightness'],
      [uint16, 'rainbow_delta'],
      [uint16, 'rainbow_freq'],
    ]),
  },

  {
    reply: MspCode.MSP_BLACKBOX_CONFIG,
    request: MspCode.MSP_SET_BLACKBOX_CONFIG,
    ...group('blackbox', [
      [lowestBit, 'supported'],
      [uint8, 'blackboxDevice'],
      [uint8, 'blackboxRateNum'],
      [uint8, 'blackboxRateDenom'],
      [uint16, 'blackboxPDenom'],
      [uint8, 'blackboxSampleRate'],
      [uint32, 'blackboxDisabledMask', { from: API_VERSION_1_45 }],
    ]),
  },
  {
    reply: MspCode.MSP_DATAFLASH_SUMMARY,
    read(view, { dataflash }) {
      // A board without flash memory sends less.
      const [flags, sectors, totalSize, usedSize] =
        view.byteLength < 13
          ? [0, 0, 0, 0]
          : [uint8.read(view), uint32.read(view), uint32.read(view), uint32.read(view)]
      const [ready, supported] = [bitCheck(flags, 0), bitCheck(flags, 1)]
      Object.assign(dataflash, { ready, supported, sectors, totalSize, usedSize })
    },
  },
  {
    reply: MspCode.MSP_SDCARD_SUMMARY,
    ...group('sdcard', [
      [lowestBit, 'supported'],
      [uint8, 'state'],
      [uint8, 'filesystemLastError'],
      [uint32, 'freeSizeKB'],
      [uint32, 'totalSizeKB'],
    ]),
  },
]
