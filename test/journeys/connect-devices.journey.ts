/*
 * Connects to boards over scripted serial ports, scripted Bluetooth and the network, and follows
 * the connection through its troubles: a first permission, a pulled cable, a busy or hanging port,
 * a reload, spoiled checksums and a browser that lacks the interfaces. The scripts replace the
 * browser's devices and must be added before `startApp`. `board.portCalls` keeps what the page has
 * asked of its port, in order, and `board.requests` shows whether a board was reached at all.
 */
import { scriptedBluetooth } from '../board/page/bluetooth'
import { scriptedSerial } from '../board/page/serial'
import {
  expect,
  expectDisconnected,
  logLines,
  mainButton,
  openDeviceMenu,
  packetErrors,
  startApp,
  test,
} from './boards'

const setupTab = '.tab-setup'

test('a new board is granted once, and then known', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await page.addInitScript(scriptedSerial, { url: board.url, granted: false })
  await startApp(page)
  await mainButton(page).click()
  await expect(page.locator(setupTab)).toBeVisible()
  await expect(mainButton(page)).toHaveText('Disconnect')
  const [chooser, open] = board.portCalls
  // `length` is matched as a property of the array: a filter added or removed in the application
  // changes this number.
  expect(chooser).toMatchObject({ call: 'requestPort', options: { filters: { length: 30 } } })
  expect(open).toMatchObject({ call: 'open', options: { baudRate: 115200 } })

  await mainButton(page).click()
  await expectDisconnected(page)
  await expect(mainButton(page)).toHaveText('Dravolinex STM Electronics')
  await mainButton(page).click()
  await expect(page.locator(setupTab)).toBeVisible()
  // There is one `requestPort` in the whole journey: the second connection opens the known port
  // without the chooser.
  expect(board.portCalls.map(({ call }) => call)).toEqual(['requestPort', 'open', 'close', 'open'])
})

test('a pulled cable ends the connection, and plugged in again it is back', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await page.addInitScript(scriptedSerial, { url: board.url })
  await startApp(page, { autoConnect: true })
  await mainButton(page).click()
  await expect(page.locator(setupTab)).toBeVisible()

  board.unplug()
  await expectDisconnected(page)
  await expect
    .poll(() => logLines(page))
    .toContain('The connection to the flight controller was lost.')
  // The loss is told in the log alone, without a dialog that the pilot would have to close.
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await openDeviceMenu(page)
  // The menu must be open first, or the missing entry would prove nothing.
  await expect(page.getByRole('menu')).toBeVisible()
  await expect(page.getByRole('menuitem', { name: 'STM' })).toHaveCount(0)

  board.plugIn()
  // Nobody clicks here: `autoConnect` brings the connection back.
  await expect(page.locator(setupTab)).toBeVisible()
})

test.describe('while another program holds the port', () => {
  test.use({ expectedErrors: [/Failed to open serial port/] })

  test('a click fails, and the next one tries again', async ({ page, makeBoard }) => {
    const board = await makeBoard()
    // The port is busy for one attempt, so the second click finds it free.
    await page.addInitScript(scriptedSerial, { url: board.url, busy: 1 })
    await startApp(page)
    await mainButton(page).click()
    const dialog = page.getByRole('dialog', { name: 'Connection failed' })
    await expect(dialog).toContainText('Failed to open serial port')
    await dialog.getByRole('button', { name: 'Close' }).click()
    await mainButton(page).click()
    await expect(page.locator(setupTab)).toBeVisible()
  })
})

test.describe('while a port hangs as it closes', () => {
  test.use({ expectedErrors: [/A step of the close hangs/] })

  test('another board connects a second later', async ({ page, makeBoard }) => {
    const [stuck, board] = await Promise.all([makeBoard(), makeBoard()])
    await page.addInitScript(scriptedSerial, { url: stuck.url, hangs: true })
    // The other vendor ID gives this port a name of its own in the menu, beside the `STM` of the
    // one that hangs.
    await page.addInitScript(scriptedSerial, { url: board.url, usbVendorId: 0x10c4 })
    await startApp(page)
    await openDeviceMenu(page)
    await page.getByRole('menuitem', { name: 'STM' }).click()
    await expect(page.locator(setupTab)).toBeVisible()
    await mainButton(page).click()
    await expectDisconnected(page)
    await openDeviceMenu(page)
    await page.getByRole('menuitem', { name: 'Silicon Labs' }).click()
    await expect(page.locator(setupTab)).toBeVisible()
    // Shows that it is the second board which fills the tab, and not the one that is stuck.
    expect(board.requests.length).toBeGreaterThan(0)
  })
})

test('a page that is reloaded lets go of the port', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await page.addInitScript(scriptedSerial, { url: board.url })
  await startApp(page)
  await mainButton(page).click()
  await expect(page.locator(setupTab)).toBeVisible()
  await page.reload()
  await expectDisconnected(page)
  // Nobody has disconnected, so the `close` comes from the reload. There is no second `open`
  // either, as `autoConnect` was not asked for.
  expect(board.portCalls.map(({ call }) => call)).toEqual(['open', 'close'])
  await mainButton(page).click()
  await expect(page.locator(setupTab)).toBeVisible()
})

