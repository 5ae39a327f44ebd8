/*
 * Drives the CLI tab in a real page against boards that the journeys make, and judges it from two
 * sides: what the page shows, and `board.commands`, the lines that have reached the board. A
 * journey makes its board first, adds scripts to the page next, and only then opens the tab, since
 * such scripts run just when a page loads. It waits for a text in the output before it types,
 * because the tab is ready some time after it is visible. Commands arrive later than the key press
 * that sends them, so they are polled for.
 */
import { mergeTests } from '@playwright/test'
import type { Page } from '@playwright/test'
import { scriptedBluetooth } from '../board/page/bluetooth'
import { scriptedSerial } from '../board/page/serial'
import {
  expect,
  logLines,
  mainButton,
  openDeviceMenu,
  openTab,
  startApp,
  test as withBoards,
} from './boards'
import { test as withServices } from './services'

/**
 * One `test` with the fixtures of both, so that a journey can ask for `makeBoard` and `services`
 * together.
 */
const test = mergeTests(withBoards, withServices)

const input = (page: Page) => page.getByRole('textbox', { name: 'Type a command' })
const output = (page: Page) => page.getByRole('log', { name: 'CLI' })
const leave = (page: Page) => page.getByRole('button', { name: 'Setup', exact: true }).click()
/**
 * With completion off there is no cache to wait for: these journeys wait for the board's greeting
 * instead, the others for "Done!".
 */
const settings = { cliAutoComplete: false, autoConnect: true }

test('every line arrives in its order, and the board is connected again afterwards', async ({
  page,
  makeBoard,
}) => {
  // As through a module with a UART.
  const board = await makeBoard({ baudRate: 115_200, pauseMs: 100 })
  await openTab(page, board, 'cli', settings)
  await board.waitFor(1)
  await expect(output(page)).toContainText("The board's command line")
  await input(page).fill('profile 1')
  await input(page).press('Enter')
  await expect(output(page)).toContainText('profile 1')

  const lines = Array.from({ length: 300 }, (_, i) => `set motor_poles = ${(i % 30) + 4}`)
  await input(page).fill(lines.join('\n'))
  await input(page).press('Enter')
  // `profile 1` is entry 0, so the 300 lines are entries 1 to 300, and all are there once the
  // length is 301.
  await expect.poll(() => board.commands.length).toBeGreaterThan(300)
  expect(board.commands.slice(1, 301)).toEqual(lines)
  await leave(page)
  await expect.poll(() => board.commands.at(-1)).toBe('exit')
  // It has restarted, and talks to the application again.
  await board.waitFor(1)
  expect(await logLines(page)).toContain('CLI mode entered')
})

for (const link of ['USB', 'Bluetooth', 'the network']) {
  test(`a page that is reloaded takes the board out of its command line, over ${link}`, async ({
    page,
    makeBoard,
  }) => {
    // The scripts for USB and Bluetooth must be added before `startApp`. They run again on the
    // reload, so the new page finds the same kind of device.
    const board = await makeBoard()
    if (link === 'USB') await page.addInitScript(scriptedSerial, { url: board.url })
    const module = { url: board.url, writeMs: 60 }
    if (link === 'Bluetooth') await page.addInitScript(scriptedBluetooth, module)
    // Over the network the address in the query makes the connection. An empty path therefore also
    // means, further down, that the main button has to be clicked.
    const path = link === 'the network' ? `?connect=${board.url}` : ''
    await startApp(page, { rememberLastTab: true, lastTab: 'tab_cli' }, path)
    if (link === 'Bluetooth') {
      await openDeviceMenu(page)
      await page.getByRole('menuitem', { name: /Bluetooth device/ }).click()
    }
    if (!path) await mainButton(page).click()
    // Waits for the start of the work, not for its "Done!": the reload may come while the board is
    // still being asked.
    await expect(output(page)).toContainText('Building AutoComplete Cache')
    // Empties the list in place, so that an `exit` found below can only have come after this
    // point.
    board.commands.length = 0
    await page.reload()
    await expect.poll(() => board.commands).toContain('exit')
  })
}

