import type { FlightController } from '@/msp/board/flightController'

/** The axes in the order in which the board keeps their values. Their names are the same everywhere. */
export const axes = [
  { name: 'Roll', colour: 'var(--color-axis-roll)' },
  { name: 'Pitch', colour: 'var(--color-axis-pitch)' },
  { name: 'Yaw', colour: 'var(--color-axis-yaw)' },
] as const

/** A gain, of which a board that has not been asked yet says nothing. */
export const readGain = ({ pids }: FlightController, row: number, column: number) =>
  pids[row]?.[column] ?? 0

export function writeGain({ pids }: FlightController, row: number, column: number, value: number) {
  const gains = pids[row]
  if (gains) gains[column] = value
}
