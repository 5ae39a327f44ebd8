import { userApi } from '@/account/userApi'
import type { TextKeyWith } from '@/shell/i18n'

/** A way into the account that the pilot can close. */
export interface Access {
  id: string
  created: string
  /** When a token ends, or a passkey was last used. */
  other: string
  details?: string
}

export interface AccessKind {
  title: TextKeyWith
  other: TextKeyWith
  item: TextKeyWith
  none: TextKeyWith
  read: () => Promise<Access[]>
  notRead: TextKeyWith
  remove: (id: string) => Promise<void>
  removed: TextKeyWith
  notRemoved: TextKeyWith
}

export const accessKinds = {
  tokens: {
    title: 'sectionUserTokens',
    other: 'labelExpiry',
    item: 'itemToken',
    none: 'userTokenNoTokens',
    read: async () =>
      (await userApi.getTokens()).map(({ id, created, expiry, details, client }) => ({
        id,
        created,
        other: expiry,
        details: details || client?.address,
      })),
    notRead: 'userTokenLoadFailed',
    remove: userApi.deleteToken,
    removed: 'userTokenDeleteSuccess',
    notRemoved: 'userTokenDeleteFailed',
  },
  passkeys: {
    title: 'sectionUserPasskeys',
    other: 'labelLastUsed',
    item: 'itemPasskey',
    none: 'userPasskeyNoPasskeys',
    read: async () =>
      (await userApi.getPasskeys()).map(({ id, createdAtUtc, updatedAtUtc, client }) => ({
        id,
        created: createdAtUtc,
        other: updatedAtUtc,
        details: client?.address,
      })),
    notRead: 'userPasskeyLoadFailed',
    remove: userApi.deletePasskey,
    removed: 'userPasskeyDeleteSuccess',
    notRemoved: 'userPasskeyDeleteFailed',
  },
} satisfies Record<string, AccessKind>
