import type { Page } from '@playwright/test'
import { flightState, quadFields } from '../logs/craft'
import { writeLog } from '../logs/generator'
import { storeOf } from '../storeOf'
import { expect, startApp, test } from './app'

const flights = ['Sparrow', 'Falcon'].map((name, i) => ({
  name,
  bytes: writeLog({
    seconds: 5,
    fields: quadFields.map((field) =>
      // The second one turns ten times as fast.
      i === 1 && field.name === 'gyroADC[0]'
        ? { ...field, value: (moment) => 10 * field.value(moment) }
        : field,
    ),
    slow: flightState,
    headers: { 'Craft name': name },
  }).bytes,
}))

async function openFlight(page: Page, { name, bytes }: (typeof flights)[number]) {
  await page
    .getByLabel('Log file', { exact: true })
    .first()
    .setInputFiles({ name: `${name}.bbl`, mimeType: '', buffer: Buffer.from(bytes) })
  await expect(page.locator('#bbv-statusbar')).toContainText(name)
}

test('a second flight takes nothing over from the first, and looking loses nothing', async ({
  page,
}) => {
  const [first, second] = flights
  if (!first || !second) throw new Error('There are no flights')
  await startApp(page)
  await page.getByRole('button', { name: 'Blackbox Viewer' }).click()
  await openFlight(page, first)

  const legend = page.getByRole('complementary', { name: 'Legend' })
  const titles = legend.locator('.graph-title:visible')
  await legend.getByRole('button', { name: 'Gyros', exact: true }).click()
  await expect(titles).toHaveText(['Gyros'])
  for (const key of ['m', 'PageDown', 'Alt+Shift+Digit2']) await page.keyboard.press(key)
  await expect(page.getByTitle(/Go to bookmark/)).toHaveText(['2'])

  await legend.getByRole('button', { name: 'Graph setup' }).click()
  const setup = page.getByRole('dialog')
  const fitRoll = async () => {
    const pen = setup.getByRole('listitem').filter({ hasText: 'Gyro [roll]' })
    await pen.getByRole('button', { name: 'Range' }).click()
    await page.getByRole('menuitem', { name: 'Gyro [roll]' }).click()
    await page.getByRole('menuitem', { name: 'Full range' }).last().click()
    return Number(await pen.getByLabel('Max', { exact: true }).inputValue())
  }
  const width = await fitRoll()
  await openFlight(page, second)
  await expect(page.getByTitle(/Go to bookmark/)).toHaveCount(0)
  const graph = await storeOf(page, 'graph')
  expect(await graph.evaluate(({ hasMarker }) => hasMarker)).toBe(false)
  expect((await fitRoll()) / width).toBeCloseTo(10, 0)
  await setup.getByRole('button', { name: 'Apply changes' }).click()

  await expect(titles).toHaveText(['Gyros'])
  await page.reload()
  await page.getByRole('button', { name: 'Blackbox Viewer' }).click()
  await openFlight(page, second)
  await expect(titles).toHaveText(['Motors', 'Gyros'])
  await titles.last().dragTo(page.locator('#bbv-statusbar'))
  await expect(titles).toHaveText(['Motors', 'Gyros'])
  await titles.last().dragTo(titles.first())
  await expect(titles).toHaveText(['Gyros', 'Motors'])
})

test('the graph setup leaves what this log lacks, and what it has changed can be taken back', async ({
  page,
}) => {
  const [flight] = flights
  if (!flight) throw new Error('There are no flights')
  const graphConfig = [
    { label: 'Height', fields: [{ name: 'sonarRaw' }, { name: 'motor[all]' }] },
    { label: 'Gyros', fields: [{ name: 'gyroADC[all]' }] },
  ]
  await startApp(page, { graphConfig })
  await page.getByRole('button', { name: 'Blackbox Viewer' }).click()
  await openFlight(page, flight)
  const stored = () => page.evaluate(() => JSON.parse(localStorage.getItem('graphConfig') ?? ''))
  const setup = page.getByRole('dialog')
  const change = async (edit: () => Promise<void>) => {
    await page.getByRole('button', { name: 'Graph setup' }).click()
    await edit()
    await setup.getByRole('button', { name: 'Apply changes' }).click()
    await expect(setup).toHaveCount(0)
  }
  await change(() => setup.getByPlaceholder('Axis label').first().fill('Motors'))
  const [{ fields }, gyros] = graphConfig as [(typeof graphConfig)[number], object]
  expect(await stored()).toMatchObject([{ label: 'Motors', fields }, gyros])

  await change(async () => {
    await setup.getByRole('button', { name: /Delete graph 1/ }).click()
    await setup.getByPlaceholder('Axis label').fill('Turns')
  })
  expect(await stored()).toMatchObject([{ ...gyros, label: 'Turns' }])
  await page.keyboard.press('Control+z')
  expect(await stored()).toMatchObject([{ label: 'Motors', fields }, gyros])
})