test.describe('through a module that spoils checksums', () => {
  // The same single bad checksum is forgiven over Bluetooth and counted over the network, so the
  // expected number belongs to the link.
  for (const [link, errors] of [
    ['Bluetooth', 0],
    ['network', 1],
  ] as const) {
    test(`over ${link}, packet errors: ${errors}`, async ({ page, makeBoard }) => {
      const board = await makeBoard({ faults: { checksumFF: { times: 1, codes: [110] } } })
      // Added for both links, but only the Bluetooth journey picks the device; the other one
      // connects to `portOverride`.
      await page.addInitScript(scriptedBluetooth, { url: board.url })
      await startApp(page, { expertMode: true, showManualMode: true, portOverride: board.url })
      if (link === 'Bluetooth') {
        await openDeviceMenu(page)
        await page.getByRole('menuitem', { name: /Bluetooth device/ }).click()
        await expect(mainButton(page)).toHaveText('BT-11')
      }
      await mainButton(page).click()
      await expect(page.locator(setupTab)).toBeVisible()
      await board.waitFor(110)
      await board.waitFor(110)
      await expect(packetErrors(page)).toHaveText(String(errors))
    })
  }
})

test('the address that a link to the page names can be connected to again', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard({ bootMs: 0 })
  await startApp(page, {}, `?connect=${board.url}`)
  await expect(page.locator(setupTab)).toBeVisible()
  board.reboot()
  await expectDisconnected(page)
  // The button keeps the address from the link after the connection is lost, so one click is
  // enough to return.
  await expect(mainButton(page)).toHaveText(board.url)
  await mainButton(page).click()
  await expect(page.locator(setupTab)).toBeVisible()
})

test('a saved address keeps its spelling', async ({ page }) => {
  await startApp(page, { expertMode: true, showManualMode: true })
  const save = async (address: string, name: string) => {
    await openDeviceMenu(page)
    await page.getByRole('menuitem', { name: 'Manual Selection' }).click()
    const dialog = page.getByRole('dialog')
    await dialog.getByLabel('Port:').fill(address)
    await dialog.getByLabel('Name:').fill(name)
    // Accepts both labels, since the address may already be stored under another name.
    await dialog.getByRole('button', { name: /^(Save|Update)$/ }).click()
    await expect(dialog.getByRole('button', { name, exact: true })).toHaveCount(1)
    await dialog.getByRole('button', { name: 'Cancel' }).click()
  }
  await save('ws://Bench.local:5761', 'Bench')
  // Differs from the first address in upper and lower case only, so it renames that entry. The
  // spelling saved first stays.
  await save('WS://bench.LOCAL:5761', 'Test bench')
  await save('tcp://10.0.0.5:5761', 'Field')
  const stored = await page.evaluate(() => localStorage.getItem('connectionBookmarks'))
  expect(JSON.parse(stored ?? '')).toEqual([
    expect.anything(),
    { name: 'Test bench', url: 'ws://Bench.local:5761' },
    { name: 'Field', url: 'tcp://10.0.0.5:5761' },
  ])
  await openDeviceMenu(page)
  await expect(page.getByRole('menuitem', { name: 'Test bench' })).toBeVisible()
  // The `tcp:` address is stored like the others, but the menu here does not offer it.
  await expect(page.getByRole('menuitem', { name: 'Field' })).toHaveCount(0)
})

/**
 * The properties are inherited, so they have to be deleted from the prototype; deleting them from
 * `navigator` would leave them in place.
 */
const withoutDevices = () => {
  for (const name of ['serial', 'usb']) Reflect.deleteProperty(Navigator.prototype, name)
}

test('in a browser without ports, a notice says so, and boards are reached over the network', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  // A developer's own board may have the usual port.
  await page.addInitScript((url) => {
    // The class extends the browser's own `WebSocket`, which is read before the name is assigned
    // anew. Only the usual address is exchanged for the board's; others pass unchanged. The URL
    // comes in as an argument because the function runs in the page, where `board` does not exist.
    window.WebSocket = class extends WebSocket {
      constructor(address: string | URL, protocols?: string | string[]) {
        super(String(address).replace('ws://127.0.0.1:6761', url), protocols)
      }
    }
  }, board.url)
  await page.addInitScript(withoutDevices)
  await startApp(page, { networkOnlyNoticeShown: false })
  const notice = page.getByRole('dialog', { name: 'Network connections only' })
  // An array compares the number and the order of the items as well as their text.
  await expect(notice.getByRole('listitem')).toHaveText([
    'Web Serial is not available.',
    'Web Bluetooth is not available.',
    'WebUSB is not available, so firmware flashing over DFU is disabled.',
  ])
  await notice.getByRole('button', { name: 'OK' }).click()
  await expect(mainButton(page)).toHaveText('Dravolinex SITL')
  await mainButton(page).click()
  await expect(page.locator(setupTab)).toBeVisible()
  expect(board.requests.length).toBeGreaterThan(0)

  await mainButton(page).click()
  await openDeviceMenu(page)
  await page.getByRole('menuitem', { name: 'Manual Selection' }).click()
  // The application still knows the usual address: the exchange happens below it, in the socket.
  await expect(page.getByLabel('Port:')).toHaveValue('ws://127.0.0.1:6761')
})

test.describe('in a browser that reaches nothing', () => {
  test.use({ expectedErrors: [/No compatible browser found|This browser has no/] })

  test('there is nothing but the reason', async ({ page }) => {
    await page.addInitScript(withoutDevices)
    await page.addInitScript(() => Reflect.deleteProperty(window, 'WebSocket'))
    // Goes to the page directly, since the application does not get as far as a usable start here.
    await page.goto('')
    // `useInnerText` keeps the line breaks, and `.` does not cross them, so each reason needs a
    // line of its own. The `$` allows nothing after the last.
    await expect(page.locator('body')).toHaveText(
      /Serial API.*\n.*Bluetooth API.*\n.*USB API.*\n.*WebSocket API support is not available\.$/,
      { useInnerText: true },
    )
  })
})
