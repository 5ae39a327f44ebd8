/*
 * Checks what surrounds the tabs: loading them, moving by keyboard, fitting into windows and
 * phones, and the weight of a first visit. Tests that need a connected craft get a board and go in
 * through `openTab`; the others just start the app. Layout is judged by measuring elements in the
 * page, not by comparing pictures, and it is polled where it may still be settling. The last test
 * needs no page at all and weighs the files as the server gives them.
 */
import { gzipSync } from 'node:zlib'
import { expect, openTab, startApp, test } from './boards'

test.describe('a tab whose file comes slowly, or not at all', () => {
  test.use({ expectedErrors: [/HelpTab|ERR_FAILED/] })

  test('is marked at once, gives way to another, and can be opened again', async ({ page }) => {
    await startApp(page)
    const entry = (name: string) => page.locator('nav').getByRole('button', { name })
    const [help, preflight] = [entry('Documentation'), entry('Preflight')]
    const isChosen = /text-primary/
    let answer = () => {}
    // The promise's function runs at once, so `answer` is the real one before any request comes.
    // Requests for the tab's script wait for it and are then cut off; later ones fail without a
    // wait.
    const held = new Promise<void>((done) => (answer = done))
    await page.route(/HelpTab.*\.js/, async (route) => {
      await held
      await route.abort()
    })

    await help.click()
    await expect(help).toHaveClass(isChosen)
    // The first tab's file is still held back here. The second choice must win and take over the
    // mark.
    await preflight.click()
    await expect(page.locator('.tab-preflight')).toBeVisible()
    await expect(help).not.toHaveClass(isChosen)

    answer()
    // A failed load leaves the tab that was open chosen, and says why.
    await help.click()
    await expect(page.getByRole('alert')).toContainText('could not be loaded')
    await expect(preflight).toHaveClass(isChosen)
    // With the way free again, a further click has to ask for the file anew. A remembered failure
    // would keep the tab shut until a reload.
    await page.unroute(/HelpTab.*\.js/)
    await help.click()
    await expect(page.locator('.tab-help')).toBeVisible()
  })
})

test('the keyboard reaches the content at once, and returns from dialogs', async ({ page }) => {
  await startApp(page)
  await page.keyboard.press('Tab')
  await expect(page.getByRole('button', { name: 'Skip to content' })).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(page.locator('#content')).toBeFocused()

  const menuButton = page.getByRole('button', { name: 'Settings', exact: true })
  await menuButton.focus()
  // The first `Enter` opens the menu, the second takes the entry that has the focus, which leads
  // to the options.
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  const options = page.getByRole('dialog', { name: 'Options' })
  await expect(options).toBeVisible()
  // The search takes the place of the open dialog and does not lie on top of it.
  await page.keyboard.press('Control+k')
  const search = page.getByRole('dialog', { name: 'Search settings' })
  await expect(search).toBeVisible()
  await expect(options).toHaveCount(0)
  await page.keyboard.press('Escape')
  await expect(search).toHaveCount(0)

  await menuButton.focus()
  await page.keyboard.press('Enter')
  await page.keyboard.press('Enter')
  await expect(options).toBeVisible()
  await page.keyboard.press('Escape')
  // The menu entry that opened the dialog is gone by now, so the focus has to return to the button
  // of the menu.
  await expect(menuButton).toBeFocused()
})

test('the status bar and the widest table fit into the usual windows', async ({
  page,
  makeBoard,
}) => {
  // The number of pixels by which the content is wider than its box; 0 means that all of it fits.
  const hidden = (selector: string) =>
    page.locator(selector).evaluate((row) => row.scrollWidth - row.clientWidth)
  await page.setViewportSize({ width: 1280, height: 720 })
  await openTab(page, await makeBoard({ gps: true }), 'servos', { expertMode: true })
  await expect(page.getByText('Servo 8')).toBeVisible()
  // Waits for the battery's reading, since a bar that is not yet filled would fit too easily.
  await expect(page.locator('#status-bar')).toContainText('V (4S)')
  expect(await hidden('#status-bar')).toBe(0)
  await page.setViewportSize({ width: 1366, height: 768 })
  await expect.poll(() => hidden('.tab-servos .fade-ends')).toBe(0)
})

