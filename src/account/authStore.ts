import { defineStore } from 'pinia'

/** What the user service knows of a pilot. */
export interface Profile {
  name?: string
  email?: string
  address?: string
  country?: string
  /** The address of a picture. */
  avatar?: string
}

/** Who is signed in, for everything that shows it. */
export const useAuthStore = defineStore('auth', {
  state: () => ({
    isLoggedIn: false,
    profile: null as Profile | null,
    loginDialogOpen: false,
    /** Asks the profile tab to show at once how to delete the account. */
    deleteAccountFocus: false,
  }),
})
