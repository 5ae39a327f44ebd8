import type { Page } from '@playwright/test'
import { expect, logLines, openTab, test } from './boards'

const input = (page: Page) => page.getByRole('textbox', { name: 'Type a command' })
const output = (page: Page) => page.getByRole('log', { name: 'CLI' })
const leave = (page: Page) => page.getByRole('button', { name: 'Setup', exact: true }).click()
const settings = { cliAutoComplete: false, autoConnect: true }

test('every line arrives in its order, and the board is connected again afterwards', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await openTab(page, board, 'cli', settings)
  await board.waitFor(1)
  await expect(output(page)).toContainText("The board's command line")
  await input(page).fill('profile 1')
  await input(page).press('Enter')
  await expect(output(page)).toContainText('profile 1')

  const lines = Array.from({ length: 300 }, (_, i) => `set motor_poles = ${(i % 30) + 4}`)
  await input(page).fill(lines.join('\n'))
  await input(page).press('Enter')
  await expect.poll(() => board.commands.length).toBeGreaterThan(300)
  expect(board.commands.slice(1, 301)).toEqual(lines)
  await leave(page)
  await expect.poll(() => board.commands.at(-1)).toBe('exit')
  // It has restarted, and talks to the application again.
  await board.waitFor(1)
  expect(await logLines(page)).toContain('CLI mode entered')
})

test('completes what the board knows, whose answers stay out of sight', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard({ api: '1.49' })
  await openTab(page, board, 'cli')
  await expect(output(page)).toContainText('Building AutoComplete Cache ... Done!')
  await expect(output(page)).not.toContainText('resource')
  const options = page.getByRole('option')

  await input(page).pressSequentially('resource mo')
  await options.filter({ hasText: 'MOTOR' }).click()
  await expect(options).toHaveText('<1-4>')
  await input(page).pressSequentially('2 ')
  await expect(options).toHaveText(['<pin>', 'none'])
  await input(page).press('ArrowDown')
  await input(page).press('Enter')
  await expect.poll(() => board.commands.at(-1)).toBe('resource MOTOR 2 none')

  await input(page).pressSequentially('set blackbox_baud = 500000')
  await expect(options).toHaveText(['1500000', '500000'])
  await input(page).press('Enter')
  await expect.poll(() => board.commands.at(-1)).toBe('set blackbox_baud = 500000')

  await input(page).fill('diff a')
  await input(page).press('Tab')
  await expect(input(page)).toHaveValue('diff all ')
})

test('a board that never shows its prompt lets the pilot go', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTab(page, board, 'setup', settings)
  await board.waitFor(1)
  await expect(page.locator('.tab-setup')).toBeVisible()
  board.faults.silent = {}
  await page.getByRole('button', { name: 'CLI', exact: true }).click()
  await expect(output(page)).toBeVisible()
  await page.waitForTimeout(500)
  board.faults.silent = undefined
  await leave(page)
  await board.waitFor(1)
})
