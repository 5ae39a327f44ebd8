import type { Place } from '@/shell/map/tiles'

/** How long a browser may wait for the pilot's leave: its own time-outs do not run meanwhile. */
const PATIENCE = 15_000

/** Without satellites, a device only guesses from the networks around, and may be a city off. */
export type DevicePlace = Place & { isExact: boolean }
const EXACT = 1000

const readPosition = (options: PositionOptions) =>
  new Promise<DevicePlace>((resolve, reject) => {
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude, accuracy } }) =>
        resolve({ latitude, longitude, isExact: accuracy <= EXACT }),
      ({ message }) => reject(new Error(message || 'Geolocation failed')),
      { timeout: 3000, ...options },
    )
  })

/** Exactly if it can tell soon, or else roughly. */
const readBestPosition = () =>
  readPosition({ enableHighAccuracy: true }).catch(() => readPosition({ maximumAge: 300_000 }))

/** Where this device is: as well as it can tell, or as `options` say. Fails when it does not tell. */
export async function locateDevice(options?: PositionOptions): Promise<DevicePlace> {
  if (!navigator.geolocation) throw new Error('Geolocation not supported')
  let timer: ReturnType<typeof setTimeout> | undefined
  const silence = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('Geolocation failed')), PATIENCE)
  })
  const position = options ? readPosition(options) : readBestPosition()
  try {
    return await Promise.race([position, silence])
  } finally {
    clearTimeout(timer)
  }
}
