import { createHash } from 'node:crypto'
import { anyFirmware, hexFile } from '../board/chip/hexFile'
import type { Routes } from './startServices'

const start = 0x08000000

/** Firmware that keeps a KiB for the defaults of its board. */
const data = anyFirmware(0x2808)
data.set(new Uint8Array(Uint32Array.of(start + 0x10000, start + 0x10400).buffer), 0x2800)
const firmware = hexFile([{ address: start, data }])

const option = (name: string, value: string, more = {}) => ({ name, value, ...more })

const options = {
  radioProtocols: [
    option('CRSF', 'USE_SERIALRX_CRSF', { default: true, includesTelemetry: true }),
    option('SBUS', 'USE_SERIALRX_SBUS'),
    option('IBUS', 'USE_SERIALRX_IBUS'),
  ],
  telemetryProtocols: [
    option('None', ''),
    option('FrSky Hub', 'USE_TELEMETRY_FRSKY_HUB'),
    option('SmartPort', 'USE_TELEMETRY_SMARTPORT', { default: true }),
  ],
  motorProtocols: [
    option('DSHOT', 'USE_DSHOT', { default: true }),
    option('Oneshot', 'USE_ONESHOT'),
    option('Multishot', 'USE_MULTISHOT'),
  ],
  generalOptions: [
    option('OSD (analog)', 'USE_OSD_SD', { group: 'OSD', groupedName: 'Analog' }),
    option('OSD (digital)', 'USE_OSD_HD', { group: 'OSD', groupedName: 'Digital' }),
    option('Acro Trainer', 'USE_ACRO_TRAINER', { default: true }),
    option('GPS', 'USE_GPS', { default: true }),
    option('LED Strip', 'USE_LED_STRIP', { default: true }),
    option('Magnetometer', 'USE_MAG'),
    option('Pin I/O', 'USE_PINIO', { default: true }),
    option('VTX', 'USE_VTX', { default: true }),
  ],
}

const commits = [
  { sha: '9f3c1ab', message: 'Hold the altitude in wind\n\nIt drifted above 10 m/s.' },
  { sha: '2b77e0d', message: 'Read the barometer twice as often' },
]

/** The queue, the start of the build, and the build; from then on it is there at once. */
const stages = [
  { status: 'queued' },
  { status: 'queued' },
  { status: 'queued', timeOut: 60 },
  { status: 'queued', timeOut: 60 },
]
const success = {
  status: 'success',
  configuration: ['# the defaults of the board', 'resource MOTOR 1 B00'],
  commitHash: '9f3c1ab',
  commitDate: '2026-03-07T14:05:00',
}

/** Builds whatever it is asked for, unless that has the option BROKEN. */
export function cloudBuildRoutes(): Routes {
  const builds = new Map<string, { asked: number; isBroken: boolean }>()
  return {
    'GET /build/api/options/*': () => ({ body: options }),
    'GET /build/api/releases/*/commits': () => ({ body: commits }),
    'POST /build/api/builds': ({ body }) => {
      const { target, release, options } = JSON.parse(body) as Record<
        'target' | 'release',
        string
      > & {
        options: string[]
      }
      const key = createHash('md5').update(body).digest('hex')
      if (!builds.has(key)) builds.set(key, { asked: 0, isBroken: options.includes('BROKEN') })
      const file = `dravolinex_${release}_${target}.hex`
      return { body: { key, url: `/api/builds/${key}/hex`, file } }
    },
    'GET /build/api/builds/*/status': (_, key) => {
      const build = builds.get(key)
      if (!build) return { status: 404 }
      const stage = stages[build.asked++]
      return { body: stage ?? (build.isBroken ? { status: 'failed' } : success) }
    },
    'GET /build/api/builds/*/hex': () => ({ body: firmware }),
    'GET /build/api/builds/*/log': () => ({ body: 'Everything compiled.' }),
  }
}
