import type { FlightController } from '@/msp/board/flightController'
import { getModeDisplayName } from '@/msp/board/modeDisplayName'

type Board = Pick<
  FlightController,
  'auxConfig' | 'auxConfigIds' | 'modeRanges' | 'rc' | 'rssiConfig'
>

/** The modes that a switch turns on, and the places of their channels among the AUX channels. */
const switchedModes = ({ auxConfig, auxConfigIds, modeRanges }: Board) =>
  auxConfig.map((name, place) => {
    const id = auxConfigIds[place] ?? -1
    const ranges = modeRanges.filter(
      ({ id: mode, range }) => mode === id && range.start < range.end,
    )
    return {
      id,
      name,
      channels: [...new Set(ranges.map(({ auxChannelIndex }) => auxChannelIndex))],
    }
  })

/** What each AUX channel is for. */
export function auxAssignments(board: Board): string[][] {
  const count = Math.max(0, board.rc.active_channels - 4)
  const assignments = Array.from({ length: count }, (): string[] => [])
  // Counted from 1, the four sticks included.
  assignments[board.rssiConfig.channel - 5]?.push('RSSI')
  for (const { id, name, channels } of switchedModes(board)) {
    for (const channel of channels) assignments[channel]?.push(getModeDisplayName(id, name))
  }
  return assignments
}

export const hasRescueSwitch = (board: Board): boolean =>
  switchedModes(board).some(({ name, channels }) => name === 'GPS RESCUE' && channels.length > 0)
