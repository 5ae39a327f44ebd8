import { t } from '@/shell/i18n'
import { useAuthStore } from './authStore'
import type { Profile } from './authStore'
import { loginApi } from './loginApi'
import { accepted, bearer, fetchInTime, jsonType, serviceAddress } from './services'

/** A device or a program that may act for the pilot. */
export interface ApiToken {
  id: string
  created: string
  expiry: string
  details?: string
  client?: { address?: string }
}

export interface Passkey {
  id: string
  createdAtUtc: string
  /** When it was last used. */
  updatedAtUtc: string
  details?: string
  client?: { address?: string }
}

/** The configuration of a board, as the service keeps it. */
export interface Backup {
  id: string
  /** The group under which the service files it. */
  key?: string
  name?: string
  description?: string
  created: string
}

export interface BackupChange {
  /** Written with a capital in this direction alone. */
  Id: string
  name: string
  description: string
}

/** The service does not know whoever is signed in. */
export class UnauthorizedError extends Error {
  override readonly name = 'UnauthorizedError'
}

async function send(path: string, request: RequestInit = {}): Promise<Response> {
  const address = serviceAddress('user') + path
  const token = await loginApi.getAccessToken()
  if (!token) {
    const isLoggedIn = useAuthStore().isLoggedIn
    throw new Error(isLoggedIn ? 'Unable to obtain access token for User API.' : t('notLoggedIn'))
  }
  return fetchInTime(address, {
    ...request,
    headers: { ...request.headers, ...bearer(token) },
  })
}

const ask = async (path: string, request?: RequestInit) => accepted(await send(path, request))
const read = async <T>(path: string) => (await (await ask(path)).json()) as T
/** What is no list holds nothing. */
const listIn = <T>(answer: T[] | undefined) => (Array.isArray(answer) ? answer : [])
const putJson = (path: string, body: object) =>
  ask(path, { method: 'PUT', headers: jsonType, body: JSON.stringify(body) })

async function remove(path: string): Promise<void> {
  await ask(path, { method: 'DELETE' })
}

/** The name that a service gives to the file that it sends, if it does. */
function fileName({ headers }: Response): string {
  // A "filename*=" beside it says the same in another writing.
  const name = /;\s*filename=("[^"]*"|[^;]*)/i.exec(headers.get('Content-Disposition') ?? '')?.[1]
  return name?.trim().replace(/^["']|["']$/g, '') ?? ''
}

/** The client of the user service. Everything here needs somebody who is signed in. */
export const userApi = {
  async profile(): Promise<Profile> {
    const isSamePilot = await loginApi.rememberPilot()
    const answer = await send('/api/user')
    if (answer.status === 401) {
      if (await isSamePilot()) void loginApi.signOut()
      throw new UnauthorizedError('Unauthorized access to User API.')
    }
    return (await (await accepted(answer)).json()) as Profile
  },
  async updateProfile(changes: Omit<Profile, 'email'>): Promise<void> {
    await putJson('/api/user', changes)
  },
  deleteAccount: () => remove('/api/user'),

  getTokens: async () => listIn(await read<ApiToken[]>('/api/user/tokens')),
  deleteToken: (id: string) => remove(`/api/user/tokens/${encodeURIComponent(id)}`),
  getPasskeys: async () => listIn(await read<Passkey[]>('/api/user/passkeys')),
  deletePasskey: (id: string) => remove(`/api/user/passkeys/${encodeURIComponent(id)}`),

  /** The message is the service's own, for the pilot. */
  async getBackups() {
    const answer = await read<{ backups?: Backup[]; message?: string }>('/api/backups')
    return { backups: listIn(answer.backups), message: answer.message }
  },
  async uploadBackup(text: string): Promise<void> {
    const headers = { 'Content-Type': 'text/plain' }
    await ask('/api/backups/file', { method: 'POST', headers, body: text })
  },
  async downloadBackupFile(id: string): Promise<{ name: string; file: string }> {
    const path = `/api/backups/${encodeURIComponent(id)}/file`
    const answer = await ask(path, { headers: { Accept: 'text/plain' } })
    return { name: fileName(answer), file: await answer.text() }
  },
  async updateBackup(change: BackupChange): Promise<void> {
    await putJson(`/api/backups/${encodeURIComponent(change.Id)}`, change)
  },
  deleteBackup: (id: string) => remove(`/api/backups/${encodeURIComponent(id)}`),
}
