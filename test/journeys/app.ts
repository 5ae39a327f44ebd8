import { test as base, expect } from '@playwright/test'
import type { Page } from '@playwright/test'

export { expect }

interface Options {
  /** Errors that the journey provokes; every other one in the console fails it. */
  expectedErrors: RegExp[]
}

/** Journeys through the built application. It may neither complain nor ask any host outside. */
export const test = base.extend<Options & { hosts: string[]; watched: undefined }>({
  expectedErrors: [[], { option: true }],
  /** Those that the application may ask. */
  hosts: ({ baseURL }, use) => use([new URL(baseURL ?? '').host]),
  watched: [
    async ({ context, hosts, expectedErrors }, use) => {
      const complaints: string[] = []
      const complain = (text: string) => {
        if (!expectedErrors.some((error) => error.test(text))) complaints.push(text)
      }
      context.on('weberror', (failure) => complain(failure.error().stack ?? ''))
      context.on('console', (line) => {
        if (line.type() === 'error') complain(line.text())
      })
      // Nobody would see it: the browser's own questions are answered at once.
      context.on('dialog', (dialog) => {
        complain(`asked the pilot "${dialog.message()}"`)
        void dialog.dismiss()
      })
      context.on('request', (request) => {
        const { protocol, host } = new URL(request.url())
        if (protocol.startsWith('http') && !hosts.includes(host))
          complaints.push(`asked ${request.url()}`)
      })
      await use(undefined)
      expect(complaints).toEqual([])
    },
    { auto: true },
  ],
})

/** Starts the application with some settings stored, and the first-run notices out of the way. */
export async function startApp(page: Page, settings: Record<string, unknown> = {}, path = '') {
  await page.addInitScript(
    (stored) => {
      // Only once: a reload must find what the application has stored itself.
      if (!location.protocol.startsWith('http') || sessionStorage.getItem('journey')) return
      sessionStorage.setItem('journey', 'started')
      for (const [key, value] of Object.entries(stored)) {
        localStorage.setItem(key, JSON.stringify(value))
      }
    },
    { firstRun: true, networkOnlyNoticeShown: true, ...settings },
  )
  await page.goto(path)
  await expect(page.locator('[class^="tab-"], [class*=" tab-"]').first()).toBeVisible()
}
