import { defineConfig } from '@playwright/test'
import { findChromium } from './scripts/chromium.js'

const port = Number(process.env.JOURNEY_PORT ?? 4179)

export default defineConfig({
  testDir: 'test/journeys',
  testMatch: '**/*.journey.ts',
  fullyParallel: true,
  workers: 6,
  // Long enough for a busy machine: no journey passes or fails by being quick.
  timeout: 90_000,
  expect: { timeout: 15_000 },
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
