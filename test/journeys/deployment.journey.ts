import { cp, mkdtemp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import type { Page } from '@playwright/test'
import { writeWorker } from '../../scripts/offline.js'
import { expect, startApp, test as base } from './app'

/** A version in which each script and style has another name, as after most changes. */
async function makeNextVersion(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'next-version-'))
  await cp('dist', folder, { recursive: true })
  const nextNames = (text: string) => text.replace(/-[\w-]{8}(?=\.(js|css)\b)/g, '$&-next')
  for (const entry of await readdir(folder, { recursive: true })) {
    if (!/^(assets.*\.(js|css)|[\w-]+\.html)$/.test(entry)) continue
    const path = join(folder, entry)
    await writeFile(path, nextNames(await readFile(path, 'utf8')))
    await rename(path, nextNames(path))
  }
  writeWorker(folder)
  return folder
}

const types: Record<string, string> = {
  '.css': 'text/css',
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.svg': 'image/svg+xml',
}

interface Site {
  folder: string
  /** What has not been copied yet. As many servers do, this one then answers with the start page. */
  lacks?: RegExp
  /** Put into the start page by whoever serves it. */
  head?: string
}

const test = base.extend<{ site: Site }, { nextVersion: string }>({
  nextVersion: [
    async ({}, use) => {
      const folder = await makeNextVersion()
      await use(folder)
      await rm(folder, { recursive: true })
    },
    { scope: 'worker' },
  ],
  site: async ({}, use) => use({ folder: 'dist' }),
  baseURL: async ({ site }, use) => {
    const web = createServer(async ({ url = '' }, response) => {
      const { pathname } = new URL(url, 'http://localhost')
      const file =
        !site.lacks?.test(pathname) &&
        (await readFile(site.folder + pathname).catch(() => undefined))
      const start = await readFile(`${site.folder}/index.html`, 'utf8')
      const type = file ? types[extname(pathname)] : 'text/html'
      response.setHeader('Content-Type', type ?? 'application/octet-stream')
      response.end(file || start.replace('<title>', `${site.head ?? ''}<title>`))
    })
    await new Promise<void>((ready) => web.listen(0, 'localhost', ready))
    await use(`http://localhost:${(web.address() as AddressInfo).port}/`)
    web.closeAllConnections()
    web.close()
  },
})

const landing = (page: Page) => page.locator('.tab-landing')
const isNext = (page: Page) =>
  page.evaluate(() => document.querySelector('script')?.src.includes('-next'))

