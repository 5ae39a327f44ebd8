import { expect, test } from 'vitest'
import { checkRows, connectedBoard, receive, requests } from '../../../test/payloads'

const vtxConfig = {
  vtx_type: 3,
  vtx_band: 5,
  vtx_channel: 8,
  vtx_power: 4,
  vtx_pit_mode: true,
  vtx_frequency: 5800,
  vtx_device_ready: true,
  vtx_low_power_disarm: 9,
  vtx_pit_mode_frequency: 5584,
  vtx_table_available: true,
  vtx_table_bands: 6,
  vtx_table_channels: 7,
  vtx_table_powerlevels: 4,
  vtx_table_clear: false,
}

checkRows([
  {
    reply: 'MSP_VTX_CONFIG',
    bytes: '03 05 08 04 02 a816 01 09 d015 01 06 07 04',
    state: { vtxConfig },
    request: 'MSP_SET_VTX_CONFIG',
    sent: 'a816 04 01 09 d015 05 08 a816 06 07 04 00',
  },
  {
    reply: 'MSP_VTXTABLE_BAND',
    bytes: '01 04 42414e44 41 01 02 d916 c516',
    state: {
      vtxTableBand: {
        vtxtable_band_number: 1,
        vtxtable_band_name: 'BAND',
        vtxtable_band_letter: 'A',
        vtxtable_band_is_factory_band: true,
        vtxtable_band_frequencies: [5849, 5829],
      },
    },
    request: 'MSP_SET_VTXTABLE_BAND',
  },
  {
    reply: 'MSP_VTXTABLE_POWERLEVEL',
    bytes: '02 1900 03 323520',
    state: {
      vtxTablePowerLevel: {
        vtxtable_powerlevel_number: 2,
        vtxtable_powerlevel_value: 25,
        vtxtable_powerlevel_label: '25 ',
      },
    },
    request: 'MSP_SET_VTXTABLE_POWERLEVEL',
  },

  // The strip ends with two bytes that belong to no light.
  {
    reply: 'MSP_LED_STRIP_CONFIG',
    api: ['1.44.0', '1.45.0'],
    bytes: '35104050 350a0000 0102',
    state: {
      ledStrip: [
        { x: 3, y: 5, functions: ['c', 't'], color: 0, directions: ['n'], parameters: 5 },
        { x: 3, y: 5, functions: [], color: 0, directions: [], parameters: 0 },
      ],
    },
    request: 'MSP_SET_LED_STRIP_CONFIG',
    sent: ['00 35104050', '01 350a0000'],
  },
  // Newer firmware may end it with more.
  {
    reply: 'MSP_LED_STRIP_CONFIG',
    api: ['1.46.0', '1.49.0'],
    bytes: '35103804 010203',
    state: { ledStrip: [{ x: 3, y: 5, functions: ['c', 't'], color: 0, directions: ['n'] }] },
    request: 'MSP_SET_LED_STRIP_CONFIG',
    sent: ['00 35103804'],
  },
  {
    reply: 'MSP_LED_STRIP_CONFIG',
    bytes: '0102',
    state: { ledStrip: [] },
    request: 'MSP_SET_LED_STRIP_CONFIG',
    sent: [],
  },
  {
    reply: 'MSP_LED_COLORS',
    bytes: '6701 ff 80  0000 00 ff',
    state: {
      ledColors: [
        { h: 359, s: 255, v: 128 },
        { h: 0, s: 0, v: 255 },
      ],
    },
    request: 'MSP_SET_LED_COLORS',
  },
  {
    reply: 'MSP_LED_STRIP_MODECOLOR',
    bytes: '00 01 02  06 07 08',
    state: {
      ledModeColors: [
        { mode: 0, direction: 1, color: 2 },
        { mode: 6, direction: 7, color: 8 },
      ],
    },
    request: 'MSP_SET_LED_STRIP_MODECOLOR',
    sent: ['000102', '060708'],
  },
  {
    reply: 'MSP2_GET_LED_STRIP_CONFIG_VALUES',
    bytes: 5,
    state: { ledConfigValues: { brightness: 0x80, rainbow_delta: 0x8281, rainbow_freq: 0x8483 } },
    request: 'MSP2_SET_LED_STRIP_CONFIG_VALUES',
  },

  {
    reply: 'MSP_BLACKBOX_CONFIG',
    api: ['1.44.0'],
    bytes: '02 01 02 03 2000 04 01000080',
    state: {
      blackbox: {
        supported: false,
        blackboxDevice: 1,
        blackboxRateNum: 2,
        blackboxRateDenom: 3,
        blackboxPDenom: 32,
        blackboxSampleRate: 4,
        blackboxDisabledMask: 0,
      },
    },
    request: 'MSP_SET_BLACKBOX_CONFIG',
    sent: '01 02 03 2000 04',
  },
  {
    reply: 'MSP_BLACKBOX_CONFIG',
    api: ['1.45.0', '1.49.0'],
    bytes: '01 01 02 03 2000 04 01000080',
    state: { blackbox: { supported: true, blackboxDisabledMask: 0x80000001 } },
    request: 'MSP_SET_BLACKBOX_CONFIG',
    sent: { 0: null },
  },
  {
    reply: 'MSP_DATAFLASH_SUMMARY',
    bytes: '03 00010000 00000080 04030201',
    state: {
      dataflash: {
        ready: true,
        supported: true,
        sectors: 256,
        totalSize: 0x80000000,
        usedSize: 0x01020304,
      },
    },
  },
  {
    reply: 'MSP_DATAFLASH_SUMMARY',
    bytes: '03 00010000 00000080 040302',
    state: { dataflash: { ready: false, supported: false, sectors: 0, totalSize: 0, usedSize: 0 } },
  },
  {
    reply: 'MSP_SDCARD_SUMMARY',
    bytes: '01 04 00 00010000 000000f0',
    state: {
      sdcard: {
        supported: true,
        state: 4,
        filesystemLastError: 0,
        freeSizeKB: 256,
        totalSizeKB: 0xf0000000,
      },
    },
  },
])

test('a canvas without size is none', () => {
  const board = connectedBoard('1.48.0')
  receive('MSP_OSD_CANVAS', '3514')
  receive('MSP_OSD_CANVAS', '0000')
  expect(board.osdCanvas).toEqual({ cols: 53, rows: 20 })
})

test('the transmitter may say nothing', () => {
  const board = connectedBoard('1.48.0')
  receive('MSP2_GET_VTX_DEVICE_STATUS', '04 01')
  expect(board.vtxDeviceStatus).toMatchObject({ deviceStatusType: 4, deviceIsReady: 1 })
  receive('MSP2_GET_VTX_DEVICE_STATUS', '')
  expect(board.vtxDeviceStatus).toBeNull()
})

test('a band without a letter gets a blank', () => {
  connectedBoard('1.48.0')
  expect(requests('MSP_SET_VTXTABLE_BAND')).toEqual(['0000200000'])
})
