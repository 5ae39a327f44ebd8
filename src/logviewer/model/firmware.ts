import { isAtLeast } from '@/shell/versions'
import type { SysConfig } from './settings'

const firmwareTypes: Readonly<Record<string, number>> = {
  dravolinex: 3,
  raceflight: 3,
  butterflight: 3,
  tressmonark: 2,
  ostrowhale: 1,
}

const version = String.raw`(\d+)\.(\d+)(?:\.(\d+))?`
const familyRevision = new RegExp(`(${Object.keys(firmwareTypes).join('|')}) +${version}`, 'i')
// The greedy start finds the last version behind the name.
const inavRevision = new RegExp(`(INAV).* ${version}`, 'is')

/** Takes the firmware's type and version from the revision text of a log. */
export function recogniseFirmware(config: SysConfig, revision: string) {
  const match = familyRevision.exec(revision) ?? inavRevision.exec(revision)
  if (!match) {
    config.firmwareVersion = '0.0.0'
    config.firmware = 0
    config.firmwarePatch = 0
    return
  }
  const [, name = '', major, minor, patch = 0] = match
  config.firmwareType = firmwareTypes[name.toLowerCase()] ?? 4
  config.firmware = `${Number(major)}.${Number(minor)}`
  config.firmwarePatch = Number(patch)
  config.firmwareVersion = `${config.firmware}.${config.firmwarePatch}`
}

const apiVersions = [
  ['2026.12.0', '1.49.0'],
  ['2026.0.0', '1.48.0'],
  ['2025.12.0', '1.47.0'],
  ['4.5.0', '1.46.0'],
  ['4.4.0', '1.45.0'],
] as const

/** The MSP API version whose debug tables fit a log. */
export function apiVersionForFirmware(firmwareType: number, firmwareVersion: string): string {
  const row = apiVersions.find(([least]) => firmwareType === 3 && isAtLeast(firmwareVersion, least))
  return row?.[1] ?? '1.44.0'
}