test('completes what the board knows, whose answers stay out of sight', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard({ api: '1.49' })
  await openTab(page, board, 'cli')
  await expect(output(page)).toContainText('Building AutoComplete Cache ... Done!')
  // Checked after "Done!", when the answers that filled the cache would already be in the output
  // if they were shown at all.
  await expect(output(page)).not.toContainText('resource')
  const options = page.getByRole('option')

  // Typed key by key, so that the list follows each letter. The click turns `mo` into `MOTOR `
  // with its space, `2 ` leads on to the pin, and ArrowDown with a single Enter takes `none` and
  // sends the whole line.
  await input(page).pressSequentially('resource mo')
  await options.filter({ hasText: 'MOTOR' }).click()
  await expect(options).toHaveText('<1-4>')
  await input(page).pressSequentially('2 ')
  await expect(options).toHaveText(['<pin>', 'none'])
  await input(page).press('ArrowDown')
  await input(page).press('Enter')
  await expect.poll(() => board.commands.at(-1)).toBe('resource MOTOR 2 none')

  // The list also finds 500000 inside 1500000, and shows that one first. Enter must still send the
  // number that was typed.
  await input(page).pressSequentially('set blackbox_baud = 500000')
  await expect(options).toHaveText(['1500000', '500000'])
  await input(page).press('Enter')
  await expect.poll(() => board.commands.at(-1)).toBe('set blackbox_baud = 500000')

  // Tab completes without sending: the line stays in the field, with a space for the next word.
  await input(page).fill('diff a')
  await input(page).press('Tab')
  await expect(input(page)).toHaveValue('diff all ')
})

test('Enter sends what was typed, not what the list has to offer', async ({ page, makeBoard }) => {
  const board = await makeBoard({ api: '1.49' })
  await openTab(page, board, 'cli')
  await expect(output(page)).toContainText('Done!')
  // From here on the keys go to the page and not to a locator, so they reach whatever has the
  // focus.
  await expect(input(page)).toBeFocused()
  // Several of these are the beginning of something on offer, such as `n` of `none` or `5` of
  // `500000`, and must arrive just as they stand.
  const typed = [
    'resource MOTOR 1 A05',
    'resource MOTOR 1 n',
    'set blackbox_baud = 5',
    'set blackbox_baud =',
    'feature sensor',
    'resource show',
    // The list stays closed behind it: else this would only be completed.
    'version',
  ]
  // Each line is awaited before the next is typed. No two neighbours are alike, so the last entry
  // cannot be mistaken for the one before.
  for (const line of typed) {
    await page.keyboard.type(line)
    await page.keyboard.press('Enter')
    await expect.poll(() => board.commands.at(-1)).toBe(line)
  }
  // Without its pin, a command is not sent but with a second press.
  await page.keyboard.type('resource MOTOR 1 ')
  await expect(page.getByRole('option')).toHaveText(['<pin>', 'none'])
  await page.keyboard.press('Enter')
  // The first Enter closes the list and leaves the text in the field, so `B01` is added to it.
  await expect(page.getByRole('option')).toHaveCount(0)
  await page.keyboard.type('B01')
  await page.keyboard.press('Enter')
  await expect.poll(() => board.commands.at(-1)).toBe('resource MOTOR 1 B01')
  // Had the first Enter sent the unfinished command, it would stand here between the two.
  expect(board.commands.at(-2)).toBe('version')
  // With one prompt before it.
  await expect(output(page)).toContainText('Done!# resource MOTOR 1 A05')

  // The same text went out as typed above. Only ArrowDown makes Enter take an offer, here 115200,
  // which has a 5 in it too.
  await page.keyboard.type('set blackbox_baud = 5')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await expect.poll(() => board.commands.at(-1)).toBe('set blackbox_baud = 115200')

  // A number that is missing is no zero.
  await page.keyboard.type('set mag_declination = ')
  await page.keyboard.press('Enter')
  await page.keyboard.type('12')
  await page.keyboard.press('Enter')
  await expect.poll(() => board.commands.at(-1)).toBe('set mag_declination = 12')
  // Shows that the Enter after the empty value sent nothing.
  expect(board.commands.at(-2)).toBe('set blackbox_baud = 115200')
})

test('without completion, Tab takes over what the board has completed', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await openTab(page, board, 'cli', settings)
  await expect(output(page)).toContainText("The board's command line")
  await page.keyboard.type('hel')
  await page.keyboard.press('Tab')
  await expect(input(page)).toHaveValue('help ')
  await page.keyboard.press('Enter')
  // The whole list is compared: `hel` and the Tab must not count as a command of their own.
  await expect.poll(() => board.commands).toEqual(['help'])

  // More than one begins so: the board lists them, and the pilot types on.
  await page.keyboard.type('d')
  await page.keyboard.press('Tab')
  await expect(output(page)).toContainText('diff')
  await expect(input(page)).toHaveValue('d')
  await page.keyboard.type('iff all')
  await page.keyboard.press('Enter')
  await expect.poll(() => board.commands.at(-1)).toBe('diff all')
})