test.describe('with the worker', () => {
  test.use({ serviceWorkers: 'allow' })

  /** Comes back until the new version has started. The application must start each time. */
  const comeBackUntilNext = (page: Page) =>
    expect(async () => {
      await page.reload()
      await expect(landing(page)).toBeVisible()
      expect(await isNext(page)).toBe(true)
    }).toPass()
  const isKept = (page: Page) =>
    page.waitForFunction(() => navigator.serviceWorker.controller?.state === 'activated')
  /**
   * Has the browser look for a new version until that ends as it should. A page that is reloaded just
   * while a new worker takes over stays blank in Chromium, or does not load at all.
   */
  const updateEnds = (page: Page, end: 'activated' | 'redundant') =>
    expect(async () => {
      const state = await page.evaluate(async () => {
        const registration = await navigator.serviceWorker.ready
        await registration.update()
        const { installing, waiting, active } = registration
        const worker = installing ?? waiting ?? active
        while (worker && !['activated', 'redundant'].includes(worker.state)) {
          await new Promise((done) => (worker.onstatechange = done))
        }
        return worker?.state
      })
      expect(state).toBe(end)
    }).toPass()

  test('a new version starts with the next page, but not beside another window', async ({
    page,
    context,
    site,
    nextVersion,
  }) => {
    await startApp(page)
    await isKept(page)
    const other = await context.newPage()
    await other.goto('')
    // As if it had been open since before there was this kind of worker.
    await other.evaluate(async () => {
      const former = await caches.open(`workbox-precache-v2-${location.origin}/`)
      await former.put('assets/former.js', new Response('former'))
    })
    const former = () => other.evaluate(async () => (await fetch('assets/former.js')).text())
    site.folder = nextVersion
    await updateEnds(page, 'activated')
    await page.reload()
    await expect(landing(page)).toBeVisible()
    expect(await isNext(page)).toBe(false)
    // What the old version has not loaded yet is still there.
    await other.getByRole('button', { name: 'Firmware Flasher' }).click()
    await expect(other.locator('.tab-firmware_flasher')).toBeVisible()
    expect(await former()).toBe('former')

    await other.close()
    await comeBackUntilNext(page)
    expect(await page.evaluate(() => caches.keys())).toHaveLength(1)
  })

  test('the old version goes on while the new one is only half there', async ({
    page,
    site,
    nextVersion,
  }) => {
    await startApp(page)
    await isKept(page)
    Object.assign(site, { folder: nextVersion, lacks: /assets\/(index|HelpTab)/ })
    await updateEnds(page, 'redundant')
    await page.reload()
    await expect(landing(page)).toBeVisible()
    expect(await isNext(page)).toBe(false)
    site.lacks = undefined
    await updateEnds(page, 'activated')
    await comeBackUntilNext(page)
  })

  test.describe('after a power cut', () => {
    test.use({ expectedErrors: [/MIME type|integrity/] })

    test('a version that has lost a file makes way for the next one', async ({
      page,
      site,
      nextVersion,
    }) => {
      await startApp(page)
      await isKept(page)
      await page.evaluate(async () => {
        const script = document.querySelector('script')?.src ?? ''
        for (const name of await caches.keys())
          await (await caches.open(name)).delete(script, { ignoreSearch: true })
      })
      site.folder = nextVersion
      await page.reload()
      await updateEnds(page, 'activated')
      await page.reload()
      await expect(landing(page)).toBeVisible()
      expect(await isNext(page)).toBe(true)
    })
  })

  test.describe('in German', () => {
    test.use({ locale: 'de-DE', expectedErrors: [/i18n|ERR_FAILED|integrity/] })

    test('a server without the texts of the pilot is kept all the same', async ({ page, site }) => {
      site.lacks = /locales\/de/
      await startApp(page)
      await isKept(page)
      site.lacks = /./
      await page.reload()
      await expect(landing(page)).toBeVisible()
    })
  })

  test('an address that is added to the served page holds from the next start', async ({
    page,
    site,
  }) => {
    await startApp(page)
    await isKept(page)
    site.head = '<meta name="VITE_FORUM_URL" content="https://forum.example" />'
    await expect(async () => {
      await page.reload()
      await expect(page.locator('meta[name="VITE_FORUM_URL"]')).toHaveCount(1, { timeout: 1000 })
    }).toPass()
    site.head = undefined
    site.lacks = /./
    await page.reload()
    await expect(landing(page)).toBeVisible()
  })
})

test.describe('without a worker', () => {
  test.use({ expectedErrors: [/HelpTab|MIME type/] })

  test('a tab that only the old version had leads to the new one, if the pilot wants it', async ({
    page,
    site,
    nextVersion,
  }) => {
    await startApp(page)
    site.folder = nextVersion
    await page.getByRole('button', { name: 'Documentation' }).click()
    const offer = page.getByRole('dialog', { name: 'New version' })
    await offer.getByRole('button', { name: 'Cancel' }).click()
    expect(await isNext(page)).toBe(false)
    await expect(page.getByText('could not be loaded')).toHaveCount(0)

    await page.getByRole('button', { name: 'Documentation' }).click()
    await offer.getByRole('button', { name: 'Reload' }).click()
    await expect(landing(page)).toBeVisible()
    expect(await isNext(page)).toBe(true)
  })

  test('a new version that is only half there is not offered', async ({
    page,
    site,
    nextVersion,
  }) => {
    await startApp(page)
    Object.assign(site, { folder: nextVersion, lacks: /assets/ })
    await page.getByRole('button', { name: 'Documentation' }).click()
    await expect(page.getByRole('alert')).toContainText('could not be loaded')
  })
})
