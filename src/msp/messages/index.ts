import type { Message } from './layout'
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
