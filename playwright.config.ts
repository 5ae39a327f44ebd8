import { defineConfig } from '@playwright/test'
import { findChromium } from './scripts/chromium.js'

const port = Number(process.env.JOURNEY_PORT ?? 4179)

export default defineConfig({
  testDir: 'test/journeys',
  testMatch: '**/*.journey.ts',
  fullyParallel: true,
  workers: 4,
  timeout: 30_000,
  reporter: [['list']],
  use: {
    baseURL: `http://localhost:${port}/`,
    viewport: { width: 1440, height: 900 },
    serviceWorkers: 'block',
    launchOptions: {
      executablePath: findChromium(),
      args: ['--disable-background-networking', '--disable-component-update', '--disable-sync'],
    },
  },
  webServer: {
    command: `npx vite preview --port ${port} --strictPort --bypass-lock`,
    port,
    reuseExistingServer: false,
  },
})
