/*
 * Drives the login client over HTTP against a local test server: `services.next` sets the answers
 * for a route, and `services.heard` records what arrived. Who is signed in is read from
 * `credentialStore` and from the `auth` store, so the tests put tokens there first and look there
 * afterwards. Both outlive a single call, and a test that signs out or changes the pilot would
 * spoil the next one without the reset before each.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { addresses } from '@/shell/addresses'
import { i18n } from '@/shell/i18n'
import { startServices } from '../../test/services/startServices'
import { useAuthStore } from './authStore'
import { credentialStore } from './credentialStore'
import { loginApi } from './loginApi'
import { accepted } from './services'

const services = await startServices()
afterAll(services.close)
// `serviceAddress` looks this up at every request, so it is early enough after the imports.
addresses.login = `${services.url}/login`

/**
 * Milliseconds since the epoch, as the store keeps an expiry. Wrapped in a `Date`, it becomes an
 * ISO text in the JSON of an answer.
 */
const inSeconds = (seconds: number) => Date.now() + seconds * 1000
const requests = () => services.heard.map(({ method, path }) => `${method} ${path}`)
const renewal = 'POST /login/api/token'
const revocation = 'DELETE /login/api/user/tokens/current'

beforeEach(async () => {
  vi.stubGlobal('navigator', { onLine: true })
  setActivePinia(createPinia())
  await credentialStore.set('userToken', 'mine')
  // Without a stored access token, `getAccessToken` has to ask for a renewal.
  await credentialStore.remove('accessToken')
  services.heard.length = 0
})

// The margin is 180 000 ms and the comparison is strict: with 181 s left the stored token is
// returned, with 179 s it is renewed. The extra second in the first case is the time the test has
// to run.
it.each([
  { seconds: 181, requested: [] },
  { seconds: 179, requested: [renewal] },
])('asks for $requested when the access token ends in $seconds s', async (example) => {
  const expiry = new Date(inSeconds(3600)).toISOString()
  services.next(renewal, ...example.requested.map(() => ({ body: { token: 'new', expiry } })))
  await credentialStore.set('accessToken', { token: 'old', expiry: inSeconds(example.seconds) })
  expect(await loginApi.getAccessToken()).toBe(example.requested.length ? 'new' : 'old')
  expect(requests()).toEqual(example.requested)
})

it('signs out when the renewal is refused', async () => {
  services.next(renewal, { status: 401 })
  expect(await loginApi.getAccessToken()).toBeNull()
  // The 401 becomes a `TokenFailure`, the one error that leads to `signOut`. The revocation still
  // carries the old token, since it is read before the store is cleared.
  expect(requests()).toEqual([renewal, revocation])
  expect(services.heard[1]?.headers.authorization).toBe('Bearer mine')
  expect(await credentialStore.get('userToken')).toBeUndefined()
  expect(useAuthStore().isLoggedIn).toBe(false)
  // With the user token gone, the search ends before any request, so the count stays at two.
  expect(await loginApi.getAccessToken()).toBeNull()
  expect(requests()).toHaveLength(2)
})

// None of these is a 401, so each ends in an ordinary error: the user token stays, no access token
// is stored, and the next call asks again.
it.each([
  ['fails', { status: 500, body: 'Ouch' }],
  ['is not answered', { hangUp: true }],
  ['gives no token', { body: { expiry: new Date(inSeconds(99)) } }],
  ['gives no date', { body: { token: 'new', expiry: 'soon' } }],
  ['gives a token of the past', { body: { token: 'new', expiry: new Date(inSeconds(-1)) } }],
])('stays signed in when the renewal %s, and tries again', async (_, answer) => {
  services.next(renewal, answer)
  expect(await loginApi.getAccessToken()).toBeNull()
  expect(useAuthStore().isLoggedIn).toBe(true)
  services.next(renewal, { body: { token: 'new', expiry: new Date(inSeconds(3600)) } })
  expect(await loginApi.getAccessToken()).toBe('new')
  expect(requests()).toEqual([renewal, renewal])
})

it('forgets the token at once, though the service is slow to revoke it', async () => {
  // Set by hand, so that the change to false can be seen.
  useAuthStore().isLoggedIn = true
  services.next(revocation, { delay: 200 })
  const signedOut = loginApi.signOut()
  // The limit of 150 ms lies below the delay of 200 ms, so the store has to change before the
  // service answers.
  await vi.waitFor(() => expect(useAuthStore().isLoggedIn).toBe(false), { timeout: 150 })
  // A plain value wins the race against a promise that is still pending, which shows that
  // `signOut` waits for the revocation.
  expect(await Promise.race([signedOut, 'still waiting'])).toBe('still waiting')
  await signedOut
  expect(requests()).toEqual([revocation])
})

// The order in `accepted`: HTML comes first, even with status 200, then a JSON `error`, then the
// plain text, then the status words. An empty object passes there and fails in `signIn` for want
// of a token.
it.each([
  [{ status: 400, body: { error: 'Wrong code' } }, 'Wrong code'],
  [{ status: 400, body: 'Too late' }, 'Too late'],
  [{ status: 403 }, 'Forbidden'],
  [
    { status: 503, body: '<h1>503 Service Unavailable</h1>' },
    i18n.getMessage('serviceUnreachable'),
  ],
  [{ body: '\n<!doctype html>' }, i18n.getMessage('serviceUnreachable')],
  [{ body: {} }, 'Server did not return a valid token'],
])('reads in %o why a code is refused', async (answer, reason) => {
  // The plus and the slash must be escaped in the path, but stay as they are in the body.
  const email = 'ada+a/b@example.org'
  services.next('POST /login/api/user/verify/ada%2Ba%2Fb%40example.org/login', answer)
  await expect(loginApi.verifyLogin(email, '123')).rejects.toThrow(reason)
  expect(JSON.parse(services.heard[0]?.body ?? '')).toEqual({ email, key: '123' })
})

it('gives a reason even where the service says nothing at all', async () => {
  const wordless = new Response(null, { status: 503, statusText: '' })
  await expect(accepted(wordless)).rejects.toThrow('HTTP 503')
})

it('does not take a sign-in without an access token for one', async () => {
  services.next('POST /login/api/user/verify/a/login', { body: { token: 'new' } })
  services.next(renewal, { status: 503, body: 'Come back later' })
  await expect(loginApi.verifyLogin('a', '123')).rejects.toThrow('Come back later')
  // `signIn` stores the user token before it asks for an access token, so a failure there has to
  // take it out again.
  expect(await credentialStore.get('userToken')).toBeUndefined()
  expect(useAuthStore().isLoggedIn).toBe(false)
})

it.each([
  ['gives a token', { body: { token: 'hers', expiry: new Date(inSeconds(3600)) } }],
  ['refuses', { status: 401 }],
])('leaves alone who signed in before a late answer %s', async (_, answer) => {
  services.next(renewal, { ...answer, delay: 200 })
  const late = loginApi.getAccessToken()
  // The renewal must have left with the first token before the pilot changes; otherwise there
  // would be no late answer to test.
  await vi.waitFor(() => expect(requests()).toEqual([renewal]))
  await loginApi.signOut()
  await credentialStore.set('userToken', 'his')
  await credentialStore.set('accessToken', { token: 'his', expiry: inSeconds(3600) })
  // Either answer finds another user token in the store: the new access token is not kept, and the
  // 401 signs nobody out.
  expect(await late).toBeNull()
  expect(await loginApi.getAccessToken()).toBe('his')
})
