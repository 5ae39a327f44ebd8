/*
 * Checks that the sensors tab writes what the pilot changed and leaves the rest alone, and that
 * its warnings, graphs and calibrations follow what the board reports. The tests prepare a board
 * by changing the bytes that board.settings.read returns, which are the board's own, before the
 * tab loads them. Then they act on the page, wait for the code that ends the action, and compare
 * what is stored with an earlier copy or with bytes worked out by hand.
 */
import { eulerToMatrix } from '../../src/components/tabs/sensors/magnetometer/matrix'
import {
  choose,
  codesOf,
  expect,
  expectDisconnected,
  logLines,
  openDeviceMenu,
  openTab,
} from './boards'
import { mainButton, startApp, test } from './boards'

const save = { name: 'Save and Reboot' }

test('the demo board gets the declination of its place', async ({ page }) => {
  await startApp(page, { expertMode: true, showVirtualMode: true })
  await openDeviceMenu(page)
  await page.getByRole('menuitem', { name: 'Virtual Mode' }).click()
  await page.getByRole('dialog').getByRole('combobox').click()
  await page.getByRole('option', { name: 'MSP: 1.48' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Connect' }).click()
  await page.getByRole('button', { name: 'Sensors', exact: true }).click()
  await expect(page.getByText('The declination where you are')).toBeVisible()
  // Accepts 4 to 7.9 with at most one decimal: 5 and 6.3 pass, 8 and 6.25 do not.
  await expect(page.getByLabel('Magnetic declination')).toHaveValue(/^[4-7](\.\d)?$/)
  // Nothing was typed, yet the button is enabled: the declination filled in for the place counts
  // as an unsaved change.
  await expect(page.getByRole('button', save)).toBeEnabled()
})

test('sensors are switched, and all other settings stay', async ({ page, makeBoard }) => {
  const board = await makeBoard({ bootMs: 300 })
  // Of the eight gyros that the firmware could have, all are on but the second.
  board.settings.read(126)[4] = 0b11111101
  await openTab(page, board, 'sensors', { autoConnect: true })
  const compass = page.getByRole('switch', { name: /^Magnetometer/ })
  const gyro = page.getByRole('switch', { name: /^Gyro 1/ })
  await expect(compass).toBeChecked()
  await compass.click()
  await expect(page.getByRole('button', save)).toBeEnabled()
  await compass.click()
  // The same chip again, not just any.
  await expect(page.getByRole('button', save)).toBeDisabled()

  // Bits 2 to 7 are still set in the mask, yet the switch refuses to go off. Gyros that the board
  // does not list must not count as the one that remains.
  await gyro.click()
  await expect(gyro).toBeChecked()
  expect((await logLines(page)).at(-1)).toContain('At least one gyro')

  const codes = [38, 96, 126, 133, 240]
  // Copies, because the save writes to the board. The order of codes is also the order of the
  // names taken apart below.
  const before = codes.map((code) => [...board.settings.read(code)])
  await page.getByLabel('Accelerometer roll trim').fill('-12')
  await page.getByRole('button', save).click()
  await board.waitFor(68)
  const [alignment, hardware, chips, declination, trims] = codes.map((code) => [
    ...(board.settings.stored[code] ?? []),
  ])
  expect([alignment, hardware, chips, declination]).toEqual(before.slice(0, 4))
  // The first two bytes belong to the other trim and stay. -12 as a 16-bit number is 65524, or 255
  // * 256 + 244, stored low byte first.
  expect(trims).toEqual([...(before[4] ?? []).slice(0, 2), 244, 255])
  await expect(page.getByLabel('Accelerometer roll trim')).toHaveValue('-12')
})

test('older firmware is offered no angles that it would never get', async ({ page, makeBoard }) => {
  // compass is declared further down, which works because the tests run after the whole module has
  // been evaluated.
  const board = await makeBoard({ api: '1.46', compass })
  await openTab(page, board, 'sensors')
  await expect(page.getByLabel('Magnetometer alignment')).toHaveText('Custom')
  await choose(page, 'Gyro 1 alignment', 'Custom')
  // One notice for the magnetometer, which is Custom from the start, and one for the gyro just set
  // to it.
  await expect(page.getByText('you set the angles in the command line')).toHaveCount(2)
  const expected = [...board.settings.read(126)]
  await page.getByRole('button', save).click()
  await board.waitFor(68)
  // Custom is kept as 9. Every other byte has to come back as it was read.
  expected[5] = 9
  expect([...(board.settings.stored[126] ?? [])]).toEqual(expected)
})

test('the accelerometer is calibrated once the board says so', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  const info = board.settings.read(4)
  // Counted from the end, because this reply contains the board's name and its length varies with
  // it.
  info[info.length - 4] = 1
  // It takes the request, and stays as it is.
  board.settings.live[205] = new Uint8Array()
  await openTab(page, board, 'sensors')
  const calibrate = page.getByRole('button', { name: 'Calibrate', exact: true })
  const warning = page.getByText('Accelerometer has not been calibrated')
  const finished = async () =>
    (await logLines(page)).filter((line) => line === 'Accelerometer calibration finished').length
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click()
  await expect(warning).toBeVisible()
  await expect(page.getByRole('button', { name: 'Find by gestures' })).toBeDisabled()
  await calibrate.click()
  await board.waitFor(205)
  const attitudes = () => codesOf(board).filter((code) => code === 108).length
  // Lets requests already on their way arrive before counting. After that, a whole second without
  // another 108 shows that the attitude is not asked for during the calibration.
  await page.waitForTimeout(200)
  const asked = attitudes()
  await page.waitForTimeout(1000)
  expect(attitudes()).toBe(asked)
  await expect(calibrate).toBeEnabled()
  await expect(warning).toBeVisible()
  // The board took the request but its flag has not changed, so the page must not report success.
  expect(await finished()).toBe(0)

  // Gives code 205 back to the simulated board, which now really calibrates and clears its flag.
  delete board.settings.live[205]
  await calibrate.click()
  await expect(warning).toBeHidden()
  await expect.poll(finished).toBe(1)
})

test('live graphs are remembered, and end with the link', async ({ page, makeBoard }) => {
  const board = await makeBoard({ gps: true })
  await openTab(page, board, 'sensors')
  const show = page.getByRole('button', { name: 'Show Live Sensor Data' })
  await show.click()
  const graphs = page
    .locator('.tab-sensors')
    .getByRole('img', { name: /^(Gyroscope|Accelerometer|Altitude)$/ })
  await expect(graphs).toHaveCount(3)
  await page.getByRole('switch', { name: 'Accelerometer', exact: true }).last().click()
  await page.getByRole('switch', { name: 'Debug' }).click()
  // Debug is not among the names that graphs matches, so three less the accelerometer makes two.
  await expect(graphs).toHaveCount(2)
  await page.getByRole('combobox', { name: 'Gyroscope: Scale' }).click()
  await page.getByRole('option', { name: '100', exact: true }).click()
  await page.getByRole('button', { name: 'Stop live data' }).click()
  await show.click()
  await expect(graphs).toHaveCount(2)
  await expect(page.getByRole('combobox', { name: 'Gyroscope: Scale' })).toHaveText('100')
  board.unplug()
  await expectDisconnected(page)
  await expect(mainButton(page)).toBeEnabled()
})

test('a barometer that comes later has no altimeter yet, and is not asked for it', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  const status = board.settings.read(150)
  const [barometer, activeSensorsAt] = [2, 4]
  // Clears the barometer's bit in the board's own status and leaves the other sensors: 0b0111
  // becomes 0b0101.
  status[activeSensorsAt] = (status[activeSensorsAt] ?? 0) & ~barometer
  await openTab(page, board, 'sensors')
  // The tab must already be reading the attitude without a barometer before one appears, or this
  // would test an ordinary start.
  await board.waitFor(108)
  status[activeSensorsAt] |= barometer
  // Time enough for a wrong request for 109 to show up. Reopening the tab below is what brings the
  // altimeter.
  await page.waitForTimeout(1500)
  await expect(page.locator('#altimeter')).toHaveCount(0)
  expect(codesOf(board)).not.toContain(109)
  await page.getByRole('button', { name: 'Setup', exact: true }).click()
  await page.getByRole('button', { name: 'Sensors', exact: true }).click()
  await board.waitFor(109)
  await expect(page.locator('#altimeter')).toBeVisible()
})

