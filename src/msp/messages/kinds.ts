import type { MspBuffer } from '../protocol/buffer'
import type { MspDataView } from '../protocol/dataView'
import { getText, readCharacters, textBytes } from '../protocol/textField'

/** How one value stands in a payload. */
export interface Kind<Value> {
  read(view: MspDataView, apiVersion: string): Value
  write(buffer: MspBuffer, value: Value, apiVersion: string): void
}

/** A number that a short payload lacks is `null`, whatever its type says; it reckons as 0. */
const number = (
  read: (view: MspDataView) => number | null,
  write: (buffer: MspBuffer, value: number) => void,
) => ({ read: read as (view: MspDataView) => number, write })

const push8 = (buffer: MspBuffer, value: number) => buffer.push8(value)
const push16 = (buffer: MspBuffer, value: number) => buffer.push16(value)
const push32 = (buffer: MspBuffer, value: number) => buffer.push32(value)

export const uint8 = number((view) => view.readU8(), push8)
export const uint16 = number((view) => view.readU16(), push16)
export const uint32 = number((view) => view.readU32(), push32)
export const int8 = number((view) => view.read8(), push8)
export const int16 = number((view) => view.read16(), push16)
export const int32 = number((view) => view.read32(), push32)

/** A value that travels as a number of small steps. */
export const inSteps =
  (stepsPerUnit: number) =>
  (kind: Kind<number>, toWhole = Math.round): Kind<number> => ({
    read: (view, apiVersion) => kind.read(view, apiVersion) / stepsPerUnit,
    write: (buffer, value, apiVersion) =>
      kind.write(buffer, toWhole(value * stepsPerUnit), apiVersion),
  })

export const tenths = inSteps(10)
export const hundredths = inSteps(100)

export const flag: Kind<boolean> = {
  read: (view) => Boolean(view.readU8()),
  write: (buffer, value) => buffer.push8(value ? 1 : 0),
}

/** A length and that many characters. */
export const shortText: Kind<string> = {
  read: getText,
  write(buffer, text) {
    const bytes = textBytes(text, 255)
    buffer.push(bytes.length, ...bytes)
  },
}

/** Characters up to the end of the payload. The board takes only so many back. */
export const restOfText = (room: number): Kind<string> => ({
  read: (view) => readCharacters(view, view.remaining()),
  write: (buffer, text) => buffer.push(...textBytes(text, room)),
})

/** What the board alone decides. */
export const readOnly = <Value>(read: Kind<Value>['read']): Kind<Value> => ({ read, write() {} })

export const characters = (count: number) => readOnly((view) => readCharacters(view, count))
export const lowestBit = readOnly((view) => (uint8.read(view) & 1) === 1)

/** A list of fixed length: one value of each kind. */
export const sequence = <Value>(...kinds: Kind<Value>[]): Kind<Value[]> => ({
  read: (view, apiVersion) => kinds.map((kind) => kind.read(view, apiVersion)),
  write: (buffer, values, apiVersion) =>
    kinds.forEach((kind, i) => kind.write(buffer, values[i] as Value, apiVersion)),
})
export const times = <Value>(count: number, kind: Kind<Value>) =>
  sequence(...Array<Kind<Value>>(count).fill(kind))

/** A list that fills the payload but for its last bytes. What is left over is no element. */
export const rest = <Value>(kind: Kind<Value>, bytesAfter = 0): Kind<Value[]> => ({
  read(view, apiVersion) {
    const values: Value[] = []
    while (view.remaining() > bytesAfter) {
      const value = kind.read(view, apiVersion)
      if (view.exhausted || view.remaining() < bytesAfter) break
      values.push(value)
    }
    return values
  },
  write: (buffer, values, apiVersion) =>
    values.forEach((value) => kind.write(buffer, value, apiVersion)),
})

/** A number and that many elements. */
export const counted = <Value>(kind: Kind<Value>, count = uint8): Kind<Value[]> => ({
  read: (view, apiVersion) =>
    Array.from({ length: count.read(view) }, () => kind.read(view, apiVersion)),
  write(buffer, values, apiVersion) {
    count.write(buffer, values.length)
    rest(kind).write(buffer, values, apiVersion)
  },
})
