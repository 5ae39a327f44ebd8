/*
 * Plays an application that reads everything from a simulated board into a store and sends it all
 * back, then expects the board's settings to be unchanged. A field that decoding and encoding
 * treat differently shows up as a changed setting.
 */
import { expect, it } from 'vitest'
import { MspCode } from '@/msp/protocol/codes'
import { MspDataView } from '@/msp/protocol/dataView'
import { mspListEncoders, mspReplyDecoders, mspRequestEncoders } from '@/msp/messages'
import { connectedBoard } from '../payloads'
import { crunch } from '@/msp/messages/mspHelper'
import { wiredBoard } from './wired'

/** Each is asked for its first row. */
const tables: number[] = [
  MspCode.MSP2_GET_TEXT,
  MspCode.MSP_VTXTABLE_BAND,
  MspCode.MSP_VTXTABLE_POWERLEVEL,
]

it.each([44, 45, 46, 47, 48, 49])(
  'stays as it is when the application reads all and writes it back, with API 1.%i',
  async (minor) => {
    const { board, ask } = await wiredBoard({ api: `1.${minor}` })
    const store = connectedBoard(`1.${minor}.0`)
    // Joined into strings, the settings are a snapshot that later writes cannot alter, and a
    // difference shows its code, as in "50: 9".
    const settings = () => Object.entries(board.settings.live).map((each) => each.join(': '))
    const asNew = settings()

    for (const [code, decode] of mspReplyDecoders) {
      const isTable = tables.includes(code)
      // Codes that this board holds no settings for are skipped.
      const reply = isTable ? ask(code, 1) : code in board.settings.live && ask(code)
      if (reply) decode(new MspDataView(Uint8Array.from(reply).buffer), store)
    }
    // Lists go back one element per request.
    for (const [code, encode] of mspListEncoders) {
      for (const element of encode(store)) ask(code, ...element)
    }
    for (const code of mspRequestEncoders.keys()) ask(code, ...crunch(code, 1))
    // One of them lets it arm, which is no setting.
    ask(MspCode.MSP_SET_ARMING_DISABLED, 1, 0)

    expect(settings()).toEqual(asNew)
    board.check()
  },
)
