import type { Locator, Page } from '@playwright/test'

interface Drag {
  by: [x: number, y: number]
  /** How long the finger rests before it moves. */
  rest?: number
  isCancelled?: boolean
}

interface Point {
  x: number
  y: number
  id?: number
}

/** Tells the page which fingers lie on it, in the way of a phone. */
export async function fingersOn(page: Page) {
  const session = await page.context().newCDPSession(page)
  return (type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel', ...touchPoints: Point[]) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints })
}

export async function middleOf(element: Locator): Promise<Point> {
  const { x, y, width, height } = (await element.boundingBox()) ?? {
    x: 0,
    y: 0,
    width: 0,
    height: 0,
  }
  return { x: x + width / 2, y: y + height / 2 }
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
  const start = await middleOf(element)
  const touch = await fingersOn(page)
  const moveTo = (step: number) =>
    touch('touchMove', { x: start.x + (x * step) / 10, y: start.y + (y * step) / 10 })
  const begun = touch('touchStart', start)
  if (rest > 0) await begun.then(() => page.waitForTimeout(rest))
  // At once, else a busy machine lets the finger rest.
  await Promise.all([begun, moveTo(1), moveTo(2)])
  for (let step = 3; step <= 10; step++) await moveTo(step)
  await touch(isCancelled ? 'touchCancel' : 'touchEnd')
  await page.waitForTimeout(100)
  return () => content.evaluate(({ scrollTop }, top) => scrollTop - top, top)
}
