import { MspBuffer } from '../protocol/buffer'
import { MspCode } from '../protocol/codes'
import { counted, readOnly, rest, times, uint16, uint32, uint8 } from './kinds'
import type { Kind } from './kinds'
import { group, oneByOne, record, slots, whole } from './layout'
import type { Message } from './layout'
import {
  BAUD_RATES,
  serialPortFunctionMaskToFunctions,
  serialPortFunctionsToMask,
} from '../board/serialPorts'
import type { SerialPortFunction } from '../board/serialPorts'
import type { BoardState } from '../board/state'
import type {
  AdjustmentRange,
  ModeRange,
  ModeRangeExtra,
  SerialPort,
} from '../board/state/configuration'
import { readCharacters } from '../protocol/textField'
import { API_VERSION_1_45, API_VERSION_1_47, API_VERSION_1_48 } from '../board/versions'

/** How the pilot reaches the craft: receiver, modes and their switches, serial ports, GPS. */

/** A switch position: steps of 25 µs from 900 µs on. */
const position: Kind<number> = {
  read: (view) => 900 + 25 * uint8.read(view),
  write: (buffer, microseconds) => buffer.push8(Math.trunc((microseconds - 900) / 25)),
}
const range = record<ModeRange['range']>([
  [position, 'start'],
  [position, 'end'],
])

const modeRange = record<ModeRange>([
  [uint8, 'id'],
  [uint8, 'auxChannelIndex'],
  [range, 'range'],
])
const modeRangeExtra = record<ModeRangeExtra>([
  [uint8, 'id', { replyOnly: true }],
  [uint8, 'modeLogic'],
  [uint8, 'linkedTo'],
])

const adjustmentRange = record<AdjustmentRange>(
  [
    [uint8, 'slotIndex'],
    [uint8, 'auxChannelIndex'],
    [range, 'range'],
    [uint8, 'adjustmentFunction'],
    [uint8, 'auxSwitchChannelIndex'],
    [uint16, 'adjustmentCenter', { from: API_VERSION_1_48 }],
    [uint16, 'adjustmentScale', { from: API_VERSION_1_48 }],
  ],
  { adjustmentCenter: 0, adjustmentScale: 0 },
)
/** Whether it is one that a board can hold: there are 28 AUX channels at the most. */
const isAdjustment = ({ range, ...slot }: AdjustmentRange) =>
  Math.max(slot.auxChannelIndex, slot.auxSwitchChannelIndex) < 28 &&
  range.start <= range.end &&
  range.end <= 2100 &&
  Math.max(slot.adjustmentCenter, slot.adjustmentScale) <= 2000

const channelFailsafe = record<BoardState['rxFailConfig'][number]>([
  [uint8, 'mode'],
  [uint16, 'value'],
])

/** Names that each end with a semicolon. */
export const names = readOnly((view) =>
  readCharacters(view, view.remaining()).split(';').slice(0, -1),
)

const baudRate: Kind<string | null> = {
  read: (view) => BAUD_RATES[view.readU8() ?? -1] ?? null,
  write: (buffer, rate) => buffer.push8(BAUD_RATES.indexOf(rate ?? '')),
}
const functions = (mask: Kind<number>): Kind<SerialPortFunction[]> => ({
  read: (view, apiVersion) => serialPortFunctionMaskToFunctions(mask.read(view, apiVersion)),
  write: (buffer, chosen, apiVersion) =>
    mask.write(buffer, serialPortFunctionsToMask(chosen), apiVersion),
})
const serialPort = (mask: Kind<number>) =>
  record<SerialPort>([
    [uint8, 'identifier'],
    [functions(mask), 'functions'],
    [baudRate, 'msp_baudrate'],
    [baudRate, 'gps_baudrate'],
    [baudRate, 'telemetry_baudrate'],
    [baudRate, 'blackbox_baudrate'],
  ])

/** Each port takes an equal share of the payload, of which newer firmware may use more than we know. */
const sharedOut = <Value>(kind: Kind<Value>): Kind<Value[]> => ({
  ...counted(kind),
  read(view, apiVersion) {
    const count = uint8.read(view)
    const share = view.remaining() / count
    return Array.from({ length: count }, () => {
      const end = view.offset + share
      const value = kind.read(view, apiVersion)
      view.offset = Math.max(view.offset, Math.ceil(end))
      return value
    })
  },
})

