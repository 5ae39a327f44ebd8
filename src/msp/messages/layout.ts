import { toRaw } from 'vue'
import { isAtLeast } from '@/shell/versions'
import { MspBuffer } from '../protocol/buffer'
import type { MspDataView } from '../protocol/dataView'
import type { FlightController } from '../board/flightController'
import type { Kind } from './kinds'
import type { BoardState, SlotList } from '../board/state'
import { NEWEST_API_VERSION } from '../board/versions'

/** A stretch of a payload: the same lines read it into the board's state and write it from there. */
export interface Layout {
  read(view: MspDataView, board: FlightController): void
  write(buffer: MspBuffer, board: FlightController): void
}

/**
 * A message that the board sends, the one that asks for it or changes it there, or both. A list goes
 * back in one request for each of its elements.
 */
export type Message =
  | { reply: number; read: Layout['read'] }
  | { request: number; write(buffer: MspBuffer, board: FlightController, argument?: number): void }
  | { requestEach: number; payloads(board: FlightController): MspBuffer[] }

interface Marks {
  /** The bytes are there only from this API version on. */
  from?: string
  /** The bytes are there only before this API version. */
  before?: string
  /** For requests, in place of `from`. */
  sentFrom?: string
  /** For replies, in place of `from`: the bytes are there when the whole payload has this length. */
  minLength?: number
  /** Requests do not have the bytes. */
  replyOnly?: boolean
  /** Replies have the bytes, but the field does not take them. */
  unread?: boolean
}

/** A field of a record, and how it travels. Without a name, the bytes mean nothing yet. */
type Row<Fields> =
  | {
      [Name in keyof Fields]-?: [
        kind: Kind<Exclude<Fields[Name], undefined>>,
        name: Name,
        marks?: Marks,
      ]
    }[keyof Fields]
  | [kind: Kind<unknown>, name: undefined, marks?: Marks]

export const reserved = (length: number, marks?: Marks): [Kind<unknown>, undefined, Marks?] => [
  {
    read: (view) => (view.offset += length),
    write: (buffer) => buffer.push(...Array<number>(length).fill(0)),
  },
  undefined,
  marks,
]

const isWithin = (apiVersion: string, from?: string, before?: string) =>
  (!from || isAtLeast(apiVersion, from)) && !(before && isAtLeast(apiVersion, before))

const isInReply = ({ from, before, minLength = 0 }: Marks, view: MspDataView, apiVersion: string) =>
  view.byteLength >= minLength && isWithin(apiVersion, from, before)

const isInRequest = ({ from, sentFrom = from, before, replyOnly }: Marks, apiVersion: string) =>
  !replyOnly && isWithin(apiVersion, sentFrom, before)

const isSameList = (old: unknown, value: unknown) =>
  Array.isArray(old) &&
  Array.isArray(value) &&
  old.length === value.length &&
  value.every((entry, i) => entry === old[i])

/** Leaves what has not changed, so that nothing that shows it is drawn again. Most replies repeat. */
export function put<Fields, Name extends keyof Fields>(
  fields: Fields,
  name: Name,
  value: Fields[Name],
) {
  const old = toRaw(fields[name])
  if (old !== value && !isSameList(old, value)) fields[name] = value
}

function readRows<Fields>(
  rows: Row<Fields>[],
  view: MspDataView,
  fields: Fields,
  apiVersion: string,
): Fields {
  for (const [kind, name, marks = {}] of rows) {
    if (!isInReply(marks, view, apiVersion)) continue
    const value = kind.read(view, apiVersion) as Fields[keyof Fields]
    if (name && !marks.unread) put(fields, name, value)
  }
  return fields
}

function writeRows<Fields>(
  rows: Row<Fields>[],
  buffer: MspBuffer,
  fields: Fields,
  apiVersion: string,
) {
  for (const [kind, name, marks = {}] of rows) {
    if (!isInRequest(marks, apiVersion)) continue
    const value = name && fields[name]
    kind.write(buffer, value as Exclude<Fields[keyof Fields], undefined>, apiVersion)
  }
}

/** A value of several fields, in wire order. Fields that the board does not send come from `absent`. */
export const record = <Fields extends object>(
  rows: Row<Fields>[],
  absent?: Partial<Fields>,
): Kind<Fields> => ({
  read: (view, apiVersion) => readRows(rows, view, { ...absent } as Fields, apiVersion),
  write: (buffer, fields, apiVersion) => writeRows(rows, buffer, fields, apiVersion),
})

const fieldsOf = <Fields>(find: (board: BoardState) => Fields, rows: Row<Fields>[]): Layout => ({
  read(view, board) {
    readRows(rows, view, find(board), board.config.apiVersion)
  },
  write: (buffer, board) => writeRows(rows, buffer, find(board), board.config.apiVersion),
})

/** Fields of one group of the state, in wire order. */
export const group = <Name extends keyof BoardState>(name: Name, rows: Row<BoardState[Name]>[]) =>
  fieldsOf((board) => board[name], rows)

/** A group that is one value, mostly a list. */
export const whole = <Name extends keyof BoardState>(name: Name, kind: Kind<BoardState[Name]>) =>
  fieldsOf((board) => board, [[kind, name] as Row<BoardState>])

/**
 * A list of settings. Firmware newer than this application may have longer elements: they leave a rest, or
 * their values make no sense, and nothing of them is taken.
 */
export function slots<Name extends SlotList>(
  name: Name,
  kind: Kind<BoardState[Name]>,
  makesSense: (list: BoardState[Name]) => boolean = () => true,
): Layout {
  const list = whole(name, kind)
  return {
    ...list,
    read(view, board) {
      list.read(view, board)
      const isKnown = isAtLeast(NEWEST_API_VERSION, board.apiVersion)
      board.noteSlots(name, !view.exhausted && (isKnown || makesSense(board[name])))
    },
  }
}

/** The payloads of a list that goes back element by element, each behind its place in the list. */
export const oneByOne =
  <Element>(
    list: (board: BoardState) => Element[],
    element: Kind<Element>,
    { numbered = true } = {},
  ) =>
  (board: FlightController) =>
    list(board).map((value, place) => {
      const buffer = new MspBuffer()
      if (numbered) buffer.push8(place)
      element.write(buffer, value, board.apiVersion)
      return buffer
    })

/** What follows from a reply once it is read. */
export const afterwards = (act: (board: FlightController) => void): Layout => ({
  read: (_, board) => act(board),
  write() {},
})

export const inOrder = (...parts: Layout[]): Layout => ({
  read: (view, board) => parts.forEach((part) => part.read(view, board)),
  write: (buffer, board) => parts.forEach((part) => part.write(buffer, board)),
})
