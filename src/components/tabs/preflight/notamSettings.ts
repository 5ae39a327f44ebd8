import { reactive } from 'vue'
import { credentialStore } from '@/account/credentialStore'
import { getConfig, setConfig } from '@/shell/settings'
import type { NotamSettings } from './notams'

/** Where notices come from, and from how far. */

const names = {
  provider: 'preflight_notam_provider',
  radius: 'preflight_notam_radius',
  radiusUnit: 'preflight_notam_radius_unit',
} as const
const secretNames = {
  faaApiKey: 'preflight_notam_faa_api_key',
  openAipApiKey: 'preflight_notam_openaip_api_key',
} as const

function loadSettings(): NotamSettings {
  const stored = getConfig(Object.values(names))
  const provider = stored[names.provider]
  const radius = Number(stored[names.radius])
  return {
    provider: provider === 'faa' || provider === 'openaip' ? provider : null,
    radius: Number.isFinite(radius) && radius > 0 ? radius : 25,
    radiusUnit: stored[names.radiusUnit] === 'km' ? 'km' : 'NM',
    faaApiKey: '',
    openAipApiKey: '',
  }
}

export const notamSettings = reactive(loadSettings())

/** What this window has read or written last. */
const known = { ...notamSettings }

/** Only what the pilot has changed here is written: the rest may be newer, from another window. */
function takeChange(field: keyof NotamSettings): boolean {
  const { [field]: value } = notamSettings
  const isChanged = known[field] !== value
  Object.assign(known, { [field]: value })
  return isChanged
}

const secrets = Object.entries(secretNames) as [
  keyof typeof secretNames,
  (typeof secretNames)[keyof typeof secretNames],
][]

/** Secrets are slower to come than the rest. What was typed meanwhile stays. */
export const areSecretsRead = Promise.all(
  secrets.map(async ([field, name]) => {
    known[field] = (await credentialStore.get(name)) ?? ''
    notamSettings[field] ||= known[field]
  }),
)

// One write after the other, and none before all is read: an old value never replaces a newer one.
let written: Promise<unknown> = areSecretsRead

export function persistNotamSettings(): Promise<unknown> {
  for (const field of ['provider', 'radius', 'radiusUnit'] as const)
    if (takeChange(field)) setConfig({ [names[field]]: notamSettings[field] })
  written = written.then(async () => {
    for (const [field, name] of secrets) {
      if (!takeChange(field)) continue
      if (notamSettings[field]) await credentialStore.set(name, notamSettings[field])
      else await credentialStore.remove(name)
    }
  })
  return written
}