const compass = {
  mounting: eulerToMatrix(0, 0, 0),
  hardIron: { x: 100, y: -50, z: 20 },
  softIron: { x: 1, y: 1, z: 1 },
  inclination: 60,
  strength: 500,
}

test('compass offsets for another alignment are only saved with it', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard({ compass })
  await openTab(page, board, 'sensors')
  const saveAlone = page.getByRole('button', { name: 'Save offsets' })
  await page.getByLabel('X', { exact: true }).fill('5')
  await expect(saveAlone).toBeEnabled()
  await choose(page, 'Magnetometer alignment', 'CW 180°')
  // The offset alone could be saved a moment ago. Now it would reach the board without the
  // alignment that it belongs to.
  await expect(saveAlone).toBeDisabled()
  await page.getByRole('button', save).click()
  await board.waitFor(68)
  const { stored } = board.settings
  expect(stored[126]?.[2]).toBe(3)
  // 5 as typed, then -40 (65496, or 255 * 256 + 216) and 7, which the board already had. Low bytes
  // come first.
  expect([...(stored.mag_calibration ?? [])]).toEqual([5, 0, 216, 255, 7, 0])
})

test('who has left a quick calibration chooses between the offsets', async ({
  page,
  makeBoard,
}) => {
  // The board needs four seconds, so it finishes after the page has gone and stores new offsets by
  // itself.
  const board = await makeBoard({ compass, compassMs: 4000 })
  const before = [...board.settings.read('mag_calibration')]
  const stored = () => [...(board.settings.stored.mag_calibration ?? [])]
  await openTab(page, board, 'sensors')
  await page.getByRole('button', { name: 'Other ways to calibrate' }).click()
  await page.getByRole('menuitem', { name: 'Quick calibration' }).click()
  await board.waitFor(206)
  // The page that read the old offsets ends here. To offer them again, the application has to have
  // kept them outside the page.
  await page.goto('about:blank')
  await expect.poll(stored).not.toEqual(before)

  // Half a minute later.
  await page.clock.install({ time: Date.now() + 30_000 })
  await openTab(page, board, 'sensors')
  await expect(page.getByRole('button', { name: /^Keep/ })).toBeVisible()
  expect(stored()).not.toEqual(before)
  await page.getByRole('button', { name: /^Restore .*12, -40, 7/ }).click()
  await expect.poll(stored).toEqual(before)
})
