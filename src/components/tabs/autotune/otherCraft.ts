import type { ChirpSettings } from '@/autotune/chirpLog'
import { useFlightControllerStore } from '@/msp/board/flightController'

/** The names of the craft that the log comes from and of the connected one, unless they are the same. */
export function findOtherCraft({ deviceUID = '', craftName: log }: ChirpSettings) {
  const { uid, craftName, name } = useFlightControllerStore().config
  const board = craftName || name
  // Recorders differ in how they write it: with capitals, or without the zeros before a word.
  const number = uid.map((word) => `0*${word.toString(16)}`).join('')
  // A craft may have been renamed, so its name decides only where nothing better is known.
  const isOther =
    /[1-9a-f]/i.test(deviceUID) && uid.some(Boolean)
      ? !new RegExp(`^(0x)?${number}$`, 'i').test(deviceUID)
      : log && board && log !== board
  return isOther ? { log: log || '–', board: board || '–' } : undefined
}
