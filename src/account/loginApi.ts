import type {
  PublicKeyCredentialCreationOptionsJSON as CreationOptions,
  PublicKeyCredentialRequestOptionsJSON as RequestOptions,
} from '@simplewebauthn/browser'
import { openWindowChannel } from '@/shell/windowChannel'
import { useAuthStore } from './authStore'
import { credentialStore } from './credentialStore'
import { passkeys } from './passkeys'
import { accepted, bearer, fetchInTime, jsonType, serviceAddress } from './services'

/** An access token that ends sooner than this, in milliseconds, is renewed first. */
const renewalMargin = 180_000

/** What the browser is to ask of the pilot's device, and under which key the service awaits it. */
interface Prompt<Options> {
  options: Options
  key: string
}

const send = (path: string, body?: object, headers?: HeadersInit) =>
  fetchInTime(serviceAddress('login') + path, {
    method: 'POST',
    headers: { ...jsonType, ...headers },
    body: body && JSON.stringify(body),
  })
const post = async (path: string, body?: object) => accepted(await send(path, body))

/** All windows share one sign-in. */
let otherWindows: ReturnType<typeof openWindowChannel<null>>

/** A service may answer when another pilot has signed in, or nobody is. */
const isCurrent = async (userToken: string | undefined) =>
  (await credentialStore.get('userToken')) === userToken

/** The service does not take the user token any more: the pilot has to sign in again. */
class TokenFailure extends Error {
  override readonly name = 'TokenFailure'
}

async function requestAccessToken(userToken: string): Promise<string> {
  const answer = await send('/api/token', undefined, bearer(userToken))
  if (answer.status === 401) {
    throw new TokenFailure('Unable to obtain access token. Login required.')
  }
  const { token, ...reply } = (await (await accepted(answer)).json()) as Record<string, unknown>
  if (typeof token !== 'string' || !token || !reply.expiry) {
    throw new Error(`Invalid response: ${JSON.stringify(reply)}`)
  }
  const expiry = new Date(String(reply.expiry))
  if (Number.isNaN(expiry.getTime())) {
    throw new TypeError(`Invalid expiry date format: ${reply.expiry}`)
  }
  if (expiry.getTime() < Date.now()) {
    throw new Error(`Received access token is already expired: ${expiry.toISOString()}`)
  }
  if (!(await isCurrent(userToken))) throw new Error('Signed out meanwhile')
  await credentialStore.set('accessToken', { token, expiry: expiry.getTime() })
  console.log(`New access token issued, expiry: ${expiry.toISOString()}`)
  return token
}

async function findAccessToken(): Promise<string | null> {
  const userToken = await credentialStore.get('userToken')
  if (!userToken) return null
  const stored = await credentialStore.get('accessToken')
  if (stored && stored.expiry - Date.now() > renewalMargin) return stored.token
  try {
    return await requestAccessToken(userToken)
  } catch (error) {
    console.warn('Unable to obtain valid access token:', error)
    // Without a network, or while the service is down, the pilot stays who he is.
    if (error instanceof TokenFailure && (await isCurrent(userToken))) await loginApi.signOut()
    return null
  }
}

async function removeCurrentToken(userToken: string): Promise<void> {
  try {
    const address = `${serviceAddress('login')}/api/user/tokens/current`
    await accepted(await fetchInTime(address, { method: 'DELETE', headers: bearer(userToken) }))
  } catch (error) {
    console.warn('Failed to remove current token:', error)
  }
}

function checkMediationSupport() {
  if (!passkeys.supported()) {
    throw new Error('WebAuthn/Passkeys are not supported by your browser')
  }
}

/** A passkey or a code gives the user token, and that at once a first access token, or nothing counts. */
async function signIn(answer: Response): Promise<void> {
  const { token } = (await answer.json()) as { token?: unknown }
  if (typeof token !== 'string' || !token) throw new Error('Server did not return a valid token')
  await credentialStore.set('userToken', token)
  try {
    await requestAccessToken(token)
  } catch (error) {
    if (await isCurrent(token)) await loginApi.signOut()
    throw error
  }
  useAuthStore().isLoggedIn = true
  otherWindows?.post(null)
}

/**
 * The client of the login service. Signing in gives a lasting user token, which is exchanged for the
 * short-lived access tokens that the other services want. Both are kept in `credentialStore` alone, so
 * that all clients, and all windows, agree on who is signed in.
 */
export const loginApi = {
  /** A usable access token, or null when nobody is signed in, or the service gives none now. */
  async getAccessToken(): Promise<string | null> {
    const token = await findAccessToken()
    await loginApi.recallSession()
    return token
  },

  /** Finds out who is signed in here, and asks nobody. */
  async recallSession(): Promise<boolean> {
    const isLoggedIn = (await credentialStore.get('userToken')) !== undefined
    useAuthStore().isLoggedIn = isLoggedIn
    return isLoggedIn
  },

  /** Gives the question whether it is still the same pilot, for when a service has answered. */
  async rememberPilot(): Promise<() => Promise<boolean>> {
    const userToken = await credentialStore.get('userToken')
    return () => isCurrent(userToken)
  },

  /** Tells whenever somebody signs in or out by another window. */
  followOtherWindows(tell: () => void) {
    otherWindows = openWindowChannel('dravolinex-account', tell)
  },

  async signOut(): Promise<void> {
    const userToken = await credentialStore.get('userToken')
    // The request leaves with the token before the token is forgotten.
    const revocation = userToken && removeCurrentToken(userToken)
    await loginApi.clearSession()
    await revocation
  },

  /** Forgets who was signed in, without telling the service. */
  async clearSession(): Promise<void> {
    await credentialStore.remove('userToken')
    await credentialStore.remove('accessToken')
    Object.assign(useAuthStore(), { isLoggedIn: false, profile: null })
    otherWindows?.post(null)
  },

  /** Has the service send a one-time code by e-mail. */
  async requestTemporaryPassword(email: string): Promise<void> {
    await post(`/api/user/verify/${encodeURIComponent(email)}/request`)
  },

  async verifyLogin(email: string, code: string): Promise<void> {
    const body = { email, key: code }
    await signIn(await post(`/api/user/verify/${encodeURIComponent(email)}/login`, body))
  },

  /** Makes a passkey for an address, which the code proves to be the pilot's; it also signs him in. */
  async createCredential(email: string, code: string): Promise<void> {
    checkMediationSupport()
    const answer = await post('/api/credentials/options', { email, key: code })
    const { options, key } = (await answer.json()) as Prompt<CreationOptions>
    const response = await passkeys.create(options)
    await signIn(await post('/api/credentials', { response, key }))
  },

  /** Signs in with a passkey. Gives false when the pilot closed the browser's prompt. */
  async verifyAssertion(email: string): Promise<boolean> {
    checkMediationSupport()
    const answer = await post('/api/assertion/options', { email })
    const { options, key } = (await answer.json()) as Prompt<RequestOptions>
    try {
      const response = await passkeys.get(options)
      await signIn(await post('/api/assertion', { response, key }))
      return true
    } catch (error) {
      if (!(error instanceof Error && error.name === 'AbortError')) throw error
      console.log('Authentication was aborted')
      return false
    }
  },
}
