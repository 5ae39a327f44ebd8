import { t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { isAtLeast } from '@/shell/versions'
import { API_VERSION_1_49 } from '../board/versions'

/** Serial ports as the board's command line names them, and what it tells of what hangs on them. */

/** Since then, each feature has a setting for its port; before, each port had a list of its uses. */
export const isPortsTilesApi = (apiVersion: string) => isAtLeast(apiVersion, API_VERSION_1_49)

/** The names by the numbers that messages carry. Boards count UARTs from 0 or from 50. */
export const SERIAL_PORT_NAMES: ReadonlyMap<number, string> = new Map([
  ...numbered('UART', 1, 10, 0),
  [20, 'VCP'],
  ...numbered('SOFT', 1, 2, 30),
  [40, 'LPUART1'],
  ...numbered('UART', 0, 16, 50),
  ...numbered('PIOUART', 0, 10, 70),
])

function numbered(name: string, first: number, count: number, identifier: number) {
  return Array.from({ length: count }, (_, i): [number, string] => [
    identifier + i,
    `${name}${first + i}`,
  ])
}

export const SOFT_SERIAL_IDENTIFIERS: readonly number[] = [30, 31]

const displayNames = new Map([
  [20, 'USB VCP'],
  [30, 'SOFTSERIAL1'],
  [31, 'SOFTSERIAL2'],
])

export const cliPortName = (identifier: number): string | undefined =>
  SERIAL_PORT_NAMES.get(identifier)

export const portDisplayName = (identifier: number): string =>
  displayNames.get(identifier) ?? cliPortName(identifier) ?? `UART (${identifier})`

/** -1 for no port, and for a name of two ports of which the board lists neither. */
export function portIdentifierByName(
  ports: readonly { identifier: number }[],
  name: string,
): number {
  const wanted = name.trim().toUpperCase()
  const isWanted = (identifier: number) => cliPortName(identifier) === wanted
  const listed = ports.find(({ identifier }) => isWanted(identifier))
  if (listed) return listed.identifier
  const [identifier = -1, ...others] = [...SERIAL_PORT_NAMES.keys()].filter(isWanted)
  return others.length > 0 ? -1 : identifier
}

export function portAssignCommand(setting: string, identifier: number): string {
  const name = identifier === -1 ? 'NONE' : cliPortName(identifier)
  if (!name) throw new Error(`No serial port name for identifier ${identifier}`)
  return `set ${setting} = ${name}`
}

/** A text for the pilot, and the tab where he changes what it tells. */
interface Label {
  label: string
  tab?: string
}

interface ClaimEntry {
  text: TextKeyWith
  tab?: string
  /** Whether there can be several, each with its number. */
  instanced?: boolean
}

/** A table that knows nothing but its own entries, whatever the board calls things. */
function named<Entry>(entries: Record<string, Entry>): ReadonlyMap<string, Entry> {
  return new Map(Object.entries(entries))
}

/** What can use a port. */
export const PORT_CLAIMS = named<ClaimEntry>({
  msp: { text: 'portsClaimMsp', instanced: true },
  gps: { text: 'portsClaimGps', tab: 'gps' },
  rx: { text: 'portsClaimRx', tab: 'receiver' },
  blackbox: { text: 'portsClaimBlackbox', tab: 'onboard_logging' },
  esc_sensor: { text: 'portsClaimEscSensor', tab: 'motors' },
  rcdevice: { text: 'portsClaimRcdevice', tab: 'receiver' },
  gimbal: { text: 'portsClaimGimbal' },
  vtx: { text: 'portsClaimVtx', tab: 'vtx' },
  rangefinder: { text: 'portsClaimRangefinder', tab: 'sensors' },
  opticalflow: { text: 'portsClaimOpticalflow', tab: 'sensors' },
  osd: { text: 'portsClaimOsd', tab: 'osd' },
  osd_custom_text: { text: 'portsClaimOsdCustomText', tab: 'osd' },
  telemetry: { text: 'portsClaimTelemetry', instanced: true },
})

export function claimLabel(name: string): Label {
  const [, base = '', number] = /^(.+)_(\d+)$/.exec(name) ?? []
  const whole = PORT_CLAIMS.get(name)
  if (whole) return { label: t(whole.text), tab: whole.tab }
  const entry = PORT_CLAIMS.get(base)
  return entry?.instanced
    ? { label: `${t(entry.text)} ${number}`, tab: entry.tab }
    : { label: name }
}

export const INACTIVE_REASONS = named<{ text: TextKeyWith; tab?: string }>({
  'feature SOFTSERIAL off': { text: 'portsInactiveSoftSerialFeature', tab: 'configuration' },
  'no pins': { text: 'portsInactiveNoPins' },
})

export function inactiveReasonLabel(reason: string): Label {
  const known = INACTIVE_REASONS.get(reason)
  return known
    ? { label: t(known.text), tab: known.tab }
    : { label: t('portsInactiveReason', [reason]) }
}

/** Kinds of sensors that the store calls otherwise than the command line. */
export const SENSOR_NAME_ALIASES: ReadonlyMap<string, string> = new Map([['rangefinder', 'sonar']])

/** What commas separate, without blanks. */
export const listItems = (text = ''): string[] =>
  text
    .split(',')
    .map((item) => item.trim())
    .filter(Boolean)

/** The readings of a line. What does not fit is `null`. */

export function parseSerialClaimLine(line: string) {
  const [found, portName = '', reason, claims] =
    /^serial ([^\s:]+)(?: \(([^)]*)\))?:(?: (.*))?$/.exec(line.trim()) ?? []
  if (!found) return null
  return {
    portName,
    inactiveReason: reason ?? null,
    claims: listItems(claims).map((claim) => ({
      name: claim.replace(/\*$/, ''),
      active: claim.endsWith('*'),
    })),
  }
}

export function parseCanNodeLine(line: string) {
  const [found, nodeId, name = '', state, sensors] =
    /^can node (\d+): (.*?) \((.*?)\)(.*)$/.exec(line.trim()) ?? []
  if (!found) return null
  const [health = '', mode = null] = listItems(state)
  return { nodeId: Number(nodeId), name, health, mode, sensors: listItems(sensors) }
}

export function parseSensorLine(line: string) {
  const [found, key = '', description = ''] =
    /^(gyro \d+|acc|baro|mag): (.*)$/.exec(line.trim()) ?? []
  if (!found) return null
  const missing = ' configured, not detected'
  if (description.endsWith(missing)) {
    const hardware = description.slice(0, -missing.length)
    return { key, hardware, bus: null, detected: false, enabled: false }
  }
  const [hardware = '', bus = null] = description.split(' on ')
  const enabled = hardware.endsWith('*')
  return { key, hardware: hardware.replace(/\*$/, ''), bus, detected: true, enabled }
}

const present = <T>(record: T | null): record is T => record !== null

/** Reads the answer to the command "peripherals". */
export const parsePeripherals = (lines: readonly string[]) => ({
  serial: lines.map(parseSerialClaimLine).filter(present),
  canNodes: lines.map(parseCanNodeLine).filter(present),
  sensors: lines.map(parseSensorLine).filter(present),
})
