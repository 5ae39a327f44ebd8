import type { Page } from '@playwright/test'
import { storeOf } from '../storeOf'
import { motorSpeeds } from '../board/messages/motors'
import { scriptedBluetooth } from '../board/page/bluetooth'
import { scriptedSerial } from '../board/page/serial'
import {
  choose,
  codesOf,
  expect,
  expectDisconnected,
  mainButton,
  openDeviceMenu,
  openTab,
  startApp,
  test,
} from './boards'
import { middleOf } from './drag'

const [dshotCommand, setMotor, setArming] = [12291, 214, 99]

type Board = Awaited<ReturnType<Parameters<Parameters<typeof test>[2]>[0]['makeBoard']>>

const testSwitch = (page: Page) => page.getByRole('switch', { name: 'enable the motor test' })
const slider = (page: Page, name: string) => page.getByRole('slider', { name, exact: true })
const saveButton = (page: Page) => page.getByRole('button', { name: 'Save and Reboot' })

const words = (bytes: Uint8Array) =>
  Array.from(
    { length: bytes.length / 2 },
    (_, i) => (bytes[2 * i] ?? 0) + 256 * (bytes[2 * i + 1] ?? 0),
  )
/** What the first five motor outputs of the board are. */
const outputs = (board: Board) => words(board.settings.read(104)).slice(0, 5)
const payloads = ({ requests }: Board, code: number) =>
  requests.filter((request) => request.code === code).map(({ payload }) => [...payload])
const lastValues = ({ requests }: Board) =>
  words(requests.findLast(({ code }) => code === setMotor)?.payload ?? new Uint8Array())

const still = [1000, 1000, 1000, 1000, 1000]
const turning = [1300, 1300, 1300, 1300, 1000]

/** Opens the tab, and spins all motors. */
async function spin(page: Page, board: Board, settings = {}) {
  await openTab(page, board, 'motors', settings)
  await startTest(page, board)
}
async function startTest(page: Page, board: Board) {
  await testSwitch(page).click()
  const master = slider(page, 'Master')
  await master.hover()
  for (let value = 1025; value <= 1300; value += 25) {
    await page.mouse.wheel(0, -100)
    // Else the browser makes one turn of two.
    await expect(master).toHaveAttribute('aria-valuenow', String(value))
  }
  await expect.poll(() => outputs(board)).toEqual(turning)
}

test('any key stops the motors, and does nothing else', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await spin(page, board)
  await expect(page.getByRole('meter', { name: 'Motor 4' })).toHaveText('1300')
  expect(payloads(board, setArming).at(-1)).toEqual([0, 1])

  await page.keyboard.press('ArrowUp')
  await page.keyboard.press('Tab')
  await expect(testSwitch(page)).toBeChecked()
  // Held down on the switch, the space bar would start the test again.
  await testSwitch(page).focus()
  await page.keyboard.down('Space')
  await page.keyboard.down('Space')
  await page.keyboard.up('Space')
  await expect.poll(() => outputs(board)).toEqual(still)
  await expect(testSwitch(page)).not.toBeChecked()
  expect(payloads(board, setArming).at(-1)).toEqual([1, 0])
  expect(payloads(board, dshotCommand).at(-1)).toEqual([1, 255, 1, 0])
  expect(lastValues(board)).toEqual(Array(8).fill(1000))
})

test('a slip of hand leaves the motors as they turn', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await page.setViewportSize({ width: 390, height: 844 })
  await spin(page, board)
  const thumb = slider(page, 'Master')
  const { x, y } = (await thumb.boundingBox()) ?? { x: 0, y: 0 }
  await page.mouse.click(x + 8, y - 60, { button: 'right' })
  await page.mouse.wheel(100, -20)
  await thumb.dispatchEvent('wheel', { deltaY: -100, ctrlKey: true })
  await page.waitForTimeout(100)
  expect(outputs(board)).toEqual(turning)
})

