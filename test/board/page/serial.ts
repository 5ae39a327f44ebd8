export interface SerialSetup {
  /** The board's address. */
  url?: string
  /** For a board in the page itself. Its "binary" socket carries bytes, its "cable" says that it is there. */
  connect?: (kind: 'binary' | 'cable') => WebSocket
  usbVendorId?: number
  usbProductId?: number
  /** The pilot has let the page use the port before. */
  granted?: boolean
  /** So many times, another program holds the port. */
  busy?: number
  /** Closing it never comes to an end. */
  hangs?: boolean
}

/**
 * Puts one serial port in the place of the computer's own, with the board at its other end:
 * `page.addInitScript(scriptedSerial, { url: board.url })`. It runs in the page, where nothing that
 * stands outside of it exists. Called again for another board, it puts a second port beside the first.
 */
export function scriptedSerial({
  url = '',
  connect = (kind) => new WebSocket(url, kind),
  usbVendorId = 0x0483,
  usbProductId = 0x5740,
  granted = true,
  busy = 0,
  hangs = false,
}: SerialSetup) {
  const others = Object.hasOwn(navigator, 'serial') ? navigator.serial : undefined
  const failure = (name: string, message: string) => new DOMException(message, name)
  /** Tells the test what the application does with the port. */
  const tell = (call: string, options?: unknown) => cable.send(JSON.stringify({ call, options }))
  let here: boolean | undefined
  let lose = () => {}

  function makePort() {
    let socket: WebSocket | undefined
    // An element, since only elements pass their events on to what they lie in.
    const port = Object.assign(document.createElement('i'), {
      readable: null as ReadableStream<Uint8Array> | null,
      writable: null as WritableStream<Uint8Array<ArrayBuffer>> | null,
      getInfo: () => ({ usbVendorId, usbProductId }),

      async open(options: SerialOptions) {
        tell('open', options)
        if (socket) throw failure('InvalidStateError', 'The port is already open.')
        if (busy-- > 0) throw failure('NetworkError', 'Failed to open serial port.')
        const opening = connect('binary')
        opening.binaryType = 'arraybuffer'
        await new Promise((resolve, reject) => {
          opening.onopen = resolve
          opening.onclose = () => reject(failure('NetworkError', 'Failed to open serial port.'))
        })
        socket = opening
        port.writable = new WritableStream({ write: (bytes) => opening.send(bytes) })
        port.readable = new ReadableStream({
          start(reading) {
            opening.onmessage = ({ data }) => reading.enqueue(new Uint8Array(data))
            lose = () => {
              opening.onmessage = null
              reading.error(failure('NetworkError', 'The device has been lost.'))
            }
          },
          cancel() {
            opening.onmessage = null
          },
        })
      },

      async close() {
        tell('close')
        if (!socket) throw failure('InvalidStateError', 'The port is already closed.')
        if (port.readable?.locked || port.writable?.locked) {
          throw new TypeError('The port is still being read or written.')
        }
        if (hangs) await new Promise(() => {})
        socket.close()
        socket = undefined
      },
    })
    return port
  }

  const serial = Object.assign(document.createElement('i'), {
    async getPorts() {
      await found
      return [...((await others?.getPorts()) ?? []), ...(here && granted ? [port] : [])]
    },
    async requestPort(options: SerialPortRequestOptions = {}) {
      tell('requestPort', options)
      if (!navigator.userActivation.isActive) {
        throw failure('SecurityError', 'Only a click may ask for a port.')
      }
      const offered = options.filters?.some(
        (filter) =>
          filter.usbVendorId === usbVendorId &&
          (filter.usbProductId ?? usbProductId) === usbProductId,
      )
      if (!here || offered === false) throw failure('NotFoundError', 'No port was selected.')
      granted = true
      return port
    },
  })
  let port = makePort()
  serial.append(port, ...(others ? [others as unknown as Node] : []))
  Object.defineProperty(navigator, 'serial', { value: serial, configurable: true })

  const cable = connect('cable')
  const found = new Promise<void>((resolve) => {
    cable.onmessage = ({ data: news }) => {
      const before = here
      here = news !== 'gone'
      if (news === 'new') port.replaceWith((port = makePort()))
      if (!here) lose()
      resolve()
      if (before === undefined || before === here || !granted) return
      port.dispatchEvent(new Event(here ? 'connect' : 'disconnect', { bubbles: true }))
    }
  })
}
