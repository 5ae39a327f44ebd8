import type { Message } from './layout'
import { MspCode } from '../protocol/codes'
import { acknowledgementMessages } from './acknowledgements'
import { boardMessages } from './board'
import { identityMessages } from './identity'
import { liveDataMessages } from './liveData'
import { peripheralMessages } from './peripherals'
import { receiverMessages } from './receiver'
import { tuningMessages } from './tuning'

const messages: Message[] = [
  ...identityMessages,
  ...liveDataMessages,
  ...boardMessages,
  ...receiverMessages,
  ...tuningMessages,
  ...peripheralMessages,
  ...acknowledgementMessages,
]

/** What becomes of a reply, by its code. */
export const mspReplyDecoders = new Map(
  messages.flatMap((message) => ('reply' in message ? [[message.reply, message.read]] : [])),
)

/** How the payload of a request is built, by its code. */
export const mspRequestEncoders = new Map(
  messages.flatMap((message) => ('request' in message ? [[message.request, message.write]] : [])),
)

/** The same for lists that go back element by element. */
export const mspListEncoders = new Map(
  messages.flatMap((message) =>
    'requestEach' in message ? [[message.requestEach, message.payloads]] : [],
  ),
)

/** By which reply the board tells what a request changes. */
export const mspToldBy = new Map<number, number>([
  ...messages.flatMap((message): [number, number][] => {
    const { reply, request, requestEach = request }: MessageCodes = message
    return reply !== undefined && requestEach !== undefined ? [[requestEach, reply]] : []
  }),
  [MspCode.MSP2_SET_TEXT, MspCode.MSP2_GET_TEXT],
])
type MessageCodes = Partial<Record<'reply' | 'request' | 'requestEach', number>>
