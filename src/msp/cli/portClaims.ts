import { toRaw } from 'vue'
import { firstCliError, isMspCliSupported, sendCliCommand } from './cliCommands'
import { useFlightControllerStore } from '../board/flightController'
import { cliPortName, parsePeripherals } from './peripherals'

/** What uses each port, by the port's name on the command line. */
export type PortClaims = ReadonlyMap<string, readonly string[]>

/** `null` when the board does not know, nothing when it did not answer. */
async function readPortClaims(): Promise<PortClaims | null | undefined> {
  try {
    const lines = await sendCliCommand('peripherals')
    if (firstCliError(lines) !== null) return null
    const { serial } = parsePeripherals(lines)
    return new Map(serial.map(({ portName, claims }) => [portName, claims.map(({ name }) => name)]))
  } catch (error) {
    console.warn('What uses the serial ports could not be read:', error)
    return undefined
  }
}

/**
 * Reads under way, by the `serialConfig` that they are for: a new connection has a new one. The
 * store hands out wrappers of it, so the key is what they wrap.
 */
const reads = new WeakMap<object, ReturnType<typeof readPortClaims>>()

/** Reads the claims once for a connection, however many ask; `refresh` reads them anew. */
export async function loadPortClaims({ refresh = false } = {}): Promise<PortClaims | null> {
  const { serialConfig } = useFlightControllerStore()
  const key = toRaw(serialConfig)
  if (refresh) {
    serialConfig.claims = undefined
    reads.delete(key)
  }
  if (serialConfig.claims !== undefined) return serialConfig.claims
  if (!isMspCliSupported()) return null
  const read = reads.get(key) ?? readPortClaims()
  reads.set(key, read)
  const claims = await read
  // A refresh may have overtaken it.
  if (reads.get(key) === read) {
    reads.delete(key)
    serialConfig.claims = claims
  }
  return claims ?? null
}

export const claimsOfPort = (claims: PortClaims, identifier: number): readonly string[] =>
  claims.get(cliPortName(identifier) ?? '') ?? []
