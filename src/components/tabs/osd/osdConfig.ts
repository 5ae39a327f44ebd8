import type { FlightController } from '@/msp/board/flightController'
import { bitCheck } from '@/msp/board/bits'
import { API_VERSION_1_45, API_VERSION_1_46, API_VERSION_1_47 } from '@/msp/board/versions'
import { MspBuffer } from '@/msp/protocol/buffer'
import type { MspDataView } from '@/msp/protocol/dataView'
import { t } from '@/shell/i18n'
import { elementsOf, statisticsOf, unknown, warningsOf } from './elements'
import type { Element, Entry } from './elements'

/** What a board tells of its OSD, and how it is told. */

export interface Alarm {
  label: () => string
  value: number
  min?: number
  max?: number
}

/** A statistic or a warning. */
export interface Switch extends Entry {
  index: number
  enabled: boolean
}

export interface DisplayItem extends Element {
  index: number
  /** Of its first character: row × columns + column. */
  position: number
  /** For each OSD profile. */
  isVisible: boolean[]
  variant: number
  /** Newer than this application, which knows neither its size nor its look. */
  ignoreSize: boolean
  /**
   * The row and column behind a position, for which the screen may have no room: as read from the
   * board, or from before its format was changed.
   */
  wanted?: WantedPlace & { shownAt: number }
  /** Whether it shows in profiles that the board has not told of. Goes back as it came. */
  otherProfiles?: number
}

export interface Timer {
  index: number
  src: number
  precision: number
  alarm: number
}

export interface Place {
  x: number
  y: number
}

interface WantedPlace extends Place {
  /** Where the element was when the board told of it. */
  isRead?: true
}

export interface ScreenSize extends Place {
  total: number
}

/** What the OSD is drawn by, and whether it is there. */
const readState = (flags: number, board: FlightController) => {
  const has = (bit: number) => bitCheck(flags, bit)
  const haveFbOsdConfigured = has(2)
  const isChipConfigured = has(4) || has(3)
  const haveAirbotTheiaOsdDevice = has(7) && board.isApiVersionSupported(API_VERSION_1_47)
  return {
    haveSomeOsd: flags !== 0,
    haveOsdFeature: has(0),
    haveFbOsdConfigured,
    haveMax7456Configured: has(4),
    haveMax7456FontDeviceConfigured: isChipConfigured || haveFbOsdConfigured,
    haveAirbotTheiaOsdDevice,
    isMax7456FontDeviceDetected:
      ((isChipConfigured || haveAirbotTheiaOsdDevice) && has(5)) || haveFbOsdConfigured,
    isMspDevice: has(6) && board.isApiVersionSupported(API_VERSION_1_45),
  }
}

export const emptyOsd = (board: FlightController) => ({
  videoSystem: null as number | null,
  /** The format that the elements were placed in. */
  videoSystemRead: null as number | null,
  unitMode: null as number | null,
  state: readState(0, board),
  alarms: {} as Record<string, Alarm>,
  displayItems: [] as DisplayItem[],
  statItems: [] as Switch[],
  warnings: [] as Switch[],
  /** All of them as bits, also those that the board has no warning for. */
  warningFlags: 0,
  timers: [] as Timer[],
  osdProfiles: { number: 1, selected: 0 },
  parameters: { overlayRadioMode: 0, cameraFrameWidth: 24, cameraFrameHeight: 11 },
  canvas: null as { cols: number; rows: number } | null,
})
export type OsdConfig = ReturnType<typeof emptyOsd>

/** What is not known yet, or chosen by the camera, is taken for PAL. */
const videoSizes = [
  { cols: 30, rows: 16 },
  { cols: 30, rows: 16 },
  { cols: 30, rows: 13 },
  { cols: 53, rows: 20 },
]
const HD = 3

/** A frame buffer has one size for every video format; others have theirs for HD only. */
export function screenSize({ videoSystem, state, canvas }: OsdConfig): ScreenSize {
  const isCanvas = canvas && (state.haveFbOsdConfigured || videoSystem === HD)
  const { cols, rows } =
    (isCanvas && canvas) || (videoSizes[videoSystem ?? 0] ?? { cols: 30, rows: 16 })
  return { x: cols, y: rows, total: cols * rows }
}

/** The wide canvas of a frame buffer is only readable with small characters. */
export const requiresFbSmallFont = ({ state, canvas }: OsdConfig) =>
  state.haveFbOsdConfigured && canvas !== null && canvas.cols > 30