test('at every size, numbers can be read whole, and each mode be given a switch', async ({
  page,
  makeBoard,
}) => {
  await openTab(page, await makeBoard(), 'auxiliary', { uiScale: 1.25 })
  const isOutside = (button: Element) => {
    // A button outside of any list item is measured against an empty box at 0, and so counts as
    // outside if it reaches to the right of that.
    const card = button.closest('li')?.getBoundingClientRect() ?? new DOMRect()
    const { left, right } = button.getBoundingClientRect()
    return left < card.left || right > card.right
  }
  const isCut = (field: Element) => field.scrollWidth > field.clientWidth
  for (const [tab, controls, isHidden] of [
    ['Modes', page.getByRole('button', { name: /^Add range/ }), isOutside],
    ['PID Tuning', page.getByRole('spinbutton'), isCut],
    ['Video Transmitter', page.getByRole('spinbutton'), isCut],
  ] as const) {
    await page.getByRole('button', { name: tab, exact: true }).click()
    // `all()` does not wait, so at least eleven controls must be there first. With none, the check
    // below would pass without having looked at anything.
    await expect(controls.nth(10)).toBeVisible()
    for (const width of [390, 560, 1120, 1440]) {
      await page.setViewportSize({ width, height: 900 })
      const seen = await Promise.all((await controls.all()).map((one) => one.evaluate(isHidden)))
      expect(seen, `${tab} at ${width}`).not.toContain(true)
    }
  }
})

test('what saves a tab stands at its foot, and takes the focus without moving the page', async ({
  page,
  makeBoard,
}) => {
  await openTab(page, await makeBoard(), 'setup')
  const content = page.locator('#content')
  // A short tab, and a long one.
  for (const [name, tab] of [
    ['Presets', 'presets'],
    ['Modes', 'auxiliary'],
  ] as const) {
    await page.getByRole('button', { name, exact: true }).click()
    const bar = page.locator(`.tab-${tab} .tab-toolbar`)
    await expect(bar).toBeVisible()
    // `scrollTo` stops at the end of the content, so 1e6 means the very bottom, however long the
    // tab is.
    for (const place of [0, 1e6]) {
      const gap = () =>
        bar.evaluate((element, to) => {
          const frame = element.closest('#content')
          // Each try of the poll scrolls again, so the gap is also right if the content has grown
          // in between.
          frame?.scrollTo(0, to)
          const foot = frame?.getBoundingClientRect().bottom ?? 0
          return Math.round(foot - element.getBoundingClientRect().bottom)
        }, place)
      await expect.poll(gap).toBe(0)
    }
    await content.evaluate((element) => element.scrollTo(0, 0))
    await bar
      .getByRole('button')
      .last()
      .evaluate((button: HTMLButtonElement) => {
        // A disabled button cannot take the focus, so it is enabled by hand. The page must then
        // stay at 0, as a bar that is already in view gives the browser no reason to scroll.
        button.disabled = false
        button.focus()
      })
    expect(await content.evaluate((element) => element.scrollTop)).toBe(0)
  }
})

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true })

  test('every tab has the menu, and the way out makes room while one reads on', async ({
    page,
    makeBoard,
  }) => {
    await openTab(page, await makeBoard(), 'ports')
    await expect(page.locator('.tab-ports')).toBeVisible()
    const disconnect = page.getByRole('button', { name: /^Disconnect/ })
    await expect(disconnect).toBeInViewport()
    const content = page.locator('#content')
    await content.evaluate((element) => element.scrollTo(0, 300))
    await expect(disconnect).not.toBeInViewport()
    // Still far from the top, but on the way up: the direction brings the button back, not the
    // place.
    await content.evaluate((element) => element.scrollTo(0, 200))
    await expect(disconnect).toBeInViewport()

    await page.getByRole('button', { name: 'Open sidebar menu' }).tap()
    await page.getByRole('button', { name: 'Settings', exact: true }).tap()
    await page.getByRole('menuitem', { name: 'Log' }).tap()
    await expect(page.getByRole('region', { name: 'Log' })).toBeVisible()
  })

  test('the search for settings is whole in view', async ({ page }) => {
    await startApp(page)
    await page.keyboard.press('Control+k')
    const search = page.getByRole('dialog', { name: 'Search settings' })
    // A ratio of 1 asks for the whole dialog within the viewport, not just an edge of it.
    await expect(search).toBeInViewport({ ratio: 1 })
    await expect(search.getByRole('textbox')).toBeFocused()
  })
})

test('a first visit waits for little: 330 kB of scripts and styles', async ({ request }) => {
  const read = async (file: string) => (await request.get(file)).body()
  const page = String(await read(''))
  // Takes each quoted name that ends in .js or .css, without the quotes: `src="a/b.js"` gives
  // `a/b.js`. Only files named in the page itself count, not those that scripts fetch later.
  const files = page.match(/[^"]+\.(js|css)(?=")/g) ?? []
  // No match would mean that nothing was weighed, and `reduce` without a start value throws on an
  // empty list.
  expect(files).not.toHaveLength(0)
  const sizes = await Promise.all(files.map(async (file) => gzipSync(await read(file)).length))
  expect(sizes.reduce((sum, size) => sum + size)).toBeLessThan(330_000)
})
