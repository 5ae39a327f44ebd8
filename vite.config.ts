import { execSync } from 'node:child_process'
import { relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import ui from '@nuxt/ui/vite'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vitest/config'
import packageFile from './package.json' with { type: 'json' }
import { license, otherLicenses } from './scripts/licenses.js'
import { offlineStart } from './scripts/offline.js'
import { osdFonts } from './scripts/osd-fonts.js'
import { textTypes } from './scripts/texts.js'

/** The short revision; a tree without its history has none. */
function revision(): string {
  try {
    return execSync('git rev-parse --short HEAD', { stdio: ['ignore', 'pipe', 'ignore'] })
      .toString()
      .trim()
  } catch {
    return 'unknown'
  }
}

/** Whether a module lies in a folder of `src`. Beside them are the first scripts of the pages. */
const isInRoom = (id: string) => /^src[\\/]\w+[\\/]/.test(relative(import.meta.dirname, id))

export default defineConfig({
  define: {
    __VERSION__: JSON.stringify(packageFile.version),
    __REVISION__: JSON.stringify(process.env.REVISION ?? revision()),
  },
  build: {
    license,
    rolldownOptions: {
      input: ['index.html', 'log-window.html', 'receiver-msp.html'],
      // What a start needs: as a hundred small files, it took half as long again.
      output: {
        codeSplitting: {
          groups: [
            { name: 'controls', test: /node_modules/, tags: ['$initial'] },
            { name: 'application', test: isInRoom, tags: ['$initial'] },
          ],
        },
      },
    },
    // The controls.
    chunkSizeWarningLimit: 850,
  },
  base: `${process.env.DRAVOLINEX_BASE ?? ''}/`.replace(/\/+$/, '/'),
  resolve: {
    alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) },
    // The controls may bring a copy of their own, which would not hear of a dialog's direction.
    dedupe: ['reka-ui'],
  },
  plugins: [
    textTypes(),
    osdFonts(),
    vue(),
    ui({
      ui: {
        colors: { neutral: 'zinc' },
        // Bright fills carry dark text.
        button: {
          compoundVariants: [
            {
              color: ['primary', 'success', 'warning', 'info'],
              variant: 'solid',
              class: 'text-black',
            },
            { color: 'error', variant: 'solid', class: 'text-white' },
            // What cannot be done now does not ask for it; what is being done keeps its colour.
            { loading: false, class: 'disabled:bg-transparent disabled:text-dimmed' },
            {
              variant: ['solid', 'subtle', 'soft', 'outline'],
              loading: false,
              class: 'disabled:ring disabled:ring-inset disabled:ring-default',
            },
          ],
        },
        // A movement from value to value would have the page draw all the time.
        progress: { slots: { indicator: 'transition-none will-change-transform' } },
        alert: { slots: { description: 'prose-text opacity-100' } },
        // What explains an entry is read in full, also on a phone.
        dropdownMenu: {
          slots: {
            content: 'max-w-(--reka-dropdown-menu-content-available-width)',
            itemDescription: 'text-clip whitespace-normal',
          },
        },
        badge: {
          compoundVariants: [
            {
              color: ['primary', 'success', 'warning', 'info'],
              variant: 'solid',
              class: 'text-black',
            },
          ],
        },
      },
      colorMode: false,
      router: false,
      autoImport: false,
      components: { dirs: [] },
      // No styles for controls that are never used.
      experimental: { componentDetection: true },
      icon: { clientBundle: { scan: { globInclude: ['src/**/*.{vue,ts}'] } } },
    }),
    otherLicenses(),
    offlineStart(),
  ],
  test: {
    include: ['{src,test,scripts}/**/*.test.ts'],
    pool: 'threads',
    setupFiles: 'test/console.ts',
    // What a test prints is shown when it fails; all of it with "--silent=false".
    silent: 'passed-only',
    // Long enough for a busy machine.
    testTimeout: 60_000,
  },
})