test('a touch of a slider that stands at its stop starts no motor, at any scale', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await openTab(page, board, 'motors')
  await testSwitch(page).click()
  for (const scale of [0.5, 0.6, 0.65, 0.7, 0.8, 0.9, 1, 1.1, 1.25, 1.5]) {
    await page.evaluate((scale) => document.body.style.setProperty('--ui-scale', `${scale}`), scale)
    const thumb = slider(page, 'Motor 2')
    await thumb.hover()
    const { x, y } = await middleOf(thumb)
    await page.mouse.down()
    await page.mouse.move(x + 1, y)
    await page.mouse.up()
    await expect(thumb, `at ${scale}`).toHaveAttribute('aria-valuenow', '1000')
  }
  const sent = payloads(board, setMotor).flatMap((payload) => words(Uint8Array.from(payload)))
  expect(sent.filter((value) => value > 1000)).toEqual([])
})

test('all motors of an octocopter are within reach while they turn', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  board.settings.read(42)[0] = 11 // Octo X8
  board.settings.read(131)[6] = 8
  board.settings.read(104).set(
    Array(8)
      .fill([1000 & 255, 1000 >> 8])
      .flat(),
  )
  await openTab(page, board, 'motors')
  await testSwitch(page).click()
  const [master, last] = [slider(page, 'Master'), slider(page, 'Motor 8')]
  await master.hover()
  await expect(master).toBeInViewport({ ratio: 1 })
  await page.mouse.wheel(300, 0)
  const placeOf = async (thumb: typeof last) => (await thumb.boundingBox())?.x ?? 0
  await expect.poll(async () => (await placeOf(master)) - (await placeOf(last))).toBeGreaterThan(30)
  await expect(master).toBeInViewport({ ratio: 1 })
})

const ends: Record<string, (page: Page, board: Board) => Promise<unknown>> = {
  'the stop button': (page) => page.getByRole('button', { name: 'Stop motors' }).click(),
  'a changed setting': (page) => page.getByRole('switch', { name: /Bidirectional/ }).click(),
  'a save': async (page, board) => {
    board.faults.silent = { codes: [setMotor], after: 1, times: 3 }
    const dialogs = await storeOf(page, 'dialog')
    await dialogs.evaluate(({ close }) => close())
    await page.getByRole('switch', { name: /Bidirectional/ }).click()
    await page.getByRole('button', { name: 'Cancel' }).click()
    await saveButton(page).click()
    await board.waitFor(68)
  },
  Disconnect: (page) => mainButton(page).click(),
  'the command line': (page) => page.getByRole('button', { name: 'CLI', exact: true }).click(),
  'a reload': (page) => page.reload(),
  'the end of the page': (page) => page.close({ runBeforeUnload: true }),
  'another application on a phone': (page) =>
    page.evaluate(() => {
      Object.defineProperty(document, 'hidden', { value: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }),
  'a dialog of the application': async (page) => {
    const dialogs = await storeOf(page, 'dialog')
    await dialogs.evaluate(({ open }) => open('RebootDialog'))
  },
  'the options': (page) =>
    storeOf(page, 'navigation').then((store) =>
      store.evaluate((navigation) => void (navigation.optionsDialogOpen = true)),
    ),
  'a board that arms': async (page, board) => {
    board.settings.read(150)[6] = 1
    await expect(slider(page, 'Master')).toHaveAttribute('data-disabled')
    await page.mouse.wheel(0, -100)
  },
}
for (const [end, act] of Object.entries(ends)) {
  test(`the motors stop after ${end}`, async ({ page, makeBoard }) => {
    const board = await makeBoard()
    await spin(page, board)
    await act(page, board)
    await expect.poll(() => outputs(board)).toEqual(still)
    expect(lastValues(board)).toEqual(Array(8).fill(1000))
  })
}

test('the motors stop after a reload over Bluetooth, where each write takes its time', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await page.addInitScript(scriptedBluetooth, { url: board.url, writeMs: 60 })
  await startApp(page, { rememberLastTab: true, lastTab: 'tab_motors' })
  await openDeviceMenu(page)
  await page.getByRole('menuitem', { name: /Bluetooth device/ }).click()
  await mainButton(page).click()
  await startTest(page, board)
  await page.reload()
  await expect.poll(() => outputs(board)).toEqual(still)
})

test('the motors stop before the code of the next tab has come', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await spin(page, board)
  await page.route(/ConfigurationTab.*\.js/, () => {})
  await page.getByRole('button', { name: 'Configuration', exact: true }).click()
  await expect.poll(() => outputs(board)).toEqual(still)
  await expect(testSwitch(page)).toBeDisabled()
})

