/*
 * Checks what the user client sends to a local server, and what it makes of the answers, refusals
 * and silence it gets. The stored user token says who is signed in, while the stored access token
 * is the one that requests must carry. Both are written anew before each test, because some tests
 * remove or replace them. The last test replaces `fetch` and the timers, so it does not reach the
 * server.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { addresses } from '@/shell/addresses'
import { startServices } from '../../test/services/startServices'
import { credentialStore } from './credentialStore'
import { loginApi } from './loginApi'
import { userApi } from './userApi'

const services = await startServices()
afterAll(services.close)
// A refused profile ends in a sign-out, which goes to the login service, so that address is needed
// too.
addresses.login = `${services.url}/login`
addresses.user = `${services.url}/user`

beforeEach(async () => {
  vi.stubGlobal('navigator', { onLine: true })
  setActivePinia(createPinia())
  await credentialStore.set('userToken', 'mine')
  // Some 1000 s are left, well over the renewal margin of 180 s, so no renewal shows up among the
  // requests heard.
  await credentialStore.set('accessToken', { token: 'short', expiry: Date.now() + 999_999 })
  services.heard.length = 0
})

/**
 * The slash in the id shows whether it is escaped: `1%2F2` in the path, `1/2` in the body.
 */
const change = { Id: '1/2', name: 'Race', description: '' }

it.each<[string, () => Promise<unknown>, string?]>([
  ['GET /api/user', () => userApi.profile()],
  ['PUT /api/user', () => userApi.updateProfile({ name: 'Ada' }), '{"name":"Ada"}'],
  ['DELETE /api/user', () => userApi.deleteAccount()],
  ['GET /api/user/tokens', () => userApi.getTokens()],
  ['DELETE /api/user/tokens/1%2F2', () => userApi.deleteToken('1/2')],
  ['GET /api/user/passkeys', () => userApi.getPasskeys()],
  ['DELETE /api/user/passkeys/1%2F2', () => userApi.deletePasskey('1/2')],
  ['GET /api/backups', () => userApi.getBackups()],
  ['POST /api/backups/file', () => userApi.uploadBackup('# diff all'), '# diff all'],
  ['PUT /api/backups/1%2F2', () => userApi.updateBackup(change), JSON.stringify(change)],
  ['DELETE /api/backups/1%2F2', () => userApi.deleteBackup('1/2')],
])('sends %s, with the access token', async (route, call, body = '') => {
  // Replaces just the first space: "GET /api/user" becomes "GET /user/api/user", as the server
  // hears it.
  services.next(route.replace(' ', ' /user'), { body: {} })
  await call()
  // An array must match in length too, so a second request would fail the test.
  expect(services.heard).toMatchObject([{ headers: { authorization: 'Bearer short' }, body }])
})

// A semicolon inside quotes belongs to the name, and the plain `filename` is taken even where
// `filename*` is given. Without a name the result is an empty text.
it.each([
  ['attachment; filename="my quad.txt"', 'my quad.txt'],
  ['attachment; filename=quad.txt', 'quad.txt'],
  [`attachment; filename="a;b.txt"; filename*=UTF-8''%C3%A4.txt`, 'a;b.txt'],
  ['attachment', ''],
  [undefined, ''],
])('finds the name of a backup in %s', async (disposition, name) => {
  const headers = disposition ? { 'Content-Disposition': disposition } : undefined
  services.next('GET /user/api/backups/7/file', { body: '# diff all', headers })
  expect(await userApi.downloadBackupFile('7')).toEqual({ name, file: '# diff all' })
})

it('asks nothing for nobody', async () => {
  // The access token remains in the store, but `getAccessToken` gives null once the user token is
  // gone.
  await credentialStore.remove('userToken')
  await expect(userApi.getBackups()).rejects.toThrow('notLoggedIn')
  expect(services.heard).toEqual([])
})

it('signs out when the profile is refused, and for nothing else', async () => {
  services.next('GET /user/api/backups', { status: 401, body: 'No' })
  await expect(userApi.getBackups()).rejects.toThrow('No')
  expect(await credentialStore.get('userToken')).toBe('mine')
  services.next('GET /user/api/user', { status: 401 })
  await expect(userApi.profile()).rejects.toThrow('Unauthorized access to User API.')
  // The call may fail before the sign-out is through, so the store is asked repeatedly.
  await vi.waitFor(async () => expect(await credentialStore.get('userToken')).toBeUndefined())
})

it('leaves alone who signed in before a late refusal', async () => {
  services.next('GET /user/api/user', { status: 401, delay: 200 })
  const late = userApi.profile()
  await vi.waitFor(() => expect(services.heard).toHaveLength(1))
  await credentialStore.set('userToken', 'his')
  await expect(late).rejects.toThrow('Unauthorized')
  // A wrong sign-out could still be under way after the rejection; this pause lets it show.
  await new Promise((done) => setTimeout(done, 50))
  expect(await credentialStore.get('userToken')).toBe('his')
})

it('does not wait for ever for a service that says nothing', async () => {
  vi.useFakeTimers()
  // Fake timers do not move the real `AbortSignal.timeout`, so this one is built on `setTimeout`,
  // which they do.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((milliseconds) => {
    const silence = new AbortController()
    setTimeout(() => silence.abort(new Error('Too late')), milliseconds)
    return silence.signal
  })
  // Never answers, and fails only when its signal aborts. A request sent without a signal would
  // stay pending.
  const fail = vi.fn((_: string, { signal }: RequestInit = {}) => {
    return new Promise((_, reject) =>
      signal?.addEventListener('abort', () => reject(signal.reason as Error)),
    )
  })
  vi.stubGlobal('fetch', fail)
  const ends = Promise.allSettled([userApi.getBackups(), loginApi.requestTemporaryPassword('a')])
  // Twice the 30 000 ms of `longestSilence`: if either request had no limit, the outcome would be
  // "waits" instead of a test that hangs.
  const outcome = Promise.race([ends, new Promise((done) => setTimeout(done, 60_000, 'waits'))])
  // The async form lets promises proceed between timers, which the requests need, since they await
  // the store before they call `fetch`.
  await vi.advanceTimersByTimeAsync(60_000)
  vi.useRealTimers()
  const refused = { status: 'rejected', reason: new Error('Too late') }
  expect(await outcome).toEqual([refused, refused])
})
