import { chromium } from '@playwright/test'
import type { Page } from '@playwright/test'
import { preview } from 'vite'
import { findChromium } from '../scripts/chromium.js'

/** Runs a job in a fresh browser on the built application, with its first-run notices away. */
export async function inBrowser<T>(job: (page: Page, address: string) => Promise<T>): Promise<T> {
  const server = await preview({ preview: { port: 4180 }, logLevel: 'error' })
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: ['--js-flags=--expose-gc', '--enable-precise-memory-info'],
  })
  try {
    const page = await browser.newPage({
      viewport: { width: 1440, height: 900 },
      serviceWorkers: 'block',
    })
    await page.addInitScript(() => localStorage.setItem('firstRun', 'true'))
    return await job(page, server.resolvedUrls?.local[0] ?? '')
  } finally {
    await browser.close()
    await server.close()
  }
}
