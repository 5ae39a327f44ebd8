import type { Page } from '@playwright/test'
import { storeOf } from '../storeOf'
import { scriptedBluetooth } from '../board/page/bluetooth'
import { scriptedSerial } from '../board/page/serial'
import {
  codesOf,
  expect,
  expectDisconnected,
  logLines,
  mainButton,
  openDeviceMenu,
  startApp,
  test,
} from './boards'
import { scriptHiding } from './hiding'

/** Changes the craft's name, which takes a restart. */
async function saveAndReboot(page: Page) {
  await page.locator('nav').getByText('Configuration').click()
  await page.getByLabel('Craft name').fill('Kite')
  await page.getByRole('button', { name: 'Save and Reboot' }).click()
}

const setupTab = '.tab-setup'

test('with auto-connect, a board at an address is back soon', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await startApp(page, { autoConnect: true }, `?connect=${board.url}`)
  await expect(page.locator(setupTab)).toBeVisible()
  await board.waitFor(1)
  await saveAndReboot(page)
  const dialog = page.getByRole('dialog')
  await expect(dialog).toContainText('Rebooting')
  const asked = await board.waitFor(68)
  const back = await board.waitFor(1)
  // Half of the time for which it would be waited.
  expect(back.time - asked.time).toBeLessThan(10_000)
  await expect(dialog).toContainText('Flight Controller is ready')
  await expect(dialog).toHaveCount(0)
  await expect(page.locator(setupTab)).toBeVisible()
  expect(await logLines(page)).toContain('Aircraft name: Kite')
})

test('nobody has to look on while a board restarts', async ({ page, makeBoard }) => {
  const hide = await scriptHiding(page)
  const board = await makeBoard()
  await startApp(page, { autoConnect: true }, `?connect=${board.url}`)
  await expect(page.locator(setupTab)).toBeVisible()
  await hide()
  await saveAndReboot(page)
  await board.waitFor(68)
  // The last word of a connection.
  await board.waitFor(246)
})

test('without auto-connect, a board at an address is not waited for', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await startApp(page, {}, `?connect=${board.url}`)
  await expect(page.locator(setupTab)).toBeVisible()
  await saveAndReboot(page)
  const dialog = page.getByRole('dialog')
  await expect(dialog).toContainText('Rebooting')
  await expect(dialog).toContainText('Auto-Connect is off')
  await dialog.getByRole('button', { name: 'Close' }).click()
  await expect(dialog).toHaveCount(0)
  await expectDisconnected(page)
})

test('a board that the computer takes for another device is found again', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard({ newDevice: true })
  await page.addInitScript(scriptedSerial, { url: board.url })
  await startApp(page, { autoConnect: true })
  await mainButton(page).click()
  await expect(page.locator(setupTab)).toBeVisible()
  await board.waitFor(1)
  await saveAndReboot(page)
  await board.waitFor(1)
  await expect(page.getByRole('dialog')).toContainText('ready')
  await expect(page.locator(setupTab)).toBeVisible()
})

test('no twin of the board that restarts takes its place', async ({ page, makeBoard }) => {
  const [board, twin] = await Promise.all([makeBoard({ bootMs: 3500 }), makeBoard()])
  twin.settings.read(160)[0] = 7
  twin.settings.save()
  twin.unplug()
  await page.addInitScript(scriptedSerial, { url: board.url })
  await page.addInitScript(scriptedSerial, { url: twin.url })
  await startApp(page, { autoConnect: true })
  await mainButton(page).click()
  await expect(page.locator(setupTab)).toBeVisible()
  await board.waitFor(1)
  await saveAndReboot(page)
  await board.waitFor(68)
  await expect.poll(() => board.plugged).toBe(false)
  twin.plugIn()
  await board.waitFor(1, 8000)
  await expect(page.getByRole('dialog')).toContainText('ready')
  await expect(page.locator(setupTab)).toBeVisible()
  expect(codesOf(twin)).toEqual([160])
})

test('without auto-connect, a board that is back stays selected, and is one press away', async ({
  page,
  makeBoard,
}) => {
  const [board, other] = await Promise.all([makeBoard(), makeBoard()])
  other.unplug()
  await page.addInitScript(scriptedSerial, { url: board.url, usbVendorId: 0x10c4 })
  await page.addInitScript(scriptedSerial, { url: other.url })
  await startApp(page)
  await openDeviceMenu(page)
  await page.getByRole('menuitem', { name: 'Silicon Labs' }).click()
  await expect(page.locator(setupTab)).toBeVisible()
  await saveAndReboot(page)
  await board.waitFor(68)
  other.plugIn()
  const dialog = page.getByRole('dialog')
  await expect(dialog).toContainText('Auto-Connect, behind the arrow at Dravolinex Silicon Labs')
  await expectDisconnected(page)
  await expect(page.getByText('Press the green button Dravolinex Silicon Labs')).toBeVisible()
  await expect(dialog.getByRole('button', { name: 'Connect' })).toBeFocused()
  await page.keyboard.press('Enter')
  await expect(page.locator(setupTab)).toBeVisible()
  await expect(dialog).toHaveCount(0)
  expect(other.requests).toEqual([])
})