test.describe('when the disk is full', () => {
  test.use({ expectedErrors: [/was not saved/] })
  test('the pilot is told that his file is not there', async ({ page, makeBoard }) => {
    const board = await makeBoard()
    await page.addInitScript(() => {
      // A real file handle from the page's private storage, without a dialog, so that everything
      // works up to the write itself.
      window.showSaveFilePicker = async () => {
        const folder = await navigator.storage.getDirectory()
        return folder.getFileHandle('cli.txt', { create: true })
      }
      // Replaced on the prototype, so it holds for the stream that the application opens later.
      // Being async, it rejects as a real write does.
      FileSystemWritableFileStream.prototype.write = async () => {
        throw new DOMException('The disk is full', 'QuotaExceededError')
      }
    })
    await openTab(page, board, 'cli', settings)
    await page.getByRole('button', { name: 'Save to File' }).click()
    await expect(page.getByRole('alert')).toContainText('was not saved')
  })
})

test('what the board has said can be copied from a page served over plain http', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  // An empty descriptor defines the property as `undefined` on `navigator` itself, which hides the
  // one it inherits. That is what a page finds in an insecure context.
  await page.addInitScript(() => Object.defineProperty(navigator, 'clipboard', {}))
  await openTab(page, board, 'cli', settings)
  await expect(output(page)).toContainText("The board's command line")
  await input(page).fill('diff')
  await input(page).press('Enter')
  await expect(output(page)).toContainText('MSP API')
  const copy = page.getByRole('button', { name: 'Copy to clipboard' })
  await copy.click()
  await expect(page.getByRole('button', { name: 'Copied' })).toBeFocused()
  await input(page).press('ControlOrMeta+v')
  // `[^]` also matches line breaks, so the copy has to begin with the prompt and the command and
  // reach into the answer.
  await expect(input(page)).toHaveValue(/^# diff\s[^]*MSP API/)
  await input(page).fill('')

  // `execCommand` reports failure by returning false, without throwing. The application has to
  // look at that value to tell the pilot.
  await page.evaluate(() => (document.execCommand = () => false))
  await copy.click()
  await expect(page.getByRole('alert')).toContainText('not copied')
})

test.describe('when the build service refuses', () => {
  test.use({ expectedErrors: [/503/] })
  test('a support request can be sent again, and holds nothing of the one before', async ({
    page,
    makeBoard,
    services,
  }) => {
    const commands = { body: ['diff'] }
    const slow = { ...commands, delay: 1000 }
    // Answers are used up in order, one for each request. The delay of the first keeps it under
    // way long enough for the disabled button to be seen.
    services.next('GET /build/api/support/commands', slow, commands, commands)
    services.next('POST /build/api/support', { body: 'S-1' }, { status: 503 }, { body: 'S-2' })
    const board = await makeBoard()
    await openTab(page, board, 'cli', settings)
    await expect(output(page)).toContainText("The board's command line")
    const request = page.getByRole('button', { name: 'Submit support data' })
    const problem = page.getByRole('textbox', { name: 'What is the problem?' })
    const send = async (text: string) => {
      await problem.fill(text)
      await page.getByRole('button', { name: 'Submit', exact: true }).click()
    }
    await request.click()
    await send('It drifts')
    await expect(request).toBeDisabled()
    await expect(output(page)).toContainText('ID: S-1')
    await request.click()
    await expect(problem).toHaveValue('')
    await send('It climbs')
    await expect(output(page)).toContainText('was not submitted')
    // `ID: S-1` was on display a moment ago, so this also shows that a new request starts with an
    // empty output.
    await expect(output(page)).not.toContainText('ID:')
    await request.click()
    // After a success the field was empty; after a refusal the text is kept, to be sent again.
    await expect(problem).toHaveValue('It climbs')
    await send('It climbs')
    await expect(output(page)).toContainText('ID: S-2')
    const sent = services.heard.filter(({ path }) => path === '/build/api/support')
    // Three requests, each with the board's answer and without the ID of an earlier one. Comparing
    // with an array of three also checks their number.
    expect(sent.map(({ body }) => /MSP API/.test(body) && !/S-1/.test(body))).toEqual(
      Array(3).fill(true),
    )

    // The pilot's word on the network holds at once.
    await page.getByRole('button', { name: 'Settings', exact: true }).click()
    await page.getByRole('menuitem', { name: 'Options' }).click()
    await page.getByRole('switch', { name: 'Disable internet access' }).click()
    await page.keyboard.press('Escape')
    await expect(request).toBeHidden()
  })
})

test('a board that never shows its prompt lets the pilot go', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTab(page, board, 'setup', settings)
  await board.waitFor(1)
  await expect(page.locator('.tab-setup')).toBeVisible()
  board.faults.silent = {}
  await page.getByRole('button', { name: 'CLI', exact: true }).click()
  await expect(output(page)).toBeVisible()
  // A fixed wait, since a board that says nothing gives no sign to wait for.
  await page.waitForTimeout(500)
  // The board must answer again before the pilot leaves, or the last wait could not end.
  board.faults.silent = undefined
  await leave(page)
  await board.waitFor(1)
})
