import type { Locator, Page } from '@playwright/test'

interface Drag {
  by: [x: number, y: number]
  /** How long the finger rests before it moves. */
  rest?: number
  isCancelled?: boolean
}

/** Moves a finger from the middle of an element. Gives what tells how far that has scrolled the page. */
export async function drag(
  page: Page,
  element: Locator,
  { by: [x, y], rest = 0, isCancelled }: Drag,
) {
  const content = page.locator('#content')
  await element.evaluate((element) => element.scrollIntoView({ block: 'center' }))
  // Waits until the page no longer moves.
  await element.tap({ trial: true })
  const top = await content.evaluate(({ scrollTop }) => scrollTop)
  const box = (await element.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  const session = await page.context().newCDPSession(page)
  const at = (step: number) => [
    { x: box.x + box.width / 2 + (x * step) / 10, y: box.y + box.height / 2 + (y * step) / 10 },
  ]
  await session.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: at(0) })
  await page.waitForTimeout(rest)
  for (let step = 1; step <= 10; step++)
    await session.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: at(step) })
  const type = isCancelled ? 'touchCancel' : 'touchEnd'
  await session.send('Input.dispatchTouchEvent', { type, touchPoints: [] })
  await page.waitForTimeout(100)
  return () => content.evaluate(({ scrollTop }, top) => scrollTop - top, top)
}
