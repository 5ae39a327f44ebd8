import { VitePWA } from 'vite-plugin-pwa'

/** Runs in the worker, and has to say everything itself: its text is copied there. */
async function countWindows() {
  const windows = await Reflect.get(self, 'clients').matchAll({ includeUncontrolled: true })
  return new Response(String(windows.length))
}

/**
 * Makes the built application one that can be installed, and that starts without a network once it
 * has been visited. Its worker answers for the application's own files and for nothing else.
 *
 * A new version is fetched in the background and takes over at the next start, unless another window
 * is open: nothing may change under a pilot who is flashing a board.
 */
export const offlineStart = () =>
  VitePWA({
    injectRegister: false,
    includeManifestIcons: false,
    manifest: {
      name: 'Dravolinex',
      short_name: 'Dravolinex',
      description: 'Sets up, tunes and flashes the flight controller of a drone',
      theme_color: '#171b1f',
      background_color: '#101316',
      icons: [
        { src: 'images/pwa/icon-192.png', sizes: '192x192' },
        { src: 'images/pwa/icon-512.png', sizes: '512x512' },
        { src: 'images/pwa/icon-maskable-512.png', sizes: '512x512', purpose: 'maskable' },
      ],
    },
    workbox: {
      globPatterns: ['**/*'],
      // English and one font of the OSD are always there; the others are kept when they are first used.
      globIgnores: ['locales/!(en)/**', 'resources/osd/2/!(default).mcm', 'licenses.md'],
      runtimeCaching: [
        {
          urlPattern: /\/locales\/[^/]+\/messages\.json$/,
          handler: 'StaleWhileRevalidate',
          options: { cacheName: 'languages' },
        },
        {
          urlPattern: /\/resources\/osd\/2\/\w+\.mcm$/,
          handler: 'StaleWhileRevalidate',
          options: { cacheName: 'osd-fonts' },
        },
        // The one answer that is no file: how many windows are open, for `startNewestVersion`.
        { urlPattern: /\/open-windows$/, handler: countWindows },
      ],
      maximumFileSizeToCacheInBytes: 20e6,
      // The start page takes parameters, and has a second address.
      ignoreURLParametersMatching: [/./],
      navigateFallback: 'index.html',
      navigateFallbackAllowlist: [/\/delete\/?(\?|$)/],
      clientsClaim: true,
    },
  })