const firstVisibleBit = 11
const visibleBits = 7 << firstVisibleBit
/** A board that reports no profile still has the elements' first bit. */
const profileCount = (osd: OsdConfig) => osd.osdProfiles.number || 1

/** On the screen, as near to that place as there is room. */
function fit(place: WantedPlace, size: Place) {
  const position = Math.min(place.y, size.y - 1) * size.x + Math.min(place.x, size.x - 1)
  return { position, wanted: { ...place, shownAt: position } }
}

/** An element as the board keeps it: column, row, the profiles that show it, and its variant. */
export function unpackPosition(word: number, size: Place, profiles: number) {
  const column = (word & 31) | ((word >> 5) & 32)
  return {
    ...fit({ x: column, y: (word >> 5) & 31, isRead: true }, size),
    isVisible: Array.from({ length: profiles }, (_, profile) =>
      bitCheck(word, firstVisibleBit + profile),
    ),
    otherProfiles: word & visibleBits & (visibleBits << profiles),
    variant: word >> 14,
  }
}

type Placed = Pick<DisplayItem, 'position' | 'wanted'>
type Packed = Placed & Pick<DisplayItem, 'isVisible' | 'variant' | 'otherProfiles'>

const placeOf = ({ position, wanted }: Placed, { x: columns }: Place): WantedPlace =>
  wanted?.shownAt === position
    ? wanted
    : { x: position % columns, y: Math.floor(position / columns) }

/** What nobody has moved stays, even where the format that it was read in has no such column. */
export function packPosition(item: Packed, size: Place, isFormatRead: boolean): number {
  const { position, isVisible, variant, otherProfiles = 0 } = item
  const place = placeOf(item, size)
  const { x, y } = place.isRead && isFormatRead ? place : placeOf({ position }, size)
  const visible = isVisible.reduce(
    (bits, isOn, profile) => bits | (Number(isOn) << (firstVisibleBit + profile)),
    otherProfiles,
  )
  return (variant << 14) | visible | ((x & 32) << 5) | ((y & 31) << 5) | (x & 31)
}

export const unpackTimer = (word: number) => ({
  src: word & 15,
  precision: (word >> 4) & 15,
  alarm: word >> 8,
})
export const packTimer = ({ src, precision, alarm }: Timer) =>
  (src & 15) | ((precision & 15) << 4) | ((alarm & 255) << 8)

const list = <Item>(count: number | null, make: (index: number) => Item) =>
  Array.from({ length: count ?? 0 }, (_, index) => make(index))

const switches = (
  known: readonly Entry[],
  states: readonly boolean[],
  makeUnknown: (number: number) => Entry,
): Switch[] =>
  states.map((enabled, index) => ({
    ...(known[index] ?? makeUnknown(index - known.length + 1)),
    index,
    enabled,
  }))

function displayItems(words: readonly number[], osd: OsdConfig, board: FlightController) {
  const known = elementsOf(board)
  const size = screenSize(osd)
  return words.map((word, index): DisplayItem => ({
    ...(known[index] ?? unknown.element(index - known.length + 1)),
    ignoreSize: index >= known.length,
    index,
    ...unpackPosition(word, size, profileCount(osd)),
  }))
}

