/*
 * Moves a simulated craft by replacing the board's attitude function, and checks what the page
 * works out from the motion. The gesture journeys set the next attitude once the wizard has asked
 * for it, first correctly and then with the roll reversed. The compass journey turns the craft
 * through many directions in a field described by the shared compass object, and expects the
 * calibration to recover that object's mounting and offsets. Stored bytes are read after code 68,
 * when the save has gone through.
 */
import type { Page } from '@playwright/test'
import { FACE_DIRECTIONS } from '../../src/components/tabs/sensors/magnetometer/coverage'
import { eulerToMatrix } from '../../src/components/tabs/sensors/magnetometer/matrix'
import { geomagneticField } from '../../src/components/tabs/shared/geomagneticField'
import { readU16 } from '../board/bytes'
import type { Attitude } from '../board/motion'
import { expect, logLines, openTab, test } from './boards'

const still: Attitude = { roll: 0, pitch: 0, heading: 0 }
/**
 * The same place is typed into the page later, so the field that the page calculates agrees with
 * the simulated one, and the stored declination can be compared with this one.
 */
const { inclination, declination } = geomagneticField(47.37, 8.54)
const compass = {
  mounting: eulerToMatrix(180, 0, 90), // CW 90° flip
  hardIron: { x: 120, y: -60, z: 35 },
  softIron: { x: 1.1, y: 1, z: 0.95 },
  inclination,
  strength: 480,
}

test.describe('the four gestures', () => {
  type Board = Parameters<typeof openTab>[1]

  /** Makes them as the wizard asks, rolling to one side or the other. */
  async function gesture(page: Page, board: Board, side: number) {
    // Each call replaces the whole attitude: hold({ roll: 40 }) after hold({ pitch: 40 }) gives
    // roll 40 and pitch 0, since the angles not named come from still.
    const hold = (attitude: Partial<Attitude>) =>
      (board.options.attitude = () => ({ ...still, ...attitude }))
    const wizard = page.getByRole('dialog')
    hold({})
    await page.getByRole('button', { name: 'Find by gestures' }).click()
    await wizard.getByRole('button', { name: 'Start' }).click()
    // He touches the screen beside it with the craft in his hands.
    await page.mouse.click(5, 5)
    await expect(wizard).toContainText('Tip the nose down')
    hold({ pitch: 40 })
    await expect(wizard).toContainText('Bring it back to level')
    hold({})
    await expect(wizard).toContainText('Roll the right side down')
    // With side -1 the roll is -40. The wizard asks for level again in both cases, so this helper
    // serves the wrong roll too, and the verdict comes after the last gesture.
    hold({ roll: side * 40 })
    await expect(wizard).toContainText('Bring it back to level')
    hold({})
    await expect(wizard).toContainText('Turn the craft clockwise')
    // One degree every 20 ms, so a full turn takes 7.2 seconds. The craft keeps turning until the
    // wizard asks for level.
    board.options.attitude = (ms) => ({ ...still, heading: (ms / 20) % 360 })
    await expect(wizard).toContainText('Bring it back to level')
    hold({})
    return { hold, wizard }
  }

  test('show how the board is mounted', async ({ page, makeBoard }) => {
    const board = await makeBoard({
      compass,
      bootMs: 300,
      mounting: { roll: 0, pitch: 0, yaw: 90 },
    })
    // Clears the alignment in the board's own bytes before the page reads them, so the angles
    // stored at the end come from the wizard.
    board.settings.read(38).fill(0)
    await openTab(page, board, 'sensors', { autoConnect: true })
    const { hold, wizard } = await gesture(page, board, 1)
    await expect(wizard.getByRole('row', { name: 'Found' })).toHaveText('Found0°0°90°')
    hold({ pitch: 20 })
    // The board sits turned by 90°, so an uncorrected reading would mix up pitch and roll. Seeing
    // 20.0° in the pitch's place shows that the angles found are already applied. The heading is
    // left open.
    await expect(wizard.locator('dd')).toHaveText(['0.0°', '20.0°', /°/])
    hold({ roll: 30 })
    await expect(wizard.locator('dd')).toHaveText(['30.0°', '0.0°', /°/])
    await wizard.getByRole('button', { name: 'Apply and reboot' }).click()
    await board.waitFor(68)
    // Three 16-bit values, low byte first: 0, 0 and 90.
    expect([...(board.settings.stored[38] ?? [])]).toEqual([0, 0, 0, 0, 90, 0])
    // Its compass was set up while the board was thought to sit otherwise.
    const notice = page.getByText('Check the heading')
    await expect(notice).toBeVisible()
    await page.getByRole('button', { name: 'Close' }).click()
    await expect(notice).toBeHidden()
  })

  test('are refused when one goes to the wrong side', async ({ page, makeBoard }) => {
    const board = await makeBoard()
    await openTab(page, board, 'sensors')
    const { wizard } = await gesture(page, board, -1)
    await expect(wizard).toContainText('was not rolled to the right')
    await wizard.getByRole('button', { name: 'Try again' }).click()
    await expect(wizard.getByRole('button', { name: 'Start' })).toBeVisible()
  })
})

