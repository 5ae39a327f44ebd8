import type { MspBuffer } from './buffer'
import type { MspDataView } from './dataView'
import type { BoardState } from './state'

/** A stretch of a payload: the same lines read it into the board's state and write it from there. */
export interface Layout {
  read(view: MspDataView, board: BoardState): void
  write(buffer: MspBuffer, board: BoardState): void
}

interface NumberKind {
  read(view: MspDataView): number | null
  write(buffer: MspBuffer, value: number): void
}

export const uint8: NumberKind = {
  read: (view) => view.readU8(),
  write: (buffer, value) => buffer.push8(value),
}
export const uint16: NumberKind = {
  read: (view) => view.readU16(),
  write: (buffer, value) => buffer.push16(value),
}

type NumberIn<Group> = {
  [Field in keyof Group]: Group[Field] extends number ? Field : never
}[keyof Group]

/** Fields of one group of the state, in wire order. */
export const group = <Name extends keyof BoardState>(
  name: Name,
  fields: [NumberKind, NumberIn<BoardState[Name]>][],
): Layout => ({
  read(view, board) {
    // A field that a short payload lacks becomes `null`.
    const values = board[name] as Record<PropertyKey, number | null>
    for (const [kind, field] of fields) values[field] = kind.read(view)
  },
  write(buffer, board) {
    const values = board[name] as Record<PropertyKey, number>
    for (const [kind, field] of fields) kind.write(buffer, values[field] ?? 0)
  },
})

/** Bytes that mean nothing yet. */
export const reserved = (length: number): Layout => ({
  read(view) {
    view.offset += length
  },
  write(buffer) {
    for (let i = 0; i < length; i++) buffer.push8(0)
  },
})

export const inOrder = (...parts: Layout[]): Layout => ({
  read: (view, board) => parts.forEach((part) => part.read(view, board)),
  write: (buffer, board) => parts.forEach((part) => part.write(buffer, board)),
})