test('the screen shows what turns until a stop has got through', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await spin(page, board)
  board.faults.silent = { codes: [setMotor] }
  await page.keyboard.press('x')
  await expect(testSwitch(page)).not.toBeChecked()
  await page.waitForTimeout(500)
  await expect(page.getByRole('meter', { name: 'Motor 1' })).toHaveText('1300')
  board.faults.silent = {}
  await page.waitForTimeout(3000)
  expect(outputs(board)).toEqual(turning)
  board.faults.silent = undefined
  await expect.poll(() => outputs(board)).toEqual(still)
  await expect(page.getByRole('meter', { name: 'Motor 1' })).toHaveText('1000')
})

test('a board that falls silent is still told to stop before its link closes', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await spin(page, board)
  board.faults.silent = {}
  await expect(page.getByRole('dialog', { name: 'Connection lost' })).toBeVisible({
    timeout: 15_000,
  })
  expect(lastValues(board)).toEqual(Array(8).fill(1000))
})

for (const cliOnlyMode of [false, true]) {
  test(`a board whose link was lost stops when it is back${cliOnlyMode ? ', in CLI-only mode, too' : ''}`, async ({
    page,
    makeBoard,
  }) => {
    const board = await makeBoard()
    await spin(page, board)
    board.faults.cut = { codes: [104], where: 'before', times: 1 }
    await expect(page.locator('.tab-landing')).toBeVisible()
    expect(outputs(board)).toEqual(turning)

    // Meanwhile somebody has switched 3D on: what was "stop" is full reverse now.
    const features = board.settings.read(36)
    features[1] = (features[1] ?? 0) | 0x10
    board.requests.length = 0
    await page.evaluate((value) => localStorage.setItem('cliOnlyMode', String(value)), cliOnlyMode)
    await page.goto(`?connect=${board.url}`)
    await expect.poll(() => outputs(board)).toEqual(Array(5).fill(1500))

    // Tabs of a board are offered once its motors stand.
    const commandLine = page.getByRole('button', { name: 'CLI', exact: true })
    await expect(commandLine).toBeVisible()
    // A board that is left in its command line restarts, and its motors with it.
    if (cliOnlyMode) return

    board.requests.length = 0
    await page.goto(`?connect=${board.url}`)
    await expect(commandLine).toBeVisible()
    expect(codesOf(board)).not.toContain(setMotor)
  })
}

test('a command that was not just a question keeps the motors off until the board has restarted', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await openTab(page, board, 'motors', { autoConnect: true })
  await expect(testSwitch(page)).toBeEnabled()
  const close = page.getByRole('button', { name: 'Close' })
  const commands = ['get align_mag', 'set mag_calibration = 1,2,3']
  for (const command of commands) {
    await expect(testSwitch(page)).toBeEnabled()
    await page.keyboard.press('Control+i')
    await expect(page.locator('#cli-command')).toBeFocused()
    await page.keyboard.press('Control+i')
    await page.keyboard.type(command)
    await page.keyboard.press('Enter')
    await page.keyboard.press('Enter')
    await expect(page.locator('#cli-response')).toHaveValue(/^\n(align_mag|mag_calibration) = /)
    await close.click()
  }
  expect(board.commands).toEqual(commands)
  await expect(page.getByText('since the last reboot')).toBeVisible()
  await expect(testSwitch(page)).toBeDisabled()
  await saveButton(page).click()
  await board.waitFor(68)
  await expect(testSwitch(page)).toBeEnabled({ timeout: 15_000 })
})

