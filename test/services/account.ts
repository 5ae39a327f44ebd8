import {
  generateAuthenticationOptions,
  generateRegistrationOptions,
  verifyAuthenticationResponse,
  verifyRegistrationResponse,
} from '@simplewebauthn/server'
import type {
  AuthenticationResponseJSON,
  RegistrationResponseJSON,
  WebAuthnCredential,
} from '@simplewebauthn/server'
import type { Heard, Routes } from './startServices'

/** The code in every e-mail. */
export const emailedCode = '246810'

const rpID = 'localhost'
const hour = 3_600_000

/** The login and user services, which share what they know of the accounts. */
export function accountRoutes(): Routes {
  const passkeys = new Map<string, WebAuthnCredential>()
  /** Passkey prompts that are still open: the address and the challenge, by key. */
  const prompts = new Map<string, { email: string; challenge: string }>()
  /** Whose a token is. */
  const owners = new Map<string, string>()
  let issued = 0

  const token = (email: string) => {
    const created = `secret-${++issued}-of-${email}`
    owners.set(created, email)
    return created
  }
  const userOf = ({ headers }: Heard) => owners.get(headers.authorization?.slice(7) ?? '')
  const prompt = (email: string, options: { challenge: string }) => {
    const key = `prompt-${++issued}`
    prompts.set(key, { email, challenge: options.challenge })
    return { body: { options, key } }
  }
  const refused = { status: 400, body: { error: 'This code is not valid.' } }

  const forUser =
    (body: (email: string) => unknown): Routes[string] =>
    (request) => {
      const email = userOf(request)
      return email ? { body: body(email) } : { status: 401, body: 'Who are you?' }
    }

  return {
    'POST /login/api/user/verify/*/request': () => ({}),
    'POST /login/api/user/verify/*/login': ({ body }, email) =>
      JSON.parse(body).key === emailedCode ? { body: { token: token(email) } } : refused,
    'POST /login/api/token': (request) => {
      const email = userOf(request)
      const expiry = new Date(Date.now() + hour).toISOString()
      return email ? { body: { token: token(email), expiry } } : { status: 401 }
    },
    'DELETE /login/api/user/tokens/current': (request) => {
      owners.delete(request.headers.authorization?.slice(7) ?? '')
      return {}
    },

    'POST /login/api/credentials/options': async ({ body }) => {
      const { email, key } = JSON.parse(body) as { email: string; key: string }
      if (key !== emailedCode) return refused
      const who = { rpName: 'Dravolinex', rpID, userName: email }
      return prompt(email, await generateRegistrationOptions(who))
    },
    'POST /login/api/credentials': async ({ body, headers }) => {
      const { key, response } = JSON.parse(body) as {
        key: string
        response: RegistrationResponseJSON
      }
      const open = prompts.get(key)
      if (!open) return refused
      const { registrationInfo } = await verifyRegistrationResponse({
        response,
        expectedChallenge: open.challenge,
        expectedOrigin: headers.origin ?? '',
        expectedRPID: rpID,
      })
      if (!registrationInfo) return refused
      passkeys.set(open.email, registrationInfo.credential)
      return { body: { token: token(open.email) } }
    },
    'POST /login/api/assertion/options': async ({ body }) => {
      const { email } = JSON.parse(body) as { email: string }
      const known = passkeys.get(email)
      const allowCredentials = known && [known]
      return prompt(email, await generateAuthenticationOptions({ rpID, allowCredentials }))
    },
    'POST /login/api/assertion': async ({ body, headers }) => {
      const { key, response } = JSON.parse(body) as {
        key: string
        response: AuthenticationResponseJSON
      }
      const open = prompts.get(key)
      const credential = open && passkeys.get(open.email)
      if (!credential) return refused
      const { verified } = await verifyAuthenticationResponse({
        response,
        credential,
        expectedChallenge: open.challenge,
        expectedOrigin: headers.origin ?? '',
        expectedRPID: rpID,
      })
      return verified ? { body: { token: token(open.email) } } : refused
    },

    'GET /user/api/user': forUser((email) => ({ email, name: 'Ada Pilot' })),
    'PUT /user/api/user': forUser((email) => ({ email })),
    'DELETE /user/api/user': forUser(() => ''),
  }
}
