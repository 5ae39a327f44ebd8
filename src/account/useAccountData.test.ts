// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, vi } from 'vitest'
import { credentialStore } from './credentialStore'
import { loginApi } from './loginApi'
import { useAccountData } from './useAccountData'

it('shows nobody what was read for somebody who has signed out meanwhile', async () => {
  await credentialStore.set('userToken', 'hers')
  const answers: ((name: string) => void)[] = []
  const { data } = useAccountData(() => new Promise<string>((answer) => answers.push(answer)))
  // `load` awaits `recallSession` before it reads, so the read does not start at once.
  await vi.waitFor(() => expect(answers).toHaveLength(1))
  expect(data.value).toBeUndefined()

  // This sets `isLoggedIn` to false, and the watcher starts a newer turn, which makes the pending
  // read worthless.
  await loginApi.clearSession()
  await vi.waitFor(() => expect(data.value).toBeNull())
  answers[0]?.('Ada')
  await credentialStore.set('userToken', 'his')
  // Storing a token does not tell the watcher; `recallSession` does, by changing `isLoggedIn`.
  await loginApi.recallSession()
  await vi.waitFor(() => expect(answers).toHaveLength(2))
  expect(data.value).toBeUndefined()
  answers[1]?.('Ben')
  await vi.waitFor(() => expect(data.value).toBe('Ben'))
})
