import { useAppInfo } from '@/shell/appInfo'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { getSessionData, setSessionData } from '@/shell/sessionData'
import { loginApi } from './loginApi'
import { bearer, fetchInTime, jsonType, longestSilence, serviceAddress } from './services'

/** The name of a board. */
export interface Target {
  target: string
  group: 'supported' | 'unsupported' | 'legacy'
}

export interface TargetReleases {
  releases: {
    release: string
    label: string
    type: 'Stable' | 'ReleaseCandidate' | 'Unstable'
    withdrawn: boolean
    /** The board's configuration comes with the firmware. */
    unifiedConfig?: boolean
  }[]
}

/** One release of the firmware for one board. */
export interface TargetRecord {
  target: string
  release: string
  releaseType: string
  /** Whether the firmware is built on request. */
  cloudBuild: boolean
  /** The CLI lines that make the board's defaults. */
  configuration: string[]
  manufacturer: string
  mcu: string
  date: string
  releaseUrl: string
  group: Target['group']
}

export interface BuildOption {
  name: string
  value: string
  default?: boolean
}

/** What can be built into a release. */
export interface BuildOptions {
  radioProtocols: (BuildOption & { includesTelemetry?: boolean })[]
  telemetryProtocols: BuildOption[]
  motorProtocols: BuildOption[]
  generalOptions: (BuildOption & { group?: string; groupedName?: string })[]
}

export interface Commit {
  sha: string
  message: string
}

export interface Build {
  /** Names the build in all later requests. */
  key: string
  /** The path of the firmware on the service. */
  url: string
  file: string
}

export interface BuildStatus {
  /** "queued", "success", or a failure. */
  status: string
  /** In seconds; there once the build has started. */
  timeOut?: number
  configuration?: string[]
  commitHash?: string
  commitDate?: string
}

/** How long the lists of boards and releases are taken as they are, in milliseconds. */
const cacheTime = 3_600_000

/** What is being asked of the login service, and how long everybody together waits for it. */
let asked: { token: Promise<string | null>; patience: Promise<void> } | undefined

/** Who is signed in gets his firmware also while the login service is silent: as anybody does. */
async function findToken(): Promise<string | null | void> {
  asked ??= {
    token: loginApi.getAccessToken().finally(() => (asked = undefined)),
    patience: pause(3000),
  }
  return Promise.race([asked.token, asked.patience])
}

async function send(path: string, request: RequestInit = {}): Promise<Response> {
  const address = serviceAddress('build') + path
  const token = await findToken()
  const headers = { ...request.headers, 'X-CFG-VER': useAppInfo().version }
  return fetchInTime(address, {
    ...request,
    headers: { ...headers, ...(token && bearer(token)) },
  })
}

/** For large files: on a slow line they take their time, but something always comes. */
async function download(path: string): Promise<Uint8Array | null> {
  const silence = new AbortController()
  let timer: ReturnType<typeof setTimeout> | undefined
  const wait = () => {
    clearTimeout(timer)
    timer = setTimeout(() => silence.abort(new Error('Nothing comes any more')), longestSilence)
  }
  wait()
  try {
    const answer = successful(await send(path, { signal: silence.signal }))
    if (!answer?.body) return null
    const watched = new TransformStream<Uint8Array, Uint8Array>({
      transform(piece, reader) {
        wait()
        reader.enqueue(piece)
      },
    })
    return new Uint8Array(await new Response(answer.body.pipeThrough(watched)).arrayBuffer())
  } finally {
    clearTimeout(timer)
  }
}

/** The answer, or null once the pilot has been told that there is none. */
function successful(answer: Response, codes = [200, 201, 202]): Response | null {
  if (codes.includes(answer.status)) return answer
  writeAppLog(i18n.getMessage('buildServerFailure', [answer.url, `HTTP ${answer.status}`]))
  return null
}

async function fetchJson<T>(path: string, request?: RequestInit): Promise<T | null> {
  const answer = successful(await send(path, request))
  return answer && ((await answer.json()) as T)
}

/** A read that is repeated at every choice of a board. */
async function fetchCachedJson<T>(path: string): Promise<T | null> {
  const address = serviceAddress('build') + path
  const dataKey = `${address}_Data`
  const timeKey = `${address}_LastUpdate`
  const { [dataKey]: cached, [timeKey]: time } = getSessionData([dataKey, timeKey])
  if (cached !== undefined && Date.now() - Number(time) < cacheTime) {
    writeAppLog(i18n.getMessage('buildServerUsingCached', address), { quiet: true })
    return cached as T
  }
  const answer = await send(path)
  if (answer.status === 404) return null
  if (answer.status === 500) throw new Error(await answer.text())
  const data = successful(answer) && ((await answer.json()) as T)
  if (data) setSessionData({ [dataKey]: data, [timeKey]: Date.now() })
  return data
}

const part = encodeURIComponent

/** The client of the cloud build service. It serves everybody, and those who are signed in by name. */
export const buildApi = {
  loadTargets: () => fetchCachedJson<Target[]>('/api/targets'),
  loadTargetReleases: (target: string) =>
    fetchCachedJson<TargetReleases>(`/api/targets/${part(target)}`),
  loadTarget: (target: string, release: string) =>
    fetchCachedJson<TargetRecord>(`/api/builds/${part(release)}/${part(target)}`),

  loadOptions: (release: string) => fetchJson<BuildOptions>(`/api/options/${part(release)}`),
  loadOptionsByBuildKey: (release: string, buildKey: string) =>
    fetchJson<BuildOptions>(`/api/options/${part(release)}/${part(buildKey)}`),
  loadCommits: (release: string) => fetchJson<Commit[]>(`/api/releases/${part(release)}/commits`),

  requestBuild: (request: object) =>
    fetchJson<Build>('/api/builds', {
      method: 'POST',
      headers: jsonType,
      body: JSON.stringify(request),
    }),
  requestBuildStatus: (key: string) => fetchJson<BuildStatus>(`/api/builds/${part(key)}/status`),
  /** The options that a firmware was built with. */
  requestBuildOptions: (buildKey: string) =>
    fetchJson<{ request?: { options?: string[] } }>(`/api/builds/${part(buildKey)}/json`),
  /** The file at the path that `requestBuild` gave. */
  loadTargetFirmware: download,

  getSupportCommands: () => fetchJson<string[]>('/api/support/commands'),
  /** Gives the number under which the developers find what was sent. */
  async submitSupportData(text: string): Promise<string | null> {
    const headers = { 'Content-Type': 'text/plain' }
    const answer = await send('/api/support', { method: 'POST', headers, body: text })
    return successful(answer, [200])?.text() ?? null
  },

  async loadDeviceFilters(): Promise<unknown> {
    try {
      return await fetchJson('/api/app/devices')
    } catch (error) {
      console.warn('The device filters stay as they are:', error)
      return null
    }
  },
  /** A piece of HTML. */
  async loadSponsorTile(
    theme: 'dark' | 'light',
    kind: 'landing' | 'flash',
  ): Promise<string | null> {
    return successful(await send(`/api/app/sponsors/${theme}/${kind}`))?.text() ?? null
  },
}
