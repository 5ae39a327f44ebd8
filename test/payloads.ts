/** For the tests of messages: payloads as the board sends and gets them. */

import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { BeeperSet, dshotBeaconNames } from '@/msp/board/beeperSet'
import { MspCode } from '@/msp/protocol/codes'
import type { MspCodeName } from '@/msp/protocol/codes'
import { MspDataView } from '@/msp/protocol/dataView'
import { FeatureSet } from '@/msp/board/featureSet'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { crunch } from '@/msp/messages/mspHelper'
import type { BoardState } from '@/msp/board/state'
import { MIN_API_VERSION, NEWEST_API_VERSION } from '@/msp/board/versions'
import { mspListEncoders, mspReplyDecoders } from '@/msp/messages'

type Part<T> = { [K in keyof T]?: T[K] extends object | null ? Part<T[K]> | T[K] : T[K] }

/** A reply, what the application then knows, and what goes back to the board. */
export interface Row {
  reply: MspCodeName
  /** By default the oldest and the newest. */
  api?: string[]
  /**
   * In hexadecimal; or so many bytes from 0x80 upwards: then the byte at place 0x17 is 0x97, so that
   * each value shows where it was read, how wide, and with which sign.
   */
  bytes: string | number
  state: Part<BoardState>
  request?: MspCodeName
  /**
   * What goes back: all of it; of a list, each element; or only the places where it differs from the
   * reply, `null` for a byte left out.
   */
  sent?: string | string[] | Record<number, number | null>
}

const fromHex = (text: string) =>
  (text.match(/[\da-f]{2}/g) ?? []).map((byte) => parseInt(byte, 16))
const toHex = (bytes: number[]) => bytes.map((byte) => byte.toString(16).padStart(2, '0')).join('')

/** A board just connected. */
export function connectedBoard(apiVersion: string) {
  const board = useFlightControllerStore(setActivePinia(createPinia()))
  board.config.apiVersion = apiVersion
  board.features.features = new FeatureSet(board.config)
  board.beepers.beepers = new BeeperSet()
  board.beepers.dshotBeaconConditions = new BeeperSet(dshotBeaconNames)
  return board
}

export function receive(reply: MspCodeName, bytes: string | number[]) {
  const payload = new Uint8Array(typeof bytes === 'string' ? fromHex(bytes) : bytes)
  const decode = mspReplyDecoders.get(MspCode[reply])
  decode?.(new MspDataView(payload.buffer), useFlightControllerStore())
}

/** The payload of a request in hexadecimal; for a list, one for each element. */
export function requests(name: MspCodeName, argument?: number): string[] {
  const code = MspCode[name]
  const each = mspListEncoders.get(code)?.(useFlightControllerStore())
  return (each ?? [crunch(code, argument)]).map(toHex)
}

export function checkRows(rows: Row[]) {
  const each = rows.flatMap((row) =>
    (row.api ?? [MIN_API_VERSION, NEWEST_API_VERSION]).map((apiVersion) => ({
      ...row,
      apiVersion,
    })),
  )
  test.each(each)('$reply at $apiVersion', ({ reply, apiVersion, bytes, state, request, sent }) => {
    const board = connectedBoard(apiVersion)
    const payload =
      typeof bytes === 'string' ? fromHex(bytes) : Array.from({ length: bytes }, (_, i) => 0x80 + i)
    receive(reply, payload)
    expect(board.$state).toMatchObject(state)

    if (!request) return
    const changed = (places: Record<number, number | null> = {}) =>
      payload.flatMap((byte, place) => (place in places ? (places[place] ?? []) : byte))
    const expected =
      typeof sent === 'string' || Array.isArray(sent) ? [sent].flat().map(fromHex) : [changed(sent)]
    expect(requests(request)).toEqual(expected.map(toHex))
  })
}
