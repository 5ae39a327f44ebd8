import type { Page } from '@playwright/test'
import { roundTrip } from '../logs/roundTrip'
import { storeOf } from '../storeOf'
import { expect, startApp, test } from './services'

test.use({ viewport: { width: 1440, height: 900 } })

async function openFlight(page: Page, bytes: Uint8Array) {
  await startApp(page)
  await page.getByRole('button', { name: 'Blackbox Viewer' }).click()
  const file = { name: 'trip.bbl', mimeType: '', buffer: Buffer.from(bytes) }
  await page.getByLabel('Log file', { exact: true }).first().setInputFiles(file)
  await page.getByRole('button', { name: 'Show 3D flight' }).click()
}
const panelOf = (page: Page) => page.getByRole('region', { name: '3D flight' })

/** Moves the playhead as the pilot does, to so many seconds. */
async function goTo(page: Page, seconds: number) {
  const time = page.getByRole('textbox', { name: 'Enter a time to jump to' })
  await time.fill(`00:${seconds}`)
  await time.press('Enter')
}

test('the craft stands on the ground, follows the playhead, and leads it by a click', async ({
  page,
  services,
}) => {
  await openFlight(page, roundTrip().bytes)
  const panel = panelOf(page)
  await goTo(page, 2)
  await expect(panel).toContainText(/Alt -?0\.\d\d m · \d\.\d\d m\/s · Home 0 m/)
  await expect
    .poll(() => services.heard.some(({ path }) => path.startsWith('/streetTiles')))
    .toBe(true)
  await goTo(page, 14)
  await expect(panel).toContainText(/Alt (29|30)\.\d\d m .* Home 8\d m/)

  // Followed, the craft is in the middle of the view, and the track with it.
  await panel.getByRole('button', { name: 'Follow craft' }).click()
  await goTo(page, 10)
  const log = await storeOf(page, 'blackboxLog')
  const playhead = () => log.evaluate((log) => (log.currentBlackboxTime - log.minTime) / 1e6)
  const {
    x = 0,
    y = 0,
    width = 0,
    height = 0,
  } = (await panel.locator('canvas').boundingBox()) ?? {}
  await panel.getByRole('button', { name: 'Follow craft' }).click()
  await goTo(page, 20)
  await page.mouse.click(x + width / 2, y + height / 2)
  await expect.poll(playhead).toBeCloseTo(10, 0)
  // A drag turns the camera, and leaves the playhead alone.
  await page.mouse.move(x + width / 2, y + height / 2)
  await page.mouse.down()
  await page.mouse.move(x + width / 2 + 60, y + height / 2)
  await page.mouse.up()
  expect(await playhead()).toBeCloseTo(10, 0)
})

test('the panel stays where the pilot dragged it, and tells why it is empty', async ({
  page,
  services,
}) => {
  void services
  await openFlight(page, roundTrip({ gps: undefined, home: undefined }).bytes)
  const panel = panelOf(page)
  await expect(panel).toContainText('No GPS data in this log')
  const before = await panel.boundingBox()
  await panel.getByTitle('Drag to move').hover()
  await page.mouse.down()
  await page.mouse.move(700, 300)
  await page.mouse.up()
  const moved = await panel.boundingBox()
  expect(moved?.x).toBeGreaterThan((before?.x ?? 0) + 100)
  await page.reload()
  await openFlight(page, roundTrip({ gps: undefined, home: undefined }).bytes)
  await expect
    .poll(async () => Math.round((await panel.boundingBox())?.x ?? 0))
    .toBe(Math.round(moved?.x ?? 0))
})

test('without WebGL the panel says so', async ({ page, services }) => {
  void services
  await page.addInitScript(() => {
    const { getContext } = HTMLCanvasElement.prototype
    HTMLCanvasElement.prototype.getContext = function (
      this: HTMLCanvasElement,
      kind: string,
      ...more: unknown[]
    ) {
      return kind.startsWith('webgl') ? null : Reflect.apply(getContext, this, [kind, ...more])
    } as typeof getContext
  })
  await openFlight(page, roundTrip().bytes)
  await expect(panelOf(page)).toContainText('needs WebGL')
})
