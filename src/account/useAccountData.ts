import { ref, watch } from 'vue'
import type { Ref } from 'vue'
import { useAuthStore } from './authStore'
import { loginApi } from './loginApi'

/** What a tab shows of whoever is signed in; read anew when that is somebody else. */
export function useAccountData<T>(read: () => Promise<T>) {
  /** Nothing while it is read for the first time, and null for nobody. */
  const data = ref() as Ref<T | null | undefined>
  let newest = 0

  async function load(): Promise<void> {
    const turn = ++newest
    // An answer that comes after a sign-out is for nobody.
    const isOvertaken = () => turn !== newest
    const isSignedIn = await loginApi.recallSession()
    if (isOvertaken()) return
    const found = isSignedIn ? await read() : null
    if (!isOvertaken()) data.value = found
  }

  const auth = useAuthStore()
  const begin = () => {
    data.value = undefined
    void load()
  }
  watch(() => auth.isLoggedIn, begin, { immediate: true, flush: 'sync' })
  return { data, load }
}