test('the notice of a restart connects to nothing while the cable is off', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await page.addInitScript(scriptedSerial, { url: board.url })
  await startApp(page)
  await mainButton(page).click()
  await expect(page.locator(setupTab)).toBeVisible()
  await saveAndReboot(page)
  const connect = page.getByRole('dialog').getByRole('button', { name: 'Connect' })
  await expect(connect).toBeEnabled()
  board.unplug()
  await expect(connect).toBeDisabled()
  board.plugIn()
  await connect.click()
  await expect(page.locator(setupTab)).toBeVisible()
})

test('a Bluetooth module stays connected while its board restarts', async ({ page, makeBoard }) => {
  const board = await makeBoard({ reboot: 'keep' })
  await page.addInitScript(scriptedBluetooth, { url: board.url })
  await startApp(page, { autoConnect: true })
  await openDeviceMenu(page)
  await page.getByRole('menuitem', { name: /Bluetooth device/ }).click()
  await expect(page.locator(setupTab)).toBeVisible()
  await board.waitFor(1)
  await saveAndReboot(page)
  await board.waitFor(1)
  await expect(page.getByRole('dialog')).toContainText('ready')
  await expect(page.locator(setupTab)).toBeVisible()
  await mainButton(page).click()
  await expectDisconnected(page)
})

test('a board plugged in beside an open simulator waits for its turn', async ({
  page,
  makeBoard,
}) => {
  const [simulator, plugged] = await Promise.all([makeBoard(), makeBoard()])
  plugged.unplug()
  await page.addInitScript(scriptedSerial, { url: plugged.url })
  await startApp(page, { autoConnect: true }, `?connect=${simulator.url}`)
  await expect(page.locator(setupTab)).toBeVisible()
  plugged.plugIn()
  await simulator.waitFor(1)
  await saveAndReboot(page)
  await simulator.waitFor(1)
  await expect(page.getByRole('dialog')).toContainText('ready')
  await expect(page.getByRole('dialog')).toHaveCount(0)
  expect(plugged.requests).toEqual([])

  await mainButton(page).click()
  await expectDisconnected(page)
  await openDeviceMenu(page)
  await expect(page.getByRole('menuitem', { name: 'STM' })).toBeVisible()
})

test('without auto-connect, a Bluetooth module is to be chosen anew, and no other craft takes its place', async ({
  page,
  makeBoard,
}) => {
  const [board, other] = await Promise.all([makeBoard({ reboot: 'keep' }), makeBoard()])
  await page.addInitScript(scriptedBluetooth, { url: board.url })
  await page.addInitScript(scriptedSerial, { url: other.url })
  await startApp(page)
  await openDeviceMenu(page)
  await page.getByRole('menuitem', { name: /Bluetooth device/ }).click()
  await mainButton(page).click()
  await expect(page.locator(setupTab)).toBeVisible()
  await saveAndReboot(page)
  const dialog = page.getByRole('dialog')
  await expect(dialog).toContainText('Choose it again')
  await expect(dialog.getByRole('button')).toHaveText(['Close'])
  expect(other.requests).toEqual([])
})

test('after "Disconnect" in the command line, another craft connects by itself at once', async ({
  page,
  makeBoard,
}) => {
  const [board, other] = await Promise.all([makeBoard(), makeBoard()])
  other.unplug()
  await page.addInitScript(scriptedSerial, { url: board.url })
  await page.addInitScript(scriptedSerial, { url: other.url, usbVendorId: 0x10c4 })
  await startApp(page, { autoConnect: true })
  await mainButton(page).click()
  await page.getByRole('button', { name: 'CLI', exact: true }).click()
  await expect(page.getByText('"exit" leaves it')).toBeVisible()
  await mainButton(page).click()
  await expectDisconnected(page)
  other.plugIn()
  await other.waitFor(1, 5000)
  await expect(page.locator(setupTab)).toBeVisible()
})

test('a craft that was left in its command line stays alone, also beside a twin', async ({
  page,
  makeBoard,
}) => {
  const [board, twin] = await Promise.all([makeBoard({ newDevice: true }), makeBoard()])
  twin.unplug()
  await page.addInitScript(scriptedSerial, { url: board.url })
  await page.addInitScript(scriptedSerial, { url: twin.url })
  await startApp(page, { autoConnect: true })
  await mainButton(page).click()
  await page.getByRole('button', { name: 'CLI', exact: true }).click()
  await expect(page.getByText('"exit" leaves it')).toBeVisible()
  twin.plugIn()
  await page.waitForTimeout(300)
  await mainButton(page).click()
  await expect.poll(() => board.plugged).toBe(false)
  board.requests.length = 0
  await expect.poll(() => board.plugged).toBe(true)
  await page.waitForTimeout(1500)
  expect([...board.requests, ...twin.requests]).toEqual([])
})

test('a link that is lost within a save is told of once', async ({ page, makeBoard }) => {
  const board = await makeBoard({ faults: { cut: { codes: [12295], where: 'before' } } })
  await startApp(page, {}, `?connect=${board.url}`)
  await expect(page.locator(setupTab)).toBeVisible()
  await saveAndReboot(page)
  await expectDisconnected(page)
  const log = await storeOf(page, 'log')
  const failures = () => log.evaluate(({ entries }) => entries.filter(({ failure }) => failure))
  await expect.poll(failures).toHaveLength(1)
  await page.waitForTimeout(500)
  expect(await failures()).toHaveLength(1)
})
