import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { isOnlineAndUnmetered } from '@/shell/settings'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { switchTab } from '@/shell/tabs/switchTab'
import { useAuthStore } from './authStore'
import { loginApi } from './loginApi'
import { report } from './report'
import { UnauthorizedError, userApi } from './userApi'

/** Fails only when that has just ended a new sign-in, which is then none. */
async function fetchUserProfile({ isNew = false } = {}): Promise<void> {
  try {
    const isSamePilot = await loginApi.rememberPilot()
    if (!(await loginApi.getAccessToken())) return
    const profile = await userApi.profile()
    if (await isSamePilot()) useAuthStore().profile = profile
  } catch (error) {
    console.warn('Failed to fetch user profile:', error)
    if (isNew && error instanceof UnauthorizedError) throw error
  }
}

/** Leaves the tabs that are only for somebody who is signed in. */
function leaveAccount(): void {
  const { allowedTabs } = useNavigationStore()
  const target = ['landing', 'setup', ...allowedTabs].find((tab) => allowedTabs.includes(tab))
  if (target) switchTab(target, { mode: target === 'landing' ? 'disconnected' : 'connected' })
}

/** Signing in and out, with everything that belongs to it. The `auth` store holds the outcome. */
export const loginService = {
  /** Finds out who is signed in, and what the service knows of him if the network may be used. */
  async initialize() {
    if ((await loginApi.recallSession()) && isOnlineAndUnmetered()) await fetchUserProfile()
  },

  /** What this window shows is not for whoever signs in by another one. */
  followOtherWindows() {
    loginApi.followOtherWindows(() => {
      Object.assign(useAuthStore(), { isLoggedIn: false, profile: null })
      void loginService.initialize()
    })
  },

  async isUserLoggedIn() {
    if (isOnlineAndUnmetered()) await loginApi.getAccessToken()
    return loginApi.recallSession()
  },

  showLoginDialog() {
    useAuthStore().loginDialogOpen = true
  },

  /** Ends without a word when the pilot closes the browser's prompt. */
  loginWithPasskey: (email: string) =>
    report('userLoginFailed', async () => {
      if (!(await loginApi.verifyAssertion(email))) return
      await fetchUserProfile({ isNew: true })
      writeAppLog(i18n.getMessage('userLoginSuccess'))
    }),

  requestVerificationCode: (email: string) =>
    report('userSendCodeFailed', () => loginApi.requestTemporaryPassword(email)),

  loginWithEmailCode: (email: string, code: string) =>
    report('userLoginFailed', async () => {
      await loginApi.verifyLogin(email, code)
      await fetchUserProfile({ isNew: true })
      writeAppLog(i18n.getMessage('userLoginSuccess'))
    }),

  /** The service first sends a code, which proves that the address is the pilot's. */
  createPasskey: (email: string) =>
    report('userCreatePasskeyFailed', () => loginApi.requestTemporaryPassword(email)),

  verifyAndCreatePasskey: (email: string, code: string) =>
    report('userCreatePasskeyFailed', async () => {
      await loginApi.createCredential(email, code)
      writeAppLog(i18n.getMessage('userCreatePasskeySuccess'))
      await fetchUserProfile()
    }),

  async signOut() {
    // First, for the service may answer when the pilot has long been at work in another tab.
    leaveAccount()
    await loginApi.signOut()
    writeAppLog(i18n.getMessage('userSignedOut'))
  },

  async deleteAccount() {
    await userApi.deleteAccount()
    await loginApi.clearSession()
    leaveAccount()
    writeAppLog(i18n.getMessage('userAccountDeleteSuccess'))
  },
}
