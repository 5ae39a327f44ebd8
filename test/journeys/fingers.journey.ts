import type { Locator } from '@playwright/test'
import { expect, openTab, test } from './boards'
import { drag } from './drag'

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