export const receiverMessages: Message[] = [
  {
    reply: MspCode.MSP_RX_CONFIG,
    request: MspCode.MSP_SET_RX_CONFIG,
    ...group('rxConfig', [
      // What is unread here goes back as 0, whatever the board had.
      [uint8, 'serialrx_provider'],
      [uint16, 'stick_max'],
      [uint16, 'stick_center'],
      [uint16, 'stick_min'],
      [uint8, 'spektrum_sat_bind'],
      [uint16, 'rx_min_usec'],
      [uint16, 'rx_max_usec'],
      [uint8, 'rcInterpolation', { unread: true }],
      [uint8, 'rcInterpolationInterval', { unread: true }],
      [uint16, 'airModeActivateThreshold'],
      [uint8, 'rxSpiProtocol'],
      [uint32, 'rxSpiId'],
      [uint8, 'rxSpiRfChannelCount'],
      [uint8, 'fpvCamAngleDegrees'],
      [uint8, 'rcInterpolationChannels', { unread: true }],
      [uint8, 'rcSmoothingType', { unread: true }],
      [uint8, 'rcSmoothingSetpointCutoff'],
      [uint8, 'rcSmoothingThrottleCutoff', { from: API_VERSION_1_47 }],
      [uint8, 'rcSmoothingAutoFactorThrottle', { from: API_VERSION_1_47 }],
      [uint8, 'rcSmoothingFeedforwardCutoff', { before: API_VERSION_1_47 }],
      [uint8, 'rcSmoothingInputType', { before: API_VERSION_1_47, unread: true }],
      [uint8, 'rcSmoothingDerivativeType', { unread: true }],
      [uint8, 'usbCdcHidType'],
      [uint8, 'rcSmoothingAutoFactor'],
      [uint8, 'rcSmoothing'],
      [times(6, uint8), 'elrsUid', { from: API_VERSION_1_45 }],
      [uint8, 'elrsModelId', { from: API_VERSION_1_47 }],
    ]),
  },
  {
    reply: MspCode.MSP_RX_MAP,
    request: MspCode.MSP_SET_RX_MAP,
    ...whole('rcMap', rest(uint8)),
  },
  {
    reply: MspCode.MSP_RSSI_CONFIG,
    request: MspCode.MSP_SET_RSSI_CONFIG,
    ...group('rssiConfig', [[uint8, 'channel']]),
  },
  {
    reply: MspCode.MSP_RC_DEADBAND,
    request: MspCode.MSP_SET_RC_DEADBAND,
    ...group('rcDeadbandConfig', [
      [uint8, 'deadband'],
      [uint8, 'yaw_deadband'],
      [uint8, 'alt_hold_deadband'],
      [uint16, 'deadband3d_throttle'],
    ]),
  },
  {
    reply: MspCode.MSP_FAILSAFE_CONFIG,
    request: MspCode.MSP_SET_FAILSAFE_CONFIG,
    ...group('failsafeConfig', [
      [uint8, 'failsafe_delay'],
      [uint8, 'failsafe_off_delay'],
      [uint16, 'failsafe_throttle'],
      [uint8, 'failsafe_switch_mode'],
      [uint16, 'failsafe_throttle_low_delay'],
      [uint8, 'failsafe_procedure'],
    ]),
  },
  {
    reply: MspCode.MSP_RXFAIL_CONFIG,
    requestEach: MspCode.MSP_SET_RXFAIL_CONFIG,
    ...slots('rxFailConfig', rest(channelFailsafe), (channels) =>
      channels.every(({ value }) => value <= 2250),
    ),
    payloads: oneByOne(({ rxFailConfig }) => rxFailConfig, channelFailsafe),
  },

  { reply: MspCode.MSP_BOXNAMES, ...whole('auxConfig', names) },
  { reply: MspCode.MSP_BOXIDS, ...whole('auxConfigIds', rest(uint8)) },
  { reply: MspCode.MSP_MODE_RANGES, ...slots('modeRanges', rest(modeRange)) },
  {
    reply: MspCode.MSP_MODE_RANGES_EXTRA,
    read(view, board) {
      board.modeRangesExtra = counted(modeRangeExtra).read(view, board.apiVersion)
      // It has one for each slot, and names their number.
      const fits =
        view.remaining() === 0 && board.modeRangesExtra.length === board.modeRanges.length
      if (!fits) board.noteSlots('modeRanges', false)
    },
  },
  {
    requestEach: MspCode.MSP_SET_MODE_RANGE,
    payloads: ({ modeRanges, modeRangesExtra, apiVersion }) =>
      modeRanges.map((mode, place) => {
        const buffer = new MspBuffer().push8(place)
        modeRange.write(buffer, mode, apiVersion)
        const extra = modeRangesExtra[place] ?? { id: mode.id, modeLogic: 0, linkedTo: 0 }
        modeRangeExtra.write(buffer, extra, apiVersion)
        return buffer
      }),
  },
  {
    reply: MspCode.MSP_ADJUSTMENT_RANGES,
    requestEach: MspCode.MSP_SET_ADJUSTMENT_RANGE,
    ...slots('adjustmentRanges', rest(adjustmentRange), (list) => list.every(isAdjustment)),
    payloads: oneByOne(({ adjustmentRanges }) => adjustmentRanges, adjustmentRange),
  },

  {
    reply: MspCode.MSP2_COMMON_SERIAL_CONFIG,
    request: MspCode.MSP2_COMMON_SET_SERIAL_CONFIG,
    ...group('serialConfig', [[sharedOut(serialPort(uint32)), 'ports']]),
  },
  {
    reply: MspCode.MSP_TM_SERIAL_CONFIG,
    ...group('serialConfig', [[rest(serialPort(uint16)), 'ports']]),
  },

  {
    reply: MspCode.MSP_GPS_CONFIG,
    request: MspCode.MSP_SET_GPS_CONFIG,
    ...group('gpsConfig', [
      [uint8, 'provider'],
      [uint8, 'ublox_sbas'],
      [uint8, 'auto_config'],
      [uint8, 'auto_baud'],
      [uint8, 'home_point_once'],
      [uint8, 'ublox_use_galileo'],
    ]),
  },
  {
    reply: MspCode.MSP_GPS_RESCUE,
    request: MspCode.MSP_SET_GPS_RESCUE,
    ...group('gpsRescue', [
      [uint16, 'angle'],
      [uint16, 'returnAltitudeM'],
      [uint16, 'descentDistanceM'],
      [uint16, 'groundSpeed'],
      [uint16, 'throttleMin'],
      [uint16, 'throttleMax'],
      [uint16, 'throttleHover'],
      [uint8, 'sanityChecks'],
      [uint8, 'minSats'],
      [uint16, 'ascendRate'],
      [uint16, 'descendRate'],
      [uint8, 'allowArmingWithoutFix'],
      [uint8, 'altitudeMode'],
      [uint16, 'minStartDistM'],
      [uint16, 'initialClimbM'],
    ]),
  },
]
