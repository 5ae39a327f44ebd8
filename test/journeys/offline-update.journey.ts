import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, startApp, test as base } from './app'

/** The application on a server that can be given a new version, with another title. */
const test = base.extend<{ server: { isUpdated: boolean } }>({
  server: async ({}, use) => use({ isUpdated: false }),
  baseURL: async ({ baseURL, server }, use) => {
    const web = createServer(async ({ url = '' }, response) => {
      const answer = await fetch(new URL(url, baseURL))
      let content = Buffer.from(await answer.arrayBuffer())
      if (server.isUpdated && /sw\.js|index\.html/.test(url)) {
        const text = content.toString()
        const revision = /(?<=index\.html",revision:")\w+/
        content = Buffer.from(text.replace(revision, 'new').replace('<title>', '<title>New '))
      }
      const type = answer.headers.get('Content-Type') ?? ''
      response.writeHead(answer.status, { 'Content-Type': type }).end(content)
    })
    await new Promise<void>((ready) => web.listen(0, 'localhost', ready))
    await use(`http://localhost:${(web.address() as AddressInfo).port}/`)
    web.closeAllConnections()
    web.close()
  },
})
test.use({ serviceWorkers: 'allow' })

test('a new version starts with the next page, but not beside another window', async ({
  page,
  context,
  server,
}) => {
  const versionWaits = () =>
    page.evaluate(async () => (await navigator.serviceWorker.ready).waiting !== null)
  const landing = page.locator('.tab-landing')
  await startApp(page)
  expect(await versionWaits()).toBe(false)
  server.isUpdated = true
  await page.reload()
  await expect.poll(versionWaits).toBe(true)

  const other = await context.newPage()
  await other.goto('')
  await page.reload()
  await expect(landing).toBeVisible()
  await expect(page).toHaveTitle('Dravolinex')

  await other.close()
  // The browser may count the closed window for a moment.
  await expect(async () => {
    await page.reload()
    await expect(page).toHaveTitle('New Dravolinex', { timeout: 2000 })
  }).toPass()
  await expect(landing).toBeVisible()
})
