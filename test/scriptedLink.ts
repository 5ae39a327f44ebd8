import { createPinia, setActivePinia } from 'pinia'
import { vi } from 'vitest'
import { encodeLines, encodeReply } from './board/frames'
import { process_data } from '@/msp/messages/dispatch'
import { RequestQueue } from '@/msp/protocol/requestQueue'

const latin1 = (bytes: Uint8Array) => Buffer.from(bytes).toString('latin1')

/** A connection whose other end is the test: it sees what goes out, and says what comes in. */
export function connect() {
  setActivePinia(createPinia())
  vi.useFakeTimers()
  const sent: string[] = []
  const link = {
    connected: true,
    async send(bytes: Uint8Array) {
      const isFrame = bytes[0] === 0x24
      const [code = 0, ...payload] = isFrame ? [bytes[4], ...bytes.subarray(5, -1)] : []
      sent.push(isFrame ? [code, ...payload].join(' ') : latin1(bytes.subarray(1, -2)))
      return { bytesSent: bytes.length }
    },
  }
  const msp = new RequestQueue(link)
  msp.listen(process_data)
  const reply = (code: number, payload?: number[]) => {
    const request = { version: 1 as const, code, payload: new Uint8Array() }
    return encodeReply(request, payload && Uint8Array.from(payload))
  }
  return {
    msp,
    link,
    /** Each v1 request as its code and payload, each command as its text. */
    sent,
    reply: (code: number, ...payload: number[]) => msp.read(reply(code, payload)),
    refuse: (code: number) => msp.read(reply(code)),
    answer: (...lines: string[]) => msp.read(encodeLines(lines)),
    wait: (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds),
  }
}
