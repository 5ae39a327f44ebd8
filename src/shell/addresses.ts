/**
 * Every outside address that the application knows. Where a public server answers, it stands here;
 * the services of the application's own maker have none. A setting of the build names another
 * (VITE_FORUM_URL, VITE_STREET_TILES_URL and so on), or none when it is empty. Whoever serves the
 * built files may do so in the page itself: `<meta name="VITE_FORUM_URL" content="https://..." />`.
 *
 * Without an address nothing is asked, and a link is not shown.
 */
const servers = {
  analytics: '',
  build: '',
  chat: '',
  /** Each state of the firmware's source, by its hash. */
  commits: '',
  contributing: '',
  documentation: '',
  donation: '',
  firmwarePresets: '',
  /** The page of the repository that holds a copy of them. */
  firmwarePresetsBackup: '',
  forum: '',
  group: '',
  issues: '',
  login: '',
  privacy: '',
  releases: '',
  scripts: '',
  user: '',

  airCharts: 'https://skyvector.com',
  airspace: 'https://api.core.openaip.net',
  gitHub: 'https://github.com',
  /** The files behind its pages. */
  gitHubRaw: 'https://raw.githubusercontent.com',
  /** A map of the rules for drones. */
  droneMap: '',
  /** Which satellites are in sight, and when. */
  gnssPlanner: '',
  /** Elevations along a route. */
  ground: 'https://api.open-elevation.com',
  ipLocation: 'https://ipapi.co',
  /** A page that shows the position of its parameter `q`: latitude, comma, longitude. */
  map: 'https://maps.google.com',
  notam: 'https://external-api.faa.gov',
  notamEurope: 'https://www.ead.eurocontrol.int',
  notamSearch: 'https://notams.aim.faa.gov',
  satelliteTiles: 'https://mt1.google.com',
  spaceWeather: 'https://services.swpc.noaa.gov',
  streetTiles: 'https://tile.openstreetmap.org',
  /** The forecast and the elevation of a place. */
  weather: 'https://api.open-meteo.com',
}

type Server = keyof typeof servers

export const addressSetting = (server: string) =>
  `VITE_${server.replace(/[A-Z]/g, '_$&').toUpperCase()}_URL`

// Only a build has settings.
const environment = (import.meta.env ?? {}) as Record<string, string | undefined>

function address(server: Server): string {
  const setting = addressSetting(server)
  // A worker has no page.
  const inPage = globalThis.document?.querySelector<HTMLMetaElement>(`meta[name="${setting}"]`)
  return (inPage?.content ?? environment[setting] ?? servers[server]).replace(/\/+$/, '')
}

export const addresses = Object.fromEntries(
  (Object.keys(servers) as Server[]).map((server) => [server, address(server)]),
) as Record<Server, string>
