import type { Locator } from '@playwright/test'
import { expect, openTab, test } from './boards'
import { drag, fingersOn, middleOf } from './drag'

test.use({ viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true })

const valuesOf = (thumbs: Locator) =>
  thumbs.evaluateAll((all) => all.map((thumb) => Number(thumb.getAttribute('aria-valuenow'))))

test('a finger scrolls past a slider, or moves along it', async ({ page, makeBoard }) => {
  await openTab(page, await makeBoard(), 'auxiliary')
  const slider = page.locator('[data-slider-impl]').nth(1)
  const thumbs = slider.getByRole('slider')
  const filledPart = slider.locator('[data-slot=range]')
  await expect(thumbs).toHaveCount(2)
  const [start = 0, end = 0] = await valuesOf(thumbs)

  for (const part of [thumbs.first(), filledPart, slider]) {
    await expect.poll(await drag(page, part, { by: [30, -120] })).toBeGreaterThan(50)
    await expect.poll(await drag(page, part, { by: [0, 0] })).toBe(0)
  }
  expect(await valuesOf(thumbs)).toEqual([start, end])

  await expect.poll(await drag(page, filledPart, { by: [60, 10] })).toBe(0)
  const [moved = 0, movedEnd] = await valuesOf(thumbs)
  expect(moved).toBeGreaterThan(start + 100)
  expect(movedEnd).toBe(moved + end - start)
  await expect.poll(await drag(page, thumbs.first(), { by: [-60, 10] })).toBe(0)
  const [back = 0, unmoved] = await valuesOf(thumbs)
  expect(back).toBeLessThan(moved - 100)
  expect(unmoved).toBe(movedEnd)
})

test('a finger has to rest on the thumb of a motor', async ({ page, makeBoard }) => {
  await openTab(page, await makeBoard(), 'motors')
  const thumb = page.getByRole('slider', { name: 'Motor 2' })
  const motor = page.getByRole('meter', { name: 'Motor 2' })
  await page.getByRole('switch', { name: 'enable the motor test' }).tap()
  const track = page.locator('[data-slider-impl]').nth(1)

  await expect.poll(await drag(page, track, { by: [10, 120], rest: 400 })).toBeLessThan(-50)
  await expect.poll(await drag(page, thumb, { by: [10, 120] })).toBeLessThan(-50)
  await expect(motor).toHaveText('1000')

  // The phone takes the touch away, and the page is elsewhere at the next one.
  await expect
    .poll(await drag(page, thumb, { by: [10, -50], rest: 400, isCancelled: true }))
    .toBe(0)
  const [value = 0] = await valuesOf(thumb)
  expect(value).toBeGreaterThan(1200)
  await page.setViewportSize({ width: 390, height: 700 })
  await drag(page, thumb, { by: [1, 0], rest: 400 })
  await expect(motor).toHaveText(String(value))
})

test('whatever else touches the screen, a motor that is held can be stopped', async ({
  page,
  makeBoard,
}) => {
  await openTab(page, await makeBoard(), 'motors', { uiScale: 1.5 })
  const testSwitch = page.getByRole('switch', { name: 'enable the motor test' })
  await testSwitch.tap()
  const thumb = page.getByRole('slider', { name: 'Motor 2' })
  const value = async () => (await valuesOf(thumb))[0] ?? 0
  await thumb.evaluate((element) => element.scrollIntoView({ block: 'center' }))
  await thumb.tap({ trial: true })
  const { x, y } = await middleOf(thumb)
  const touch = await fingersOn(page)

  const held = (up: number) => ({ x, y: y - up, id: 1 })
  await touch('touchStart', held(0))
  await page.waitForTimeout(400)
  await touch('touchMove', held(1))
  await touch('touchMove', held(0))
  expect(await value()).toBe(1000)
  await touch('touchMove', held(60))
  await expect.poll(value).toBeGreaterThan(1200)

  // A palm that would scroll the page does not take the slider away.
  const palm = (way: number) => ({ x: 20, y: 200 + way, id: 2 })
  await touch('touchStart', held(60), palm(0))
  for (let way = 20; way <= 100; way += 20) await touch('touchMove', held(60), palm(way))
  await touch('touchMove', held(30), palm(100))
  await expect.poll(value).toBeLessThan(1200)
  await touch('touchEnd', palm(100))
  expect(await value()).toBeGreaterThan(1000)

  const stop = await middleOf(page.getByRole('button', { name: 'Stop motors' }))
  await touch('touchStart', held(30), { ...stop, id: 3 })
  await expect.poll(value).toBe(1000)
  await touch('touchEnd', { ...stop, id: 3 })
  // The finger that still lies there has no say in the next test.
  await testSwitch.dispatchEvent('click')
  await expect(testSwitch).toBeChecked()
  await touch('touchMove', held(31))
  await page.waitForTimeout(100)
  expect(await value()).toBe(1000)
})

test('a finger scrolls past the plan of LEDs, or draws on it', async ({ page, makeBoard }) => {
  await openTab(page, await makeBoard(), 'led_strip')
  await page.getByRole('button', { name: 'Wiring' }).tap()
  const plan = page.getByRole('listbox', { name: 'LED layout' })
  const lights = page.getByRole('option', { name: /LED/ })
  const selected = page.getByRole('option', { selected: true })
  await lights.first().tap()
  await expect(selected).toHaveCount(1)
  const count = await lights.count()

  await expect.poll(await drag(page, plan, { by: [10, -120] })).toBeGreaterThan(50)
  await expect(selected).toHaveAccessibleName(/LED/)
  await expect(lights).toHaveCount(count)

  await expect.poll(await drag(page, plan, { by: [0, -60], rest: 400 })).toBe(0)
  await expect(lights).not.toHaveCount(count)
})
