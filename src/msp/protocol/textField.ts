/*
 * Reads and writes the text fields of messages, in which a character takes one byte, so code
 * points above 255 keep only their low eight bits and do not come back as they were.
 */
import type { MspBuffer } from './buffer'
import type { MspDataView } from './dataView'

export const MspTextType = {
  PILOT_NAME: 1,
  CRAFT_NAME: 2,
  PID_PROFILE_NAME: 3,
  RATE_PROFILE_NAME: 4,
  BUILDKEY: 5,
  RELEASENAME: 6,
  CUSTOM_MSG_0: 7,
  BATTERY_PROFILE_NAME: 11,
} as const
export type MspTextType = (typeof MspTextType)[keyof typeof MspTextType]

export function readCharacters(view: MspDataView, count: number): string {
  let text = ''
  for (let i = 0; i < count; i++) text += String.fromCharCode(view.readU8() ?? 0)
  return text
}

/** A length and that many characters of one byte. */
export const getText = (view: MspDataView): string => readCharacters(view, view.readU8() ?? 0)

/** The characters that there is room for, a byte each. */
export const textBytes = (text: string, room: number): number[] =>
  [...text].slice(0, room).map((character) => (character.codePointAt(0) ?? 0) & 0xff)

export function setText(buffer: MspBuffer, type: number, text: string, maximumLength: number) {
  // The length that is sent is that of the cut text: "Falcon" with room for 4 gives the type, 4
  // and the bytes of "Falc".
  const bytes = textBytes(text, maximumLength)
  buffer.push(type, bytes.length, ...bytes)
}