/** Reads MSP_OSD_CONFIG. Without an OSD, a board says no more than that. */
export function readOsdConfig(data: MspDataView, board: FlightController): OsdConfig {
  const osd = { ...emptyOsd(board), canvas: board.osdCanvas }
  const flags = data.readU8() ?? 0
  osd.state = readState(flags, board)
  if (flags === 0) return osd

  const number = () => data.readU8() ?? 0
  const long = () => data.readU16() ?? 0
  osd.videoSystem = osd.videoSystemRead = data.readU8()
  let elementCount = elementsOf(board).length
  if (osd.state.haveOsdFeature) {
    osd.unitMode = data.readU8()
    const rssi = number()
    const cap = long()
    data.readU8()
    elementCount = number()
    osd.alarms = {
      rssi: { label: () => t('osdTimerAlarmOptionRssi'), value: rssi, min: 0, max: 100 },
      cap: { label: () => t('osdTimerAlarmOptionCapacity'), value: cap, min: 0, max: 20000 },
      alt: { label: () => t('osdTimerAlarmOptionAltitude'), value: long(), min: 0, max: 10000 },
    }
  }

  const words = list(Math.min(elementCount, data.remaining() >> 1), long)
  const statistics = statisticsOf(board)
  const states = list(data.readU8(), () => data.readU8() === 1)
  if (states.length !== statistics.length) {
    console.log(
      `Firmware is transmitting a different number of statistics (${states.length}) to what the configurator is expecting (${statistics.length})`,
    )
  }
  osd.statItems = switches(statistics, states, unknown.statistic)

  osd.timers = list(data.readU8(), (index) => ({ index, ...unpackTimer(long()) }))

  // The first 16 of them alone, for older applications.
  long()
  const warningCount = data.readU8()
  osd.warningFlags = data.readU32() ?? 0
  const enabled = list(warningCount, (index) => bitCheck(osd.warningFlags, index))
  osd.warnings = switches(warningsOf(board), enabled, unknown.warning)

  osd.osdProfiles = { number: number(), selected: Math.max(0, number() - 1) }
  osd.parameters = {
    overlayRadioMode: number(),
    cameraFrameWidth: number(),
    cameraFrameHeight: number(),
  }
  if (board.isApiVersionSupported(API_VERSION_1_46)) {
    const label = () => t('osdTimerAlarmOptionLinkQuality')
    osd.alarms.link_quality = { label, value: long(), min: 0, max: 100 }
  }
  if (board.isApiVersionSupported(API_VERSION_1_47)) {
    const label = () => t('osdTimerAlarmOptionRssiDbm')
    osd.alarms.rssi_dbm = { label, value: data.read16() ?? 0, min: -130, max: 0 }
  }
  osd.displayItems = displayItems(words, osd, board)
  return osd
}

/** The demo board's OSD: everything that its firmware has, switched off and in the top left corner. */
export function demoOsd(board: FlightController, described: Partial<OsdConfig>): OsdConfig {
  const osd = { ...emptyOsd(board), ...described }
  const off = (entries: readonly Entry[]) =>
    entries.map((entry, index) => ({ ...entry, index, enabled: false }))
  osd.statItems = off(statisticsOf(board))
  osd.warnings = off(warningsOf(board))
  osd.timers = list(3, (index) => ({ index, ...unpackTimer(0) }))
  osd.displayItems = displayItems(Array<number>(77).fill(0), osd, board)
  return osd
}

/** Everything that is not sent piece by piece. */
function encodeGeneral(osd: OsdConfig, board: FlightController): MspBuffer {
  const alarm = (name: string) => osd.alarms[name]?.value ?? 0
  const payload = new MspBuffer().push8(255).push8(osd.videoSystem ?? 0)
  if (!osd.state.haveOsdFeature) return payload

  const warnings = osd.warnings.reduce(
    (bits, { enabled }, i) => (enabled ? bits | (1 << i) : bits & ~(1 << i)),
    osd.warningFlags,
  )
  payload
    .push8(osd.unitMode ?? 0)
    .push8(alarm('rssi'))
    .push16(alarm('cap'))
  payload.push16(0).push16(alarm('alt')).push16(warnings).push32(warnings)
  payload.push8(osd.osdProfiles.selected + 1).push8(osd.parameters.overlayRadioMode)
  payload.push8(osd.parameters.cameraFrameWidth).push8(osd.parameters.cameraFrameHeight)
  if (board.isApiVersionSupported(API_VERSION_1_46)) payload.push16(alarm('link_quality'))
  if (board.isApiVersionSupported(API_VERSION_1_47)) payload.push16(alarm('rssi_dbm'))
  return payload
}

/** The payloads of MSP_SET_OSD_CONFIG, in the order in which they are sent. */
export function encodeOsdConfig(osd: OsdConfig, board: FlightController): MspBuffer[] {
  const size = screenSize(osd)
  const isFormatRead = osd.videoSystem === osd.videoSystemRead
  return [
    encodeGeneral(osd, board),
    ...osd.displayItems.map((item) =>
      new MspBuffer().push8(item.index).push16(packPosition(item, size, isFormatRead)),
    ),
    ...osd.timers.map((timer) =>
      new MspBuffer().push8(254).push8(timer.index).push16(packTimer(timer)),
    ),
    // Four bytes long, by which the board tells a statistic from an element.
    ...osd.statItems.map(({ index, enabled }) =>
      new MspBuffer().push8(index).push16(Number(enabled)).push8(0),
    ),
  ]
}

/** Keeps an element's row and column when the screen changes its size, as far as they are still there. */
export function refitItem(item: DisplayItem, from: ScreenSize, to: ScreenSize): void {
  Object.assign(item, fit(placeOf(item, from), to))
}
