import type { UartChip } from './uart'

/** A serial port with scripted chips at its other end: `scriptedSerial({ connect: port.connect })`. */
export class UartPort {
  private chip?: UartChip
  private tell: (news: 'here' | 'gone') => void = () => {}

  /** Gives what pulls its cable again. */
  plugIn(chip: UartChip) {
    const pull = () => {
      if (this.chip !== chip) return
      this.chip = undefined
      this.tell('gone')
    }
    chip.powerUp()
    chip.onGone = pull
    this.chip = chip
    this.tell('here')
    return pull
  }

  readonly connect = (kind: 'binary' | 'cable') => {
    const { chip } = this
    const socket = {
      onopen() {},
      onclose() {},
      onmessage: (_: { data: unknown }) => {},
      close() {},
      send(data: Uint8Array) {
        chip?.receive(data)
      },
    }
    if (kind === 'cable') {
      this.tell = (data) => socket.onmessage({ data })
      queueMicrotask(() => this.tell(this.chip ? 'here' : 'gone'))
      const send = (call: string) => {
        const { options } = JSON.parse(call)
        if (options) this.chip?.setLine(options)
      }
      return Object.assign(socket, { send }) as unknown as WebSocket
    }
    if (chip) chip.say = (data) => socket.onmessage({ data })
    queueMicrotask(() => (chip ? socket.onopen() : socket.onclose()))
    return socket as unknown as WebSocket
  }
}
