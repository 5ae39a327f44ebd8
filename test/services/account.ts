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
import type { Backup } from '../../src/account/userApi'
import type { Answer, Heard, Routes } from './startServices'

/** The code in every e-mail. */
export const emailedCode = '246810'

const rpID = 'localhost'
const hour = 3_600_000

interface StoredBackup extends Backup {
  file: string
}

/** What the user service keeps of a pilot. */
const newAccount = (email: string) => ({
  profile: { email, name: 'Ada Pilot', address: '', country: 'Norway', avatar: '' },
  tokens: [
    { id: 'token-1', created: '2026-05-01T08:00:00Z', expiry: '2027-05-01T08:00:00Z' },
    {
      id: 'token-2',
      created: '2026-06-11T17:30:00Z',
      expiry: '2027-06-11T17:30:00Z',
      details: 'Workshop laptop',
      client: { address: '192.0.2.7' },
    },
  ],
  passkeys: [
    {
      id: 'passkey-1',
      createdAtUtc: '2026-05-01T08:00:00Z',
      updatedAtUtc: '2026-07-02T19:45:00Z',
      details: 'not shown',
      client: { address: '192.0.2.8' },
    },
  ],
  backups: [
    {
      id: 'backup-1',
      key: 'Wren 7',
      name: 'Race day',
      description: 'Soft props, 6S',
      created: '2026-07-03T06:15:00Z',
      file: '# race day\r\nset align_mag = CW90\r\nset mag_declination = 40\r\nsave\r\n',
    },
    {
      id: 'backup-2',
      name: 'Before the crash',
      created: '2026-06-01T12:00:00Z',
      file: 'Defaults NOSAVE\nset mag_declination = -12\n',
    },
  ] as StoredBackup[],
})
type Account = ReturnType<typeof newAccount>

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

  const accounts = new Map<string, Account>()
  /** What is not there is not found; whatever else is given is the answer. */
  const forUser =
    (
      answer: (account: Account, request: Heard, id: string) => Answer | undefined,
    ): Routes[string] =>
    (request, id = '') => {
      const email = userOf(request)
      if (!email) return { status: 401, body: 'Who are you?' }
      const account = accounts.get(email) ?? newAccount(email)
      accounts.set(email, account)
      return answer(account, request, id) ?? { status: 404, body: 'There is no such thing.' }
    }
  const removeFrom = (list: 'tokens' | 'passkeys' | 'backups') =>
    forUser((account, _, id) => {
      const place = account[list].findIndex((each) => each.id === id)
      return place < 0 ? undefined : (account[list].splice(place, 1), {})
    })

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

    'GET /user/api/user': forUser(({ profile }) => ({ body: profile })),
    'PUT /user/api/user': forUser(({ profile }, { body }) => ({
      body: Object.assign(profile, JSON.parse(body)),
    })),
    'DELETE /user/api/user': forUser(({ profile: { email } }) => {
      accounts.delete(email)
      for (const [token, owner] of owners) if (owner === email) owners.delete(token)
      return {}
    }),
    'GET /user/api/user/tokens': forUser(({ tokens }) => ({ body: tokens })),
    'DELETE /user/api/user/tokens/*': removeFrom('tokens'),
    'GET /user/api/user/passkeys': forUser(({ passkeys }) => ({ body: passkeys })),
    'DELETE /user/api/user/passkeys/*': removeFrom('passkeys'),

    'GET /user/api/backups': forUser(({ backups }) => ({
      body: {
        backups: backups.map((backup) => ({ ...backup, file: undefined })),
        message: 'Backups are kept for <b>two</b> years.',
      },
    })),
    'POST /user/api/backups/file': forUser(({ backups }, { body: file }) => {
      const created = new Date().toISOString()
      backups.unshift({
        id: `backup-${++issued}`,
        key: 'Wren 7',
        name: 'New backup',
        created,
        file,
      })
      return {}
    }),
    'GET /user/api/backups/*/file': forUser(({ backups }, _, id) => {
      const backup = backups.find((each) => each.id === id)
      if (!backup) return undefined
      const disposition = `attachment; filename="../${backup.key} ${id}.txt"`
      return {
        body: backup.file,
        headers: backup.key ? { 'Content-Disposition': disposition } : undefined,
      }
    }),
    'PUT /user/api/backups/*': forUser(({ backups }, { body }, id) => {
      const backup = backups.find((each) => each.id === id)
      const { name, description } = JSON.parse(body) as { name: string; description: string }
      return backup && { body: Object.assign(backup, { name, description }) }
    }),
    'DELETE /user/api/backups/*': removeFrom('backups'),
  }
}
