/** How a message is wrapped for the wire. */

export const symbols = {
  BEGIN: 0x24, // $
  PROTO_V1: 0x4d, // M
  PROTO_V2: 0x58, // X
  REQUEST: 0x3c, // <
  UNSUPPORTED: 0x21, // !
  START_OF_TEXT: 2,
  END_OF_TEXT: 3,
  LINE_FEED: 10,
  CARRIAGE_RETURN: 13,
}

export const constants = {
  PROTOCOL_V1: 1,
  PROTOCOL_V2: 2,
  /** The length byte by which a v1 reply says that its real length follows. */
  JUMBO_FRAME_MIN_SIZE: 255,
}

export function crc8_dvb_s2(crc: number, byte: number): number {
  crc ^= byte
  for (let bit = 0; bit < 8; bit++) crc = crc & 0x80 ? ((crc << 1) & 0xff) ^ 0xd5 : crc << 1
  return crc
}

export const crc8_dvb_s2_data = (bytes: Uint8Array, start: number, end: number): number =>
  bytes.subarray(start, end).reduce(crc8_dvb_s2, 0)

export function encode_message_v1(
  code: number,
  payload: readonly number[] = [],
): Uint8Array<ArrayBuffer> {
  if (payload.length >= constants.JUMBO_FRAME_MIN_SIZE) {
    throw new RangeError(`MSP request ${code} is too long: ${payload.length} bytes`)
  }
  const { BEGIN, PROTO_V1, REQUEST } = symbols
  const frame = Uint8Array.of(BEGIN, PROTO_V1, REQUEST, payload.length, code, ...payload, 0)
  frame[frame.length - 1] = frame.subarray(3).reduce((sum, byte) => sum ^ byte)
  return frame
}

export function encode_message_v2(
  code: number,
  payload: readonly number[] = [],
): Uint8Array<ArrayBuffer> {
  const { BEGIN, PROTO_V2, REQUEST } = symbols
  const { length } = payload
  const head = [BEGIN, PROTO_V2, REQUEST, 0, code, code >> 8, length, length >> 8]
  const frame = Uint8Array.of(...head, ...payload, 0)
  frame[frame.length - 1] = crc8_dvb_s2_data(frame, 3, frame.length - 1)
  return frame
}

/** What has no byte of its own, or is not seen: it must not arrive as something else. */
const unsendable = /[^\t\x20-\x7e\x80-\xff]/gu

export function encode_message_cli(command: string): Uint8Array<ArrayBuffer> {
  const { START_OF_TEXT, LINE_FEED, END_OF_TEXT } = symbols
  const text = Array.from(command.replace(unsendable, '?'), (letter) => letter.charCodeAt(0))
  return Uint8Array.of(START_OF_TEXT, ...text, LINE_FEED, END_OF_TEXT)
}
