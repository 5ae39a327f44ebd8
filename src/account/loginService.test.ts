// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, vi } from 'vitest'
import { addresses } from '@/shell/addresses'
import { setConfig } from '@/shell/settings'
import { useAuthStore } from './authStore'
import type { Profile } from './authStore'
import { credentialStore } from './credentialStore'
import { loginService } from './loginService'
import { userApi } from './userApi'

// Nothing is sent here: the first test has the network off, and the second has fresh tokens and a
// mocked profile.
addresses.login = 'http://localhost:1'

it('asks nobody while the network is switched off', async () => {
  const fetched = vi.spyOn(globalThis, 'fetch')
  setConfig({ meteredConnection: true })
  await credentialStore.set('userToken', 'hers')
  expect(await loginService.isUserLoggedIn()).toBe(true)
  await expect(loginService.loginWithEmailCode('a', '1')).rejects.toThrow('switched off')
  // The revocation fails inside its own `try`, so the pilot is still signed out on this device.
  await loginService.signOut()
  expect(fetched).not.toHaveBeenCalled()
  // The setting is shared, and the next test needs the network.
  setConfig({ meteredConnection: false })
})

it('does not call a pilot by the name of the one before him', async () => {
  const signIn = async (token: string) => {
    await credentialStore.set('userToken', token)
    await credentialStore.set('accessToken', { token, expiry: Date.now() + 999_999 })
  }
  // Keeps the means to answer each profile request, so that the test chooses the order.
  const answers: ((profile: Profile) => void)[] = []
  vi.spyOn(userApi, 'profile').mockImplementation(
    () => new Promise((answer) => answers.push(answer)),
  )
  await signIn('hers')
  const hers = loginService.initialize()
  // By now the first call has remembered "hers". Changing the pilot earlier could make both calls
  // remember "his".
  await vi.waitFor(() => expect(answers).toHaveLength(1))
  await signIn('his')
  const his = loginService.initialize()
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  answers[1]?.({ name: 'Ben' })
  await his
  // The older answer comes last and is dropped, because the stored token is no longer "hers".
  answers[0]?.({ name: 'Ada' })
  await hers
  expect(useAuthStore().profile).toEqual({ name: 'Ben' })
})