test('a tab that is left at once tells the motors nothing', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  const features = board.settings.read(36)
  features[1] = (features[1] ?? 0) | 0x10
  await startApp(page, {}, `?connect=${board.url}`)
  await page.getByRole('button', { name: 'Motors', exact: true }).click()
  await page.getByRole('button', { name: 'Configuration', exact: true }).click()
  await page.getByRole('button', { name: 'Motors', exact: true }).click()
  await expect(testSwitch(page)).toBeVisible()
  await mainButton(page).click()
  await expect(page.locator('.tab-landing')).toBeVisible()
  expect(codesOf(board)).not.toContain(setMotor)
})

test('motors turn only by settings that the board runs with', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTab(page, board, 'motors', { autoConnect: true })
  await choose(page, 'ESC protocol', 'DSHOT600')
  await testSwitch(page).click()
  await expect(page.getByRole('dialog')).toContainText('not saved')
  await page.getByRole('button', { name: 'OK' }).click()
  await expect(testSwitch(page)).not.toBeChecked()
  await choose(page, 'ESC protocol', 'DSHOT300')
  await expect(saveButton(page)).toBeDisabled()
  await testSwitch(page).click()
  await expect(testSwitch(page)).toBeChecked()

  await choose(page, 'ESC protocol', 'DSHOT600')
  await expect(testSwitch(page)).not.toBeChecked()
  await saveButton(page).click()
  await expect(page.getByRole('dialog')).toContainText('Rebooting')
  await expect(page.getByRole('dialog')).toHaveCount(0, { timeout: 15_000 })
  await expect(page.getByRole('combobox', { name: 'ESC protocol' })).toHaveText('DSHOT600')
  await expect(testSwitch(page)).toBeEnabled()
})

test.describe('a save that breaks off', () => {
  test.use({ expectedErrors: [/Save failed/] })
  test('keeps the motors off until the board has restarted', async ({ page, makeBoard }) => {
    const board = await makeBoard({ faults: { silent: { codes: [222] } } })
    await openTab(page, board, 'motors', { autoConnect: true })
    await page.getByRole('switch', { name: /3D mode/ }).click()
    await saveButton(page).click()
    await expect(page.getByText('since the last reboot')).toBeVisible({ timeout: 10_000 })
    board.faults.silent = undefined
    board.requests.length = 0
    await page.getByRole('button', { name: 'Configuration', exact: true }).click()
    await page.getByRole('button', { name: 'Motors', exact: true }).click()
    await expect(page.getByText('since the last reboot')).toBeVisible()
    await expect(testSwitch(page)).toBeDisabled()
    await expect(page.getByRole('button', { name: 'Motor direction' })).toBeDisabled()
    await saveButton(page).click()
    await board.waitFor(68)
    expect(codesOf(board)).not.toContain(setMotor)
    await expect(page.getByRole('dialog')).toHaveCount(0, { timeout: 15_000 })
    await expect(testSwitch(page)).toBeEnabled()
  })
})

for (const answer of ['comes', 'is lost with the link'] as const) {
  test.describe('3D motors', () => {
    test.use({ expectedErrors: [/Save failed/] })
    test(`hear no stop that runs them in reverse after "Erase Settings", whose answer ${answer}`, async ({
      page,
      makeBoard,
    }) => {
      const board = await makeBoard()
      const features = board.settings.read(36)
      features[1] = (features[1] ?? 0) | 0x10
      board.settings.save()
      board.plugIn()
      const speeds = new Set<number>()
      board.on('request', () => motorSpeeds(board).forEach((speed) => speeds.add(speed)))
      await startApp(page, { expertMode: true, autoConnect: true }, `?connect=${board.url}`)
      if (answer !== 'comes') board.faults.cut = { codes: [208], where: 'before', times: 1 }
      await page.getByRole('button', { name: 'Erase Settings' }).click()
      await page.getByRole('dialog').getByRole('button', { name: 'Erase' }).click()
      await board.waitFor(answer === 'comes' ? 68 : 208)
      if (answer !== 'comes') {
        await expectDisconnected(page)
        await mainButton(page).click()
      }
      await page.getByRole('button', { name: 'Motors', exact: true }).click()
      await page.getByRole('switch', { name: /3D mode/ }).click()
      await saveButton(page).click()
      await board.waitFor(68)
      expect([...speeds].filter((speed) => speed !== 0)).toEqual([])
    })
  })
}

