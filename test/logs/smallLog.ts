import { FLIGHT_LOG_START_MARKER } from '@/logviewer/model/logIndex'

/** A signed variable-byte number. */
export function signed(value: number): number[] {
  const bytes: number[] = []
  let rest = ((value << 1) ^ (value >> 31)) >>> 0
  for (; rest > 0x7f; rest >>>= 7) bytes.push((rest & 0x7f) | 0x80)
  return [...bytes, rest]
}

export const textBytes = (text: string): number[] => Array.from(text, (char) => char.charCodeAt(0))

export const endOfLog = [0x45, 255, ...textBytes('End of log\0')]

/** `frame('I', 0, 1000)` is the intra frame of iteration 0 at 1 ms. */
export const frame = (marker: string, ...values: number[]): number[] => [
  ...textBytes(marker),
  ...values.flatMap(signed),
]

/**
 * A log for tests whose frames can be written by hand: every value is a signed variable-byte number
 * without any prediction. `fields` gives the names by frame marker.
 */
export function smallLog(
  fields: Record<string, string[]>,
  frames: number[][],
  settings: Record<string, string> = {},
): Uint8Array {
  const lines = Object.entries(settings).map(([name, value]) => `${name}:${value}`)
  const { I = [] } = fields
  for (const [marker, names] of Object.entries({ ...fields, P: I })) {
    if (marker !== 'P') lines.push(`Field ${marker} name:${names}`)
    lines.push(`Field ${marker} predictor:${names.map(() => 0)}`)
    lines.push(`Field ${marker} encoding:${names.map(() => 0)}`)
  }
  const header = lines.map((line) => `H ${line}\n`).join('')
  return Uint8Array.from([...FLIGHT_LOG_START_MARKER, ...textBytes(header), ...frames.flat()])
}
