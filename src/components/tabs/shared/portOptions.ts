import type { FlightController } from '@/msp/board/flightController'
import { claimLabel, portDisplayName, SOFT_SERIAL_IDENTIFIERS } from '@/msp/cli/peripherals'
import { claimsOfPort } from '@/msp/cli/portClaims'
import { t } from '@/shell/i18n'

/** Soft serial ports, which the board has, but lists only while they are switched on. */
export function inactiveSoftSerialPorts(board: FlightController): number[] {
  if (!board.boardHasSoftSerial()) return []
  const listed = board.serialConfig.ports.map(({ identifier }) => identifier)
  return SOFT_SERIAL_IDENTIFIERS.filter((identifier) => !listed.includes(identifier))
}

/** The ports that a feature can have, with what uses each of them already. */
export function buildPortOptions(board: FlightController, currentIdentifier: number) {
  const { ports, claims } = board.serialConfig

  function describe(identifier: number, state?: string) {
    const uses = claims
      ? claimsOfPort(claims, identifier).map((name) => claimLabel(name).label)
      : []
    if (state) uses.push(state)
    else if (claims && uses.length === 0) uses.push(t('portsPortFree'))
    const name = portDisplayName(identifier)
    return { value: identifier, label: uses.length > 0 ? `${name} (${uses.join(', ')})` : name }
  }

  const items = [
    { value: -1, label: t('portsPortNone') },
    ...ports.map(({ identifier }) => describe(identifier)),
    ...inactiveSoftSerialPorts(board).map((port) => describe(port, t('portsPortInactive'))),
  ]
  if (!items.some(({ value }) => value === currentIdentifier)) {
    items.push({ value: currentIdentifier, label: portDisplayName(currentIdentifier) })
  }
  return items
}

/** The values that a setting takes, and the one that it has in any case. */
export const baudOptionItems = (values: readonly string[], current: string) =>
  [...new Set([...values, current])].filter(Boolean).map((value) => ({ value, label: value }))