/** Opens one of the tools, and agrees to it. */
async function openTool(page: Page, board: Board, tool: string, start: string) {
  await openTab(page, board, 'motors', { autoConnect: true })
  await startTool(page, tool, start)
}
async function startTool(page: Page, tool: string, start: string) {
  await page.getByRole('button', { name: tool }).click()
  const consent = page.getByRole('switch', { name: 'All propellers are off' })
  // The second click must not land on a button that has come to its place.
  await consent.dblclick()
  await expect(consent).not.toBeChecked()
  await consent.click()
  await page.getByRole('button', { name: start, exact: true }).click()
}

test('the wizard reverses a motor, even when it is stopped at once', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await openTool(page, board, 'Motor direction', 'Wizard')
  await page.getByRole('button', { name: 'Spin all motors' }).click()
  await expect.poll(() => outputs(board).slice(0, 4)).toEqual([1055, 1055, 1055, 1055])
  // In one breath: between two presses, a busy machine would end the reversal first.
  const three = await page.getByRole('button', { name: '3', exact: true }).elementHandle()
  await page
    .getByRole('button', { name: 'Stop motors' })
    .last()
    .evaluate((stop, three) => {
      for (const button of [three, stop]) (button as HTMLElement).click()
    }, three)
  await expect
    .poll(() => payloads(board, dshotCommand))
    .toEqual([
      [1, 255, 2, 7, 12],
      [1, 2, 2, 8, 12],
    ])
  const orders = board.requests.filter(({ code }) => [setMotor, dshotCommand].includes(code))
  const [stop, reverse] = orders.slice(-2)
  expect(words(stop?.payload ?? new Uint8Array())).toEqual([1000, 1000, 1000, 1000])
  expect((reverse?.time ?? 0) - (stop?.time ?? 0)).toBeGreaterThan(390)
})

test('a key stops the motors of the wizard, and does nothing else', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTool(page, board, 'Motor direction', 'Wizard')
  const spin = page.getByRole('button', { name: 'Spin all motors' })
  const three = page.getByRole('button', { name: '3', exact: true })
  for (const key of ['Space', 'Enter', 'x']) {
    await spin.focus()
    // The key that starts them may be held for a while.
    await page.keyboard.down('Enter')
    await page.keyboard.down('Enter')
    await page.keyboard.up('Enter')
    await expect.poll(() => outputs(board).slice(0, 4)).toEqual([1055, 1055, 1055, 1055])
    await three.focus()
    await page.keyboard.press(key)
    await expect.poll(() => outputs(board).slice(0, 4)).toEqual([1000, 1000, 1000, 1000])
    await expect(three).toHaveAttribute('aria-pressed', 'false')
  }
  expect(payloads(board, dshotCommand)).toEqual(Array(3).fill([1, 255, 2, 7, 12]))
})

const pageEnds = ['a reload', 'another application on a phone', 'a dialog of the application']
for (const end of pageEnds) {
  test(`the motors of the wizard stop after ${end}`, async ({ page, makeBoard }) => {
    const board = await makeBoard()
    await openTool(page, board, 'Motor direction', 'Wizard')
    await page.getByRole('button', { name: 'Spin all motors' }).click()
    await expect.poll(() => outputs(board).slice(0, 4)).toEqual([1055, 1055, 1055, 1055])
    await ends[end]?.(page, board)
    await expect.poll(() => outputs(board).slice(0, 4)).toEqual([1000, 1000, 1000, 1000])
  })
}

