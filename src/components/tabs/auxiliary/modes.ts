import { bitCheck } from '@/msp/board/bits'
import type { FlightController } from '@/msp/board/flightController'
import { getModeDisplayName } from '@/msp/board/modeDisplayName'
import type { BoardConfig } from '@/msp/board/state'
import type { ModeRange, ModeRangeExtra } from '@/msp/board/state/configuration'
import { channelScale, normalizeRange } from '../shared/channelRange'
import { automaticChannel, automaticChannelByte, modeRangesToEntries } from '../shared/modeRanges'
import type { ModeEntry, RangeEntry } from '../shared/modeRanges'

export interface Mode {
  id: number
  /** Its place in the board's list, and its bit among the active modes. */
  index: number
  /** As the board calls it. */
  name: string
  entries: ModeEntry[]
}

/** The tab's working copy. */
export interface ModeSettings {
  modes: Mode[]
  /**
   * Conditions of modes that the board does not offer now, such as the rescue while GPS is off. They
   * are not shown, and saved as they were.
   */
  others: Pick<Mode, 'id' | 'entries'>[]
  slotCount: number
}

export function readModes(
  board: Pick<FlightController, 'auxConfig' | 'auxConfigIds' | 'modeRanges' | 'modeRangesExtra'>,
): ModeSettings {
  const slots = modeRangesToEntries(board.modeRanges, board.modeRangesExtra)
  const entriesOf = (mode: number) =>
    slots.filter(({ id }) => id === mode).map(({ entry }) => entry)
  const modes = board.auxConfig.map((name, index) => {
    const id = board.auxConfigIds[index] ?? -1
    return { id, index, name, entries: entriesOf(id) }
  })
  const others = new Set(slots.map(({ id }) => id))
  for (const { id } of modes) others.delete(id)
  return {
    modes,
    others: [...others].map((id) => ({ id, entries: entriesOf(id) })),
    slotCount: board.modeRanges.length,
  }
}

const emptyRange = { start: channelScale.min, end: channelScale.min }
type Slot = [ModeRange, ModeRangeExtra]

function toSlot(id: number, entry: ModeEntry): Slot[] {
  const { modeLogic } = entry
  if (entry.kind === 'link') {
    const { linkedTo } = entry
    if (linkedTo === 0) return []
    return [
      [
        { id, auxChannelIndex: 0, range: emptyRange },
        { id, modeLogic, linkedTo },
      ],
    ]
  }
  const [start, end] = normalizeRange(entry.sliderRange)
  const auxChannelIndex =
    entry.auxChannelIndex === automaticChannel ? automaticChannelByte : entry.auxChannelIndex
  return [
    [
      { id, auxChannelIndex, range: { start, end } },
      { id, modeLogic, linkedTo: 0 },
    ],
  ]
}

/** The slots as the board is to hold them, the free ones included. */
export function entriesToModeRanges({ modes, others, slotCount }: ModeSettings) {
  const slots = [...modes, ...others].flatMap(({ id, entries }) =>
    entries.flatMap((entry) => toSlot(id, entry)),
  )
  const usedCount = slots.length
  while (slots.length < slotCount) {
    slots.push([
      { id: 0, auxChannelIndex: 0, range: emptyRange },
      { id: 0, modeLogic: 0, linkedTo: 0 },
    ])
  }
  return {
    modeRanges: slots.map(([range]) => range),
    modeRangesExtra: slots.map(([, extra]) => extra),
    usedCount,
  }
}

/** What a mode's row tells by its colour; a mode without conditions tells nothing. */
export function modeState({ index, entries }: Mode, config: BoardConfig) {
  if (entries.length === 0) return undefined
  // The board tells of 32 modes; a shift by more starts over at the first.
  if (index < 32 && bitCheck(config.mode, index)) return 'on'
  // The last reason not to arm is the switch itself: it was on before the board was ready.
  const { armingDisableCount, armingDisableFlags } = config
  const isBlocked =
    index === 0 && armingDisableCount > 0 && bitCheck(armingDisableFlags, armingDisableCount - 1)
  return isBlocked ? 'disabled' : 'off'
}

/** The modes to show. One letter finds too much to count as a search. */
export function visibleModes(modes: readonly Mode[], search: string, hideUnused: boolean): Mode[] {
  const text = search.trim().toLowerCase()
  const hidesUnused = hideUnused && modes.some(({ entries }) => entries.length > 0)
  return modes.filter(
    ({ id, name, entries }) =>
      (entries.length > 0 || !hidesUnused) &&
      (text.length < 2 || getModeDisplayName(id, name).toLowerCase().includes(text)),
  )
}

/** The key of the text that explains a mode, if there is one: POS_HOLD's ends in POSHold. */
export function modeHelpKey(name: string): string {
  const pieces = name.replace(/\s/g, '').split('/')
  const inWords = pieces.map((piece) =>
    piece
      .split('_')
      .map(
        (word, i) =>
          word.charAt(0).toUpperCase() + (i > 0 ? word.slice(1).toLowerCase() : word.slice(1)),
      )
      .join(''),
  )
  return `auxiliaryHelpMode_${inWords.join('::')}`
}

type Channels = readonly (number | null)[]

/**
 * The channel that has moved most between two replies, if it was a switch and not a slow stick. One that
 * the receiver has just begun to send has not moved.
 */
function flippedChannel(before: Channels, now: Channels): number | undefined {
  const changes = now.map((value, channel) =>
    Math.abs((value ?? 0) - (before[channel] ?? value ?? 0)),
  )
  const largest = Math.max(...changes)
  return largest < 100 ? undefined : changes.indexOf(largest)
}

/** Gives the ranges that wait for a channel the one whose switch the pilot flips. */
export function createChannelFinder() {
  let before: Channels | undefined

  /** Called with each reply, and the channel that carries RSSI, counted from 1. */
  return function findChannel(modes: readonly Mode[], channels: Channels, rssiChannel: number) {
    const waiting = modes
      .flatMap(({ entries }) => entries)
      .filter(
        (entry): entry is RangeEntry =>
          entry.kind === 'range' && entry.auxChannelIndex === automaticChannel,
      )
    const flipped = before && flippedChannel(before, channels)
    before = waiting.length > 0 ? channels : undefined
    if (flipped === undefined || flipped < 4 || flipped === rssiChannel - 1) return
    for (const entry of waiting) entry.auxChannelIndex = flipped - 4
  }
}
