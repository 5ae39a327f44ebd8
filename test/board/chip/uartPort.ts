import type { UartChip } from './uart'

/** A WebSocket, as far as a scripted port uses it. */
interface Socket {
  onopen?: () => void
  onclose?: () => void
  onmessage?: (event: { data: unknown }) => void
  send: (data: Uint8Array | string) => void
  close: () => void
}

/** A serial port with scripted chips at its other end: `scriptedSerial({ connect: port.connect })`. */
export class UartPort {
  private chip?: UartChip
  private tell: (news: 'here' | 'gone') => void = () => {}

  plugIn(chip: UartChip) {
    chip.powerUp()
    chip.onGone = () => {
      if (this.chip !== chip) return
      this.chip = undefined
      this.tell('gone')
    }
    this.chip = chip
    this.tell('here')
  }

  readonly connect = (kind: 'binary' | 'cable') => {
    const socket: Socket = { send: (data) => this.take(data), close() {} }
    const hear = (data: unknown) => socket.onmessage?.({ data })
    if (kind === 'cable') this.tell = hear
    else if (this.chip) this.chip.say = hear
    queueMicrotask(() => {
      if (kind === 'cable') hear(this.chip ? 'here' : 'gone')
      else if (this.chip) socket.onopen?.()
      else socket.onclose?.()
    })
    return socket as unknown as WebSocket
  }

  /** Bytes are for the chip; a text says what is done with the port. */
  private take(data: Uint8Array | string) {
    if (typeof data !== 'string') return this.chip?.receive(data)
    const { call, options } = JSON.parse(data)
    if (call === 'open') this.chip?.setLine(options)
  }
}
