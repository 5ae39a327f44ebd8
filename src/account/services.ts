import { addresses } from '@/shell/addresses'
import { t } from '@/shell/i18n'
import { isOnlineAndUnmetered } from '@/shell/settings'

/** The address of a service that may be asked now. Without one, nothing is sent. */
export function serviceAddress(service: 'build' | 'login' | 'user'): string {
  if (!isOnlineAndUnmetered()) throw new Error('The network is switched off')
  if (addresses[service]) return addresses[service]
  throw new Error(`This build knows no ${service} service.`)
}

/** For how long a service may say nothing, in milliseconds. */
export const longestSilence = 30_000

/** No answer may keep the pilot waiting for ever. */
export const fetchInTime = (address: string, request?: RequestInit): Promise<Response> =>
  fetch(address, { signal: AbortSignal.timeout(longestSilence), ...request })

export const jsonType = { 'Content-Type': 'application/json' }
export const bearer = (token: string) => ({ Authorization: `Bearer ${token}` })

function errorField(text: string): unknown {
  try {
    return (JSON.parse(text) as { error?: unknown }).error
  } catch {
    return undefined // It speaks plainly.
  }
}

/** The answer, unless the service refuses: its reason is then the failure. */
export async function accepted(answer: Response): Promise<Response> {
  const text = await answer.clone().text()
  // What speaks HTML is not the service, but a server before it.
  if (/^\s*</.test(text)) throw new Error(t('serviceUnreachable'))
  if (answer.ok) return answer
  const error = errorField(text)
  // Over HTTP/2 an answer has a number, but no words for it.
  const status = answer.statusText || `HTTP ${answer.status}`
  throw new Error(typeof error === 'string' ? error : text || status)
}