test('the motors of the wizard stop when the browser says only that the page goes', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await page.addInitScript(() => {
    for (const event of ['beforeunload', 'visibilitychange'])
      addEventListener(event, (news) => news.stopImmediatePropagation(), { capture: true })
  })
  // This link is closed as the page goes.
  await page.addInitScript(scriptedSerial, { url: board.url })
  await startApp(page, { rememberLastTab: true, lastTab: 'tab_motors' })
  await mainButton(page).click()
  await startTool(page, 'Motor direction', 'Wizard')
  await page.getByRole('button', { name: 'Spin all motors' }).click()
  await expect.poll(() => outputs(board).slice(0, 4)).toEqual([1055, 1055, 1055, 1055])
  await page.reload()
  await expect.poll(() => outputs(board).slice(0, 4)).toEqual([1000, 1000, 1000, 1000])
})

test('a finger that slides off a button stops its motor', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTool(page, board, 'Motor direction', 'One by one')
  const button = await page.getByRole('button', { name: '2', exact: true }).boundingBox()
  if (!button) throw new Error('The button does not show')
  const { x, y } = { x: button.x + 10, y: button.y + 10 }
  const session = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove', x: number) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x, y }] })
  await touch('touchStart', x)
  await expect.poll(() => outputs(board)).toEqual([1000, 1055, 1000, 1000, 0])
  await touch('touchMove', x + 300)
  await expect.poll(() => outputs(board)).toEqual([1000, 1000, 1000, 1000, 0])
})

test('a motor turns only while its button is held', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTool(page, board, 'Motor direction', 'One by one')
  const two = page.getByRole('button', { name: '2', exact: true })
  const leaves = [
    () => page.mouse.up(),
    () => page.mouse.move(5, 5),
    () => page.evaluate(() => void dispatchEvent(new Event('blur'))),
  ]
  const place = await two.boundingBox()
  for (const leave of leaves) {
    await two.hover()
    await page.mouse.down()
    await expect.poll(() => outputs(board)).toEqual([1000, 1055, 1000, 1000, 0])
    await leave()
    await expect.poll(() => outputs(board)).toEqual([1000, 1000, 1000, 1000, 0])
    await page.mouse.up()
    expect(await two.boundingBox()).toEqual(place)
  }
  await two.focus()
  await page.keyboard.down('Space')
  await page.keyboard.down('Space')
  await expect.poll(() => outputs(board)).toEqual([1000, 1055, 1000, 1000, 0])
  await page.keyboard.press('x')
  await expect.poll(() => outputs(board)).toEqual([1000, 1000, 1000, 1000, 0])
  await page.keyboard.up('Space')
  await two.hover()
  await page.mouse.down()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect.poll(() => outputs(board)).toEqual([1000, 1000, 1000, 1000, 0])
})

test('motor outputs are put in order by clicks', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTool(page, board, 'Motor order', 'Start')
  const drawing = page.getByRole('dialog').locator('canvas')
  const place = async (x: number, y: number) => {
    const { width = 0 } = (await drawing.boundingBox()) ?? {}
    await drawing.click({ position: { x: width * (0.5 + x), y: width * (0.5 + y) } })
  }
  await expect.poll(() => outputs(board)).toEqual([1055, 1000, 1000, 1000, 0])
  await page.keyboard.press('k')
  await expect.poll(() => outputs(board)).toEqual([1000, 1000, 1000, 1000, 0])
  await page.getByRole('switch', { name: 'All propellers are off' }).click()
  await page.getByRole('button', { name: 'Start', exact: true }).click()

  const a = 0.28
  await place(-a, a)
  await expect.poll(() => outputs(board)).toEqual([1000, 1055, 1000, 1000, 0])
  await place(a, a)
  await place(-a, -a)
  await place(a, -a)
  // Motor 1 was seen at the third place.
  await drawing.hover({ position: { x: 100, y: 290 } })
  await page.mouse.down()
  await expect.poll(() => outputs(board)).toEqual([1055, 1000, 1000, 1000, 0])
  await page.mouse.up()

  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await board.waitFor(68)
  // The board had 1, 0, 3, 2.
  expect([...(board.settings.stored[12289] ?? [])]).toEqual([4, 0, 2, 1, 3])
  await expect(page.getByRole('dialog')).toContainText('Rebooting')
})
