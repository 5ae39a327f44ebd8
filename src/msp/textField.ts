/*
 * Reads and writes MSP text fields that hold one byte per character. The two directions do not
 * mirror each other: `setText` puts a type byte before the length, while `getText` expects the
 * view to stand at the length already.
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

export const readCharacters = (view: MspDataView, count: number): string =>
  Array.from({ length: count }, () => String.fromCharCode(view.readU8() ?? 0)).join('')

/** A length and that many characters of one byte. */
export const getText = (view: MspDataView): string => readCharacters(view, view.readU8() ?? 0)

export function setText(buffer: MspBuffer, type: MspTextType, text: string, maximumLength: number) {
  // Spreading splits by code point, so the limit cannot cut a surrogate pair in half.
  const characters = [...text].slice(0, maximumLength)
  buffer.push8(type).push8(characters.length)
  for (const character of characters) buffer.push8(character.codePointAt(0) ?? 0)
}
