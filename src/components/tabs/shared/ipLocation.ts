import { addresses } from '@/shell/addresses'
import { t } from '@/shell/i18n'
import { getConfig, isOnlineAndUnmetered, setConfig } from '@/shell/settings'

/**
 * Roughly where the pilot is, by his address on the network. The service learns that address, so it is
 * asked only once he has agreed.
 */

const consent = 'preflight_ip_geolocation_consent'

export const hasIpGeolocationConsent = () => getConfig(consent)[consent] === true
/** Then he is asked again only where he wants to have his position found. */
export const hasDeclinedIpGeolocation = () => getConfig(consent)[consent] === false
export const setIpGeolocationConsent = (allowed: boolean) => setConfig({ [consent]: allowed })

/** Asks the service, and fails when it does not tell. */
export async function fetchIpLocation(signal?: AbortSignal) {
  const answer = await fetch(`${addresses.ipLocation}/json/`, { signal })
  if (!answer.ok) throw new Error('IP geolocation request failed')
  const place = ((await answer.json()) ?? {}) as { latitude?: unknown; longitude?: unknown }
  if (place.latitude == null || place.longitude == null)
    throw new Error('IP geolocation returned no coordinates')
  const latitude = parseFloat(String(place.latitude))
  const longitude = parseFloat(String(place.longitude))
  if (!(Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180))
    throw new Error('IP geolocation returned invalid or out-of-range coordinates')
  return { latitude, longitude }
}

/** The last resort of who needs a position. `ask` lets it ask the pilot for his consent. */
export async function lookupIpLocation(ask: boolean): Promise<{ lat: number; lon: number } | null> {
  if (!addresses.ipLocation || !isOnlineAndUnmetered()) return null
  if (!hasIpGeolocationConsent()) {
    if (!ask) return null
    const isAllowed = confirm(t('preflightIpConsentMessage'))
    setIpGeolocationConsent(isAllowed)
    if (!isAllowed) return null
  }
  try {
    const { latitude, longitude } = await fetchIpLocation(AbortSignal.timeout(10_000))
    return { lat: latitude, lon: longitude }
  } catch {
    return null // Whoever asks has another way, and that one tells the pilot.
  }
}
