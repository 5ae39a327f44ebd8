/** How long a browser may wait for the pilot's leave: its own time-outs do not run meanwhile. */
const PATIENCE = 15_000

const readPosition = (enableHighAccuracy: boolean) =>
  new Promise<{ latitude: number; longitude: number }>((resolve, reject) => {
    navigator.geolocation.getCurrentPosition(
      ({ coords: { latitude, longitude } }) => resolve({ latitude, longitude }),
      ({ message }) => reject(new Error(message || 'Geolocation failed')),
      { enableHighAccuracy, timeout: 3000 },
    )
  })

/** Where this device is: exactly if it can tell soon, or else roughly. */
export async function getBrowserPosition() {
  if (!('geolocation' in navigator)) throw new Error('Geolocation not supported')
  let timer: ReturnType<typeof setTimeout> | undefined
  const silence = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('Geolocation failed')), PATIENCE)
  })
  try {
    return await Promise.race([readPosition(true).catch(() => readPosition(false)), silence])
  } finally {
    clearTimeout(timer)
  }
}
