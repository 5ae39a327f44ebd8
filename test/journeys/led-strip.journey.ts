import { choose, expect, openDeviceMenu, openTab, startApp, test } from './boards'
import { fingersOn, middleOf } from './drag'

for (const api of ['1.45', '1.47']) {
  test(`lights that are wired and set are there after a restart, API ${api}`, async ({
    page,
    makeBoard,
  }) => {
    const board = await makeBoard({ api })
    // Newer firmware may end the strip with more than two bytes, enough for a light that is none.
    if (api === '1.47')
      board.settings.live[48] = Uint8Array.of(...board.settings.read(48), 255, 1, 2, 3)
    const lightsBefore = board.settings.read(48).slice(0, 6 * 4)
    await openTab(page, board, 'led_strip')
    const plan = page.getByRole('listbox', { name: 'LED layout' })
    await page.getByRole('button', { name: 'Wiring' }).click()
    const { x, y, width } = (await plan.boundingBox()) ?? { x: 0, y: 0, width: 0 }
    const cell = width / 16
    await page.mouse.move(x + 8.5 * cell, y + 0.5 * cell)
    await page.mouse.down()
    await page.mouse.move(x + 9.5 * cell, y + 1.5 * cell, { steps: 4 })
    await page.mouse.up()
    await expect(page.getByRole('option', { selected: true })).toHaveCount(4)

    await choose(page, 'Function', 'Altitude')
    await page.getByRole('switch', { name: 'Turn signals' }).click()
    await page.getByRole('button', { name: 'W', exact: true }).click()
    await page.getByTitle('Cyan').click()
    if (api === '1.47') await page.getByRole('slider', { name: 'Brightness' }).press('ArrowRight')
    await page.getByRole('button', { name: 'Save', exact: true }).click()
    await board.waitFor(250)
    await expect(page.getByRole('button', { name: 'Save', exact: true })).toBeDisabled()
    if (api === '1.47') expect(board.settings.stored[12296]?.[0]).toBe(66)
    expect(board.settings.stored[48]?.slice(0, 6 * 4)).toEqual(lightsBefore)

    board.settings.load()
    await openTab(page, board, 'led_strip')
    for (const [column, row, wire] of [
      [9, 1, 6],
      [10, 1, 7],
      [9, 2, 8],
      [10, 2, 9],
    ]) {
      const name = `Column ${column}, row ${row}, LED ${wire}, Altitude`
      await expect(page.getByRole('option', { name, exact: true })).toBeVisible()
    }
    await page.getByRole('option', { name: /LED 9,/ }).click()
    await expect(page.getByRole('switch', { name: 'Turn signals' })).toBeChecked()
    await expect(page.getByRole('button', { name: 'W', exact: true, pressed: true })).toBeVisible()
    await expect(page.getByTitle('Cyan')).toHaveAttribute('aria-pressed', 'true')
    await expect(page.getByRole('slider', { name: 'Brightness' })).toHaveCount(
      api === '1.47' ? 1 : 0,
    )
  })
}

test.describe('on a touch screen', () => {
  test.use({ hasTouch: true })
  test('a palm on the plan wires nothing', async ({ page, makeBoard }) => {
    await openTab(page, await makeBoard(), 'led_strip')
    await page.getByRole('button', { name: 'Wiring' }).click()
    const plan = page.getByRole('listbox', { name: 'LED layout' })
    const { x, y, width } = (await plan.boundingBox()) ?? { x: 0, y: 0, width: 0 }
    const cell = (column: number, row: number) => ({
      x: x + ((column - 0.5) * width) / 16,
      y: y + ((row - 0.5) * width) / 16,
    })
    const palm = { ...cell(15, 15), id: 1 }
    const touch = await fingersOn(page)
    const finger = { ...cell(5, 5), id: 0 }
    await touch('touchStart', finger)
    await touch('touchStart', finger, palm)
    await touch('touchMove', { ...cell(6, 5), id: 0 }, palm)
    await touch('touchEnd', { ...cell(6, 5), id: 0 })
    await touch('touchEnd')
    const lights = page.getByRole('option', { name: /LED/ })
    await expect(lights).toHaveCount(8)
    await expect(page.getByRole('option', { name: 'Column 6, row 5, LED 7' })).toBeVisible()
  })
})

test('a light that is selected takes the next color, not the flight mode before', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await openTab(page, board, 'led_strip')
  const light = page.getByRole('option', { name: /LED 1, Flight modes/ })
  await light.click()
  const modeColors = page.locator('.swatch').filter({ hasText: 'N' })
  await modeColors.first().click()
  await page.getByTitle('Cyan').click()
  await light.click()
  await page.getByTitle('Orange').click()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await board.waitFor(250)
  await expect(page.getByRole('button', { name: 'Save', exact: true })).toBeDisabled()
  // Flight mode 0, direction 0.
  expect([...(board.settings.stored[127] ?? [])].slice(0, 3)).toEqual([0, 0, 8])
  const word = Buffer.from(board.settings.stored[48] ?? []).readUInt32LE(4)
  expect((word >>> 22) & 15).toBe(3)
})

test('a colour is mixed beside its swatch', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTab(page, board, 'led_strip', { uiScale: 0.65 })
  await page.getByTitle('Red').dblclick()
  const editor = page.getByRole('dialog', { name: 'Edit color' })
  await expect(editor.getByRole('slider', { name: 'Hue' })).toBeFocused()
  await page.keyboard.press('ArrowRight')
  // A mere touch changes nothing.
  const { x, y } = await middleOf(editor.getByRole('slider').last())
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x, y + 1)
  await page.mouse.up()
  await page.keyboard.press('Escape')
  await expect(editor).toHaveCount(0)
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await board.waitFor(250)
  expect([...(board.settings.stored[46] ?? [])].slice(8, 12)).toEqual([1, 0, 0, 255])
})

test('the demo board lights its strip, too', async ({ page }) => {
  await startApp(page, { expertMode: true, showVirtualMode: true })
  await openDeviceMenu(page)
  await page.getByRole('menuitem', { name: 'Virtual Mode' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Connect' }).click()
  await page.getByRole('button', { name: 'LED Strip', exact: true }).click()
  await page.getByRole('button', { name: 'Wiring' }).click()
  const plan = page.getByRole('listbox', { name: 'LED layout' })
  await plan.press('Enter')
  for (const key of ['ArrowRight', 'Enter', 'ArrowRight', 'ArrowDown', 'Space'])
    await plan.press(key)
  await expect(page.getByRole('option', { name: /LED/ })).toHaveCount(2)
  await page.getByTitle('Red').dblclick()
  await choose(page, 'Function', 'Color')
  await expect(page.getByRole('option', { name: /row 2, LED 1, Color/ })).toBeVisible()
})
