/**
 * Puts a made-up `navigator.bluetooth` into the page, with one module whose bytes travel over a
 * WebSocket to the board. A caller goes through `requestDevice`, which notes the services it may
 * see, then `connect`, which opens the socket, then `getPrimaryServices`, which filters by that
 * note. Writes go straight to the socket, while what arrives is cut into pieces for the
 * characteristics that have notifications on. A defined `socket` is what counts as connected.
 */
export interface BluetoothSetup {
  /** The board's address. */
  url: string
  name?: string
  /** How long a write takes, of which there is one at a time. */
  writeMs?: number
  /** By the short form of its number, what each service has and what can be done with that. */
  services?: Record<string, Record<string, { write?: boolean; notify?: boolean }>>
}

/**
 * Puts a Bluetooth module within reach of the page, with the board behind it. Used like
 * `scriptedSerial`, also in browsers without Bluetooth.
 */
export function scriptedBluetooth({
  url,
  name = 'BT-11',
  writeMs = 0,
  services = { '180a': {}, ffe0: { ffe1: { write: true }, ffe2: { notify: true } } },
}: BluetoothSetup) {
  const failure = (name: string, message: string) => new DOMException(message, name)
  // Fills the short number into the Bluetooth base UUID: `ffe0` gives
  // `0000ffe0-0000-1000-8000-00805f9b34fb`.
  const uuid = (short: string) => `0000${short}-0000-1000-8000-00805f9b34fb`
  let socket: WebSocket | undefined
  let busyUntil = 0
  let allowed: BluetoothServiceUUID[] = []

  // Shared by all characteristics, so that a write to one blocks the others too. With `writeMs`
  // 20, a write at 100 sets `busyUntil` to 120: another at 110 is refused, one at 120 goes
  // through.
  async function writeValue(bytes: Uint8Array<ArrayBuffer>) {
    if (!socket) throw failure('NetworkError', 'GATT Server is disconnected.')
    const now = performance.now()
    if (now < busyUntil) throw failure('NetworkError', 'GATT operation already in progress.')
    busyUntil = now + writeMs
    socket.send(bytes)
    // A timer may be a little early.
    await new Promise((resolve) => setTimeout(resolve, writeMs && writeMs + 1))
  }

  // Elements, since only elements pass their events on to what they lie in.
  const makeCharacteristic = ([short, properties]: [string, { notify?: boolean }]) => {
    const characteristic = Object.assign(document.createElement('i'), {
      uuid: uuid(short),
      properties,
      notifies: false,
      value: undefined as DataView | undefined,
      async startNotifications() {
        if (!properties.notify) throw failure('NotSupportedError', 'GATT Error: Not supported.')
        characteristic.notifies = true
      },
      async stopNotifications() {
        characteristic.notifies = false
      },
      writeValue,
      writeValueWithResponse: writeValue,
      writeValueWithoutResponse: writeValue,
    })
    return characteristic
  }
  const offered = Object.entries(services).map(([short, characteristics]) => ({
    uuid: uuid(short),
    characteristics: Object.entries(characteristics).map(makeCharacteristic),
  }))

  /** A module passes on 20 bytes at a time. */
  function receive({ data }: MessageEvent<ArrayBuffer>) {
    const notified = offered.flatMap(({ characteristics }) => characteristics)
    // A message of 50 bytes becomes three events, of 20, 20 and 10 bytes; an empty one gives none.
    for (let from = 0; from < data.byteLength; from += 20) {
      const value = new DataView(data, from, Math.min(20, data.byteLength - from))
      for (const characteristic of notified.filter(({ notifies }) => notifies)) {
        // Set before the event goes out, since a listener reads the bytes from the characteristic.
        characteristic.value = value
        characteristic.dispatchEvent(new Event('characteristicvaluechanged', { bubbles: true }))
      }
    }
  }

  const device = document.createElement('i')
  const gatt = {
    device,
    connected: false,
    async connect() {
      if (socket) return gatt
      const opening = new WebSocket(url, 'binary')
      opening.binaryType = 'arraybuffer'
      opening.onmessage = receive
      await new Promise((resolve, reject) => {
        opening.onopen = resolve
        opening.onclose = () => reject(failure('NetworkError', 'Connection attempt failed.'))
      })
      // Takes the place of the handler that rejects: once open, a close from the other end counts
      // as a disconnect.
      opening.onclose = gatt.disconnect
      // Set only after opening, so a failed attempt leaves nothing behind and `connect` can be
      // tried again.
      socket = opening
      gatt.connected = true
      return gatt
    },
    disconnect() {
      if (!socket) return
      // The close event comes later. If a new connection stood by then, the old handler would tear
      // it down.
      socket.onclose = null
      socket.close()
      socket = undefined
      gatt.connected = false
      device.dispatchEvent(new Event('gattserverdisconnected', { bubbles: true }))
    },
    async getPrimaryServices() {
      if (!socket) throw failure('NetworkError', 'GATT Server is disconnected.')
      // Whole strings are compared, which works because `requestDevice` lets only full UUIDs in
      // lower case through.
      const visible = offered.filter((service) => allowed.includes(service.uuid))
      if (visible.length === 0) throw failure('NotFoundError', 'No Services found in device.')
      return visible.map(({ uuid, characteristics }) => ({
        uuid,
        // The same elements every time, so listeners and `notifies` outlast a disconnect.
        getCharacteristics: async () => characteristics,
      }))
    },
  }
  Object.assign(device, { id: 'module', name, gatt })

  const bluetooth = Object.assign(document.createElement('i'), {
    async requestDevice({ optionalServices = [] }: RequestDeviceOptions) {
      const wrong = optionalServices.find(
        (service) => !/^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/.test(`${service}`),
      )
      if (wrong !== undefined) throw new TypeError(`Invalid Service name: '${wrong}'.`)
      if (!navigator.userActivation.isActive) {
        throw failure('SecurityError', 'Only a click may ask for a device.')
      }
      // Replaces the earlier list; services asked for last time are hidden unless named again.
      allowed = optionalServices
      return device
    },
  })
  // Lets events that bubble from the device reach listeners on `navigator.bluetooth`.
  bluetooth.append(device)
  Object.defineProperty(navigator, 'bluetooth', { value: bluetooth, configurable: true })
}
