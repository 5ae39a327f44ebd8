import type { Page } from '@playwright/test'
import type { mspHelper as helper } from '@/msp/messages/sharedMspHelper'
import type { Fault } from '../board/faults'
import {
  codesOf,
  expect,
  expectDisconnected,
  logLines,
  mainButton,
  packetErrors,
  startApp,
  test,
} from './boards'

const manual = { expertMode: true, showManualMode: true }

const handshake = [1, 2, 3, 5, 4, 101, 160, 12294, 12294, 12294, 99, 246]

test('a link to the page connects, and tells of the board', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await startApp(page, {}, `?connect=${board.url}&lang=en`)
  await expect(page.locator('.tab-setup')).toBeVisible()
  expect(new URL(page.url()).search).toBe('?lang=en')

  const lines = await logLines(page)
  expect(lines.slice(lines.findIndex((line) => line.includes('opened')))).toEqual([
    'Serial port successfully opened with ID: ' + board.url,
    'MSP API version: 1.48.0',
    'Flight controller info, identifier: DRVL, version: 2026.6.0',
    'Running firmware released on: Jun 12 2026 09:41:27',
    'Board: WRNL/Wren 7(TGT_Q9), version: 3',
    'Unique device ID: 0x120abc',
    'Build Key: 5d0f6c1be2a84793b0c6d1f27e98a453',
    'Aircraft name: Owl',
    'Arming Disabled',
  ])
  await board.waitFor(110)
  expect(codesOf(board).slice(0, 20)).toEqual([...handshake, 36, 131, 124, 90, 32, 80, 70, 79])

  await mainButton(page).click()
  await expectDisconnected(page)
  const last = board.requests.at(-1)
  expect([last?.code, ...(last?.payload ?? [])]).toEqual([99, 0, 0])
})

for (const options of [{ api: '1.43' }, { identifier: 'ABCD' }]) {
  test(`firmware that it does not know gets the CLI alone: ${Object.values(options)}`, async ({
    page,
    makeBoard,
  }) => {
    const board = await makeBoard(options)
    await startApp(page, {}, `?connect=${board.url}`)
    const warning = page.getByRole('dialog', { name: 'Warning' })
    await expect(warning).toBeVisible()
    const asked = board.requests.length
    await page.waitForTimeout(1000)
    expect(board.requests).toHaveLength(asked)

    await warning.getByRole('button', { name: 'Close' }).click()
    const tabs = page.locator('nav').getByRole('button')
    await expect(tabs.filter({ hasText: 'CLI' })).toBeVisible()
    for (const tab of ['Setup', 'Ports', 'Motors']) {
      await expect(tabs.filter({ hasText: tab })).toHaveCount(0)
    }
    await mainButton(page).click()
    await expectDisconnected(page)
  })
}

test('a board that says nothing is given up after ten seconds', async ({ page, makeBoard }) => {
  const board = await makeBoard({ faults: { silent: {} } })
  await startApp(page, {}, `?connect=${board.url}`)
  await expect(mainButton(page)).toHaveText('Connecting')
  const dialog = page.getByRole('dialog', { name: 'Connection failed' })
  await expect(dialog).toContainText('No configuration received within 10 seconds', {
    timeout: 12_000,
  })
  await dialog.getByRole('button', { name: 'Close' }).click()
  await expectDisconnected(page)
  // Once a second: it may still have been starting.
  expect(codesOf(board).length).toBeGreaterThan(7)
})

test('a link lost at any step of the handshake leaves a page that connects again', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  const cutAfter = (messages: number) => {
    board.requests.length = 0
    board.faults.cut = { where: 'after', after: messages, times: 1 }
  }
  cutAfter(0)
  await startApp(page, manual, `?connect=${board.url}`)
  for (let step = 1; step <= handshake.length; step++) {
    await expect.poll(() => codesOf(board).slice(0, step)).toEqual(handshake.slice(0, step))
    await expectDisconnected(page)
    cutAfter(step)
    if (step === handshake.length) board.faults.cut = undefined
    await mainButton(page).click()
  }
  await expect(page.locator('.tab-setup')).toBeVisible()
})

test.describe('at an address where nobody listens', () => {
  test.use({ expectedErrors: [/WebSocket|WEBSOCKET/] })

  for (const address of ['ws://127.0.0.1:9', 'tcp://127.0.0.1:9']) {
    test(`${address} fails at once, and says so once`, async ({ page }) => {
      await startApp(page, { ...manual, portOverride: address })
      const before = (await logLines(page)).length
      await mainButton(page).click()
      const dialog = page.getByRole('dialog', { name: 'Connection failed' })
      await dialog.getByRole('button', { name: 'Close' }).click()
      await expectDisconnected(page)
      expect((await logLines(page)).slice(before)).toHaveLength(1)
    })
  }
})

test.describe('when the board freezes', () => {
  test('the link is closed, and the pilot is told why', async ({ page, makeBoard }) => {
    const board = await makeBoard()
    await startApp(page, {}, `?connect=${board.url}`)
    await board.waitFor(110)
    board.faults.silent = {}
    const start = Date.now()
    await expect(page.getByRole('dialog', { name: 'Connection lost' })).toBeVisible()
    expect(Date.now() - start).toBeGreaterThan(4800)
    await page.getByRole('button', { name: 'OK' }).click()
    await expectDisconnected(page)
  })

  test('a few bytes keep the link open', async ({ page, makeBoard }) => {
    const board = await makeBoard()
    await startApp(page, {}, `?connect=${board.url}`)
    await board.waitFor(110)
    board.faults.silent = {}
    for (let i = 0; i < 3; i++) {
      await page.waitForTimeout(4000)
      board['print'](' ')
    }
    await expect(page.locator('.tab-setup')).toBeVisible()
  })

  test('the pilot can disconnect at once', async ({ page, makeBoard }) => {
    const board = await makeBoard()
    await startApp(page, {}, `?connect=${board.url}`)
    await board.waitFor(110)
    board.faults.silent = {}
    await mainButton(page).click()
    await expect(page.locator('.tab-landing')).toBeVisible({ timeout: 4000 })
    await expectDisconnected(page)
  })
})

/** Reads the flight log from the board, as the tab does that saves it. */
const readFlash = (page: Page) =>
  page.evaluate(async () => {
    const { mspHelper } = globalThis as unknown as { mspHelper: typeof helper }
    const bytes: number[] = []
    for (let ended = false; !ended;) {
      await new Promise<void>((next) =>
        mspHelper.dataflashRead(bytes.length, 4096, (_, block) => {
          if (block) bytes.push(...new Uint8Array(block.buffer, block.byteOffset, block.byteLength))
          ended = block?.byteLength === 0
          next()
        }),
      )
    }
    return bytes
  })

test('over a noisy link nothing is lost, and damaged replies are counted', async ({
  page,
  makeBoard,
}) => {
  const badChecksum: Fault = { every: 20 }
  const board = await makeBoard({ faults: { split: {}, noise: {}, badChecksum } })
  await startApp(page, { expertMode: true }, `?connect=${board.url}`)
  await expect(page.locator('.tab-setup')).toBeVisible()
  const log = Buffer.from(await readFlash(page))
  expect(log.equals(board.options.flash)).toBe(true)

  board.faults.badChecksum = undefined
  expect(badChecksum.struck).toBeGreaterThan(0)
  await expect(packetErrors(page)).toHaveText(String(badChecksum.struck))
})
