import type { ChirpSettings } from '@/autotune/chirpLog'
import { useFlightControllerStore } from '@/msp/board/flightController'

/** The names of the craft that the log comes from and of the connected one, unless they are the same. */
export function findOtherCraft({ deviceUID, craftName: log }: ChirpSettings) {
  const { uid, craftName, name } = useFlightControllerStore().config
  const board = craftName || name
  const number = uid.map((word) => word.toString(16).padStart(8, '0')).join('')
  // A craft may have been renamed, so its name decides only where nothing better is known.
  const isOther =
    deviceUID && uid.some(Boolean)
      ? !deviceUID.toLowerCase().endsWith(number)
      : log && board && log !== board
  return isOther ? { log: log || '–', board: board || '–' } : undefined
}