/** The craft's nose points in each of the twenty directions for a while, rolled differently each time. */
function tumbling(ms: number): Attitude {
  // A new direction every 600 ms, so all twenty take 12 seconds. The roll advances by 77° a turn:
  // -180 at turn 0, -103 at turn 1. At turn 20 the first direction returns with roll -80, so a
  // second round brings new positions.
  const turn = Math.floor(ms / 600)
  const { x, y, z } = FACE_DIRECTIONS[turn % 20] ?? { x: 1, y: 0, z: 0 }
  const degrees = (radians: number) => (radians * 180) / Math.PI
  // atan2 gives -180 to 180, and this brings it into 0 to 360: -90 becomes 270.
  const heading = (degrees(Math.atan2(y, x)) + 360) % 360
  return { roll: ((turn * 77) % 360) - 180, pitch: degrees(Math.asin(z)), heading }
}

test('the compass is calibrated while the craft is turned about', async ({ page, makeBoard }) => {
  // Triples the time limit, as two of the waits below may take 30 seconds each.
  test.slow()
  // Nobody knows where the craft is.
  await page.addInitScript(() => {
    const setting = { name: 'VITE_IP_LOCATION_URL', content: '' }
    const name = () => document.head.append(Object.assign(document.createElement('meta'), setting))
    // An init script runs before the document has a head to append to. At the first
    // readystatechange the head exists, and deferred scripts have not run yet.
    document.addEventListener('readystatechange', name, { once: true })
  })
  const board = await makeBoard({
    compass,
    // A level turn at first: it yields samples but too few directions, so Compute has to stay
    // disabled however many samples come.
    attitude: (ms) => ({ ...still, heading: (ms / 10) % 360 }),
  })
  await openTab(page, board, 'sensors')
  await page.getByRole('button', { name: 'Calibrate with guidance' }).click()
  // Drawn without the graphics chip that these machines lack.
  await page.getByRole('button', { name: 'Polar chart' }).click()
  const compute = page.getByRole('button', { name: 'Compute' })
  await expect(page.getByText(/^Samples: [4-9]\d/)).toBeVisible()
  await expect(compute).toBeDisabled()

  board.options.attitude = tumbling
  await expect(compute).toBeEnabled({ timeout: 30_000 })
  await expect(page.getByText('20 of 20 directions covered')).toBeVisible({ timeout: 30_000 })
  await compute.click()
  const question = page.getByRole('dialog', { name: 'Where are you?' })
  // Latitude 95 is out of range and the question stays open. The next answer has a space instead
  // of a comma and is sent with Enter, so both forms of input are tried.
  await question.getByRole('textbox').fill('95, 8')
  await question.getByRole('button', { name: 'Compute' }).click()
  await expect(question).toContainText('Enter latitude and longitude')
  await question.getByRole('textbox').fill('47.37 8.54')
  await question.getByRole('textbox').press('Enter')

  await expect(page.getByText('CW 90° flip', { exact: true }).last()).toBeVisible()
  const apply = page.getByRole('button', { name: 'Apply and reboot' })
  await expect(apply).toBeDisabled()
  // The other way to save would leave the calibration out.
  await page.getByLabel('Magnetic declination').fill('5')
  await expect(page.getByText('Apply the magnetometer calibration first')).toBeVisible()
  const save = page.getByRole('button', { name: 'Save and Reboot' })
  await expect(save).toBeDisabled()
  // Unless the calibration does not hold for what has been edited.
  const trim = page.getByLabel('Accelerometer roll trim')
  const before = await trim.inputValue()
  await trim.fill('12')
  await expect(page.getByText('Before you calibrate, save or undo')).toBeVisible()
  await expect(save).toBeEnabled()
  // The old value brings the block back, so the button follows the current edits and not the fact
  // that something was once edited.
  await trim.fill(before)
  await expect(save).toBeDisabled()
  await page.getByRole('checkbox', { name: /within 100 km/ }).click()
  await apply.click()
  await board.waitFor(68)
  const { stored } = board.settings
  expect(stored[126]?.[2]).toBe(6)
  // Kept in tenths of a degree. The 5 typed above would be stored as 50, so this checks that the
  // calculated declination takes its place.
  expect(readU16(stored[133] ?? [], 0)).toBe(Math.round(declination * 10))
  // Uint8Array.from makes a buffer of exactly these bytes, which are then read in pairs as signed
  // numbers.
  const offsets = new Int16Array(Uint8Array.from(stored.mag_calibration ?? []).buffer)
  // The compass's own axes are turned against the craft's, so the offsets of x 120, y -60 and z 35
  // are found as -60, 120 and -35. The samples allow an error below 4.
  for (const [i, wanted] of [-60, 120, -35].entries())
    expect(Math.abs((offsets[i] ?? 0) - wanted)).toBeLessThan(4)
  await expect.poll(() => logLines(page)).toContain('Magnetometer calibration applied')
})
