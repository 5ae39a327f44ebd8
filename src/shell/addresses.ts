/**
 * Every outside address that the application knows, as the build was told them (VITE_FORUM_URL and
 * so on). Whoever serves the built files may name others in the page itself:
 * `<meta name="VITE_FORUM_URL" content="https://..." />`. Without an address nothing is asked, and its
 * link leads nowhere.
 */
const environment = import.meta.env as Record<string, string | undefined>

function address(name: string): string {
  const setting = `VITE_${name}_URL`
  // A worker has no page.
  const inPage = globalThis.document?.querySelector<HTMLMetaElement>(`meta[name="${setting}"]`)
  return (inPage?.content ?? environment[setting] ?? '').replace(/\/+$/, '')
}

export const addresses = {
  analytics: address('ANALYTICS'),
  build: address('BUILD'),
  chat: address('CHAT'),
  contributing: address('CONTRIBUTING'),
  documentation: address('DOCUMENTATION'),
  donation: address('DONATION'),
  forum: address('FORUM'),
  group: address('GROUP'),
  issues: address('ISSUES'),
  login: address('LOGIN'),
  /** A page that shows the position of its parameter `q`: latitude, comma, longitude. */
  map: address('MAP'),
  privacy: address('PRIVACY'),
  releases: address('RELEASES'),
  scripts: address('SCRIPTS'),
  user: address('USER'),
}
