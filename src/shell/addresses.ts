/**
 * Every outside address that the application knows, as the build was told them (VITE_FORUM_URL and
 * so on). Without an address nothing is asked, and its link leads nowhere.
 */
const environment = import.meta.env as Record<string, string | undefined>
const address = (name: string) => environment[`VITE_${name}_URL`]?.replace(/\/+$/, '') ?? ''

export const addresses = {
  chat: address('CHAT'),
  contributing: address('CONTRIBUTING'),
  documentation: address('DOCUMENTATION'),
  donation: address('DONATION'),
  forum: address('FORUM'),
  group: address('GROUP'),
  issues: address('ISSUES'),
  privacy: address('PRIVACY'),
  releases: address('RELEASES'),
  scripts: address('SCRIPTS'),
}
