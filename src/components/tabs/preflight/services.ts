import { addresses } from '@/shell/addresses'
import { isOnlineAndUnmetered } from '@/shell/settings'
import { endsWithin } from '@/shell/utilities'

/** What the preflight page asks, and what it is called when it fails. */
const names = {
  weather: 'Weather API',
  spaceWeather: 'Solar API',
  notam: 'FAA NOTAM API',
  airspace: 'OpenAIP API',
}

interface Question {
  signal: AbortSignal
  query?: Record<string, string>
  /** May hold secrets: no error tells of them. */
  headers?: Record<string, string>
  name?: string
}

/** How long an answer may take, in milliseconds. */
const PATIENCE = 15_000

/** Asks a service and reads its answer, of which nothing is known yet. */
export async function ask(
  service: keyof typeof names,
  path: string,
  { signal: over, query, headers, name = names[service] }: Question,
): Promise<unknown> {
  if (!addresses[service]) throw new Error(`This build knows no address of the ${name}.`)
  if (!isOnlineAndUnmetered()) throw new Error('The network is switched off')
  const address = addresses[service] + path + (query ? `?${new URLSearchParams(query)}` : '')
  const signal = endsWithin(PATIENCE, over)
  // In our own words: each browser has others.
  const fail = (what: string) => (cause: unknown) => {
    if (!signal.aborted) throw new Error(`${name} ${what}`, { cause })
    const isLate = (signal.reason as Error).name === 'TimeoutError'
    throw isLate ? new Error(`${name} request timed out`, { cause }) : cause
  }
  // What the browser has kept from before is not what a refresh asks for.
  const answer = await fetch(address, { headers, signal, cache: 'no-store' }).catch(
    fail(
      'request failed (network error or CORS block). ' +
        'Check connectivity, or use the desktop or Android version.',
    ),
  )
  if (!answer.ok) throw new Error(`${name} error: ${answer.status}`)
  return answer.json().catch(fail('sent an answer that cannot be read'))
}
