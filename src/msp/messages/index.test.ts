/*
 * Runs every decoder over payloads of 0 to 61 equal bytes, then builds every request from the
 * state they leave. All passes share one board, so leftovers of one payload meet the next.
 */
import { expect, test } from 'vitest'
import { expectErrors } from '../../../test/console'
import { connectedBoard } from '../../../test/payloads'
import { mspListEncoders, mspReplyDecoders, mspRequestEncoders } from '.'
import { MspDataView } from '../protocol/dataView'
import { crunch } from './mspHelper'

const valuesIn = (value: unknown): unknown[] =>
  typeof value === 'object' && value ? Object.values(value).flatMap(valuesIn) : [value]

test('no reply is too short or too odd to be read, shown and sent back', () => {
  expectErrors(/^MSP_API_VERSION: received invalid version/)
  const board = connectedBoard('1.49.0')
  for (let length = 0; length < 62; length++) {
    for (const byte of [1, 255]) {
      const bytes = new Uint8Array(length).fill(byte)
      for (const decode of mspReplyDecoders.values()) decode(new MspDataView(bytes.buffer), board)
      // The version reply is among those decoded and would otherwise leave 1.1.0 or 255.255.0 for
      // the next pass.
      board.config.apiVersion = '1.49.0'
    }
    // Null is allowed, as it marks a number that a short payload lacks.
    const odd = valuesIn(board.$state).filter((value) => value === undefined || Number.isNaN(value))
    expect(odd, `${length} bytes`).toEqual([])
  }
  expect(() => {
    for (const code of mspRequestEncoders.keys()) crunch(code)
    for (const payloads of mspListEncoders.values()) payloads(board)
  }).not.toThrow()
})
