/*
 * Checks the Rates and Filters parts of the PID tuning tab against a board made for each test.
 * `openSubtab` brings a test to its part, `rates` reads the fields as one line of text, and `save`
 * waits for the board before stored bytes are compared. For the curves, `isDrawn` turns a stick
 * position and a rate into a pixel of a canvas layer, while `moveSticks` replaces the board's live
 * stick reply that the page keeps asking for.
 */
import type { Page } from '@playwright/test'
import type { startBoard } from '../board/startBoard'
import { choose, codesOf, expect, openTab, test } from './boards'

type Board = Awaited<ReturnType<typeof startBoard>>

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const subtab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true })
const field = (page: Page, name: string) => page.getByRole('spinbutton', { name, exact: true })

async function openSubtab(page: Page, board: Board, name: string, settings = {}) {
  await openTab(page, board, 'pid_tuning', settings)
  await subtab(page, name).click()
}
/**
 * Message 250 must have arrived before a test reads stored bytes; the disabled button then shows
 * that the page holds no more changes.
 */
async function save(page: Page, board: Board) {
  await button(page, 'Save').click()
  await board.waitFor(250)
  await expect(button(page, 'Save')).toBeDisabled()
}

/** The rates of all axes, as a pilot reads them. */
const rates = (page: Page) =>
  page
    .getByRole('spinbutton', { name: /^(Roll|Pitch|Yaw) / })
    .evaluateAll((fields) => fields.map((field) => (field as HTMLInputElement).value).join(' '))

/** Whether something is drawn on a layer of the curves where this stick commands this rate. */
const isDrawn = (page: Page, layer: number, stick: number, rate: number, highest: number) =>
  page
    .locator('.tab-pid_tuning canvas')
    .nth(layer)
    .evaluate(
      (canvas: HTMLCanvasElement, [x, y]) =>
        (canvas.getContext('2d')?.getImageData(x, y, 1, 1).data[3] ?? 0) > 0,
      [stick - 1000, Math.round(500 - (500 * rate) / highest)] as const,
    )

/** Moves roll, pitch, yaw and throttle. */
const moveSticks = (board: Board, ...sticks: number[]) =>
  (board.settings.live[105] = new Uint8Array(Uint16Array.from(sticks).buffer))

test('a pilot tries another rates type, and the curves follow his sticks', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await openSubtab(page, board, 'Rates')
  // Three fields for each axis, roll first, then pitch and yaw.
  const before = '70 670 0.11 90 680 0.13 80 660 0.14'
  expect(await rates(page)).toBe(before)

  await choose(page, 'Rates type', 'Dravolinex')
  // Cancelling must undo the choice of type as well as leave the values alone, so Save has nothing
  // to offer.
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()
  await expect(page.getByRole('combobox', { name: 'Rates type' })).toHaveText('Actual')
  expect(await rates(page)).toBe(before)
  await expect(button(page, 'Save')).toBeDisabled()

  await choose(page, 'Rates type', 'Dravolinex')
  await page.getByRole('dialog').getByRole('button', { name: 'Change' }).click()
  // One for each axis, as all three get the same starting values on a change of type.
  await expect(page.getByText('200 - 667')).toHaveCount(3)
  // While the dialog goes, nothing behind it has a role.
  await expect(page.getByRole('dialog')).toHaveCount(0)
  expect(await rates(page)).toBe('1.00 0.70 0.00 1.00 0.70 0.00 1.00 0.70 0.00')
  // What the board's deadbands of 3 and 5 leave of a quarter of the way.
  await expect.poll(() => isDrawn(page, 0, 1750, 152.4, 800)).toBe(true)
  // Stick 1750 is pixel column 750. A rate of 152.4 out of 800 is at row 500 − 95.25, rounded to
  // 405, and 240 is at row 350. The empty pixel there shows that the first check met a curve and
  // not a filled area.
  expect(await isDrawn(page, 0, 1750, 240, 800)).toBe(false)

  const model = page.locator('.tab-pid_tuning canvas').last()
  // Taken before the sticks move, as the picture to compare with later.
  const atRest = await model.screenshot()
  // The second layer has nothing at this point until live sticks arrive, though the curve below it
  // already passes there.
  expect(await isDrawn(page, 1, 1750, 152.4, 800)).toBe(false)
  // The board sends two bytes for each stick, low byte first on the usual machines: 1750 becomes
  // 214 and 6.
  moveSticks(board, 1750, 1300, 1900, 1400)
  await expect.poll(() => isDrawn(page, 1, 1750, 152.4, 800)).toBe(true)
  // A stick below the middle gives a negative rate, drawn in the lower half: column 300, row 569.
  expect(await isDrawn(page, 1, 1300, -109.7, 800)).toBe(true)
  expect(await isDrawn(page, 1, 1900, 361.6, 800)).toBe(true)
  await expect.poll(async () => (await model.screenshot()).equals(atRest)).toBe(false)

  await subtab(page, 'Filters').click()
  await expect(page.getByText('Gyro lowpass 1', { exact: true })).toBeVisible()
  // Lets requests already under way finish, so that they do not land in the list after it is
  // emptied.
  await page.waitForTimeout(150)
  // Empties the list in place. Half a second without message 105 then shows that sticks are no
  // longer asked for once the curves are out of sight.
  board.requests.length = 0
  await page.waitForTimeout(500)
  expect(codesOf(board)).not.toContain(105)
})

test('rates are shown as the board keeps them', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openSubtab(page, board, 'Rates')
  const fastest = field(page, 'Roll Max rate')
  await fastest.fill('675')
  await fastest.blur()
  // The board keeps this rate in steps of 10, so 675 cannot stay and goes up to 680.
  await expect(fastest).toHaveValue('680')
  await field(page, 'Yaw Max rate').fill('1800')
  await expect(page.getByText('turns faster than')).toHaveCount(0)
  // The warning starts above 1800, so the first value a step higher brings it.
  await field(page, 'Yaw Max rate').fill('1810')
  await expect(page.getByText('turns faster than')).toBeVisible()
  await field(page, 'Throttle hover').fill('0.42')
  await save(page, board)
  const stored = board.settings.stored[111]
  // Rates are stored as tenths and the hover point in hundredths: 680 is 68, 1810 is 181 and 0.42
  // is 42.
  expect([stored?.[2], stored?.[4], stored?.at(-1)]).toEqual([68, 181, 42])
})

test('a filter comes back as it was, until the pilot has looked elsewhere', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await openSubtab(page, board, 'Filters')
  const notch = page.getByRole('switch', { name: 'Gyro notch 1' })
  // Takes whichever field of this name comes first at each use, so the value it shows can change
  // with the switch above.
  const centre = field(page, 'Center frequency').first()
  await expect(centre).toHaveValue('402')
  await notch.click()
  await expect(centre).toHaveValue('205')
  await notch.click()
  await expect(centre).toHaveValue('402')
  // Switching there and back has restored the old 402, so nothing is left to save.
  await expect(button(page, 'Save')).toBeDisabled()

  await notch.click()
  await subtab(page, 'Rates').click()
  await subtab(page, 'Filters').click()
  await notch.click()
  // Going to another part and back has dropped the remembered 402, and the switch now brings 400.
  await expect(centre).toHaveValue('400')
  await save(page, board)
  // Two numbers of two bytes, low byte first: 144 + 256 is 400, and 44 + 256 is 300.
  expect(board.settings.stored[92]?.slice(5, 9)).toEqual(Uint8Array.of(144, 1, 44, 1))
})

test('the filter sliders move all lowpasses, for a beginner within limits', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard()
  await openSubtab(page, board, 'Filters')
  const slider = page.getByRole('slider', { name: 'Gyro filters' })
  const lowest = field(page, 'Lowest cutoff').first()
  // While the slider sets the cutoffs, their fields cannot be edited.
  await expect(lowest).toBeDisabled()
  await slider.press('End')
  await expect(page.getByText('1.50')).toBeVisible()
  await expect(lowest).toHaveValue('375')
  // The slider itself has stopped at the limit, not just the text beside it.
  await expect(slider).toHaveAttribute('aria-valuenow', '1.5')

  await page.getByRole('switch', { name: 'Gyro filters' }).click()
  await expect(slider).toBeDisabled()
  await lowest.fill('222')
  await save(page, board)
  // With the slider off, the typed cutoff is stored as it is, low byte first.
  expect(board.settings.stored[92]?.slice(29, 31)).toEqual(Uint8Array.of(222, 0))
})

test('an older board has the rates and filters that it knows', async ({ page, makeBoard }) => {
  const board = await makeBoard({ api: '1.46' })
  await openSubtab(page, board, 'Rates')
  // Waits for a field this board does have. Counting none of the other would also succeed on a
  // page not yet loaded.
  await expect(field(page, 'Throttle mid')).toBeVisible()
  await expect(field(page, 'Throttle hover')).toHaveCount(0)
  await subtab(page, 'Filters').click()
  await expect(field(page, 'Harmonics')).toHaveValue('3')
  await expect(field(page, 'Harmonic 1')).toHaveCount(0)
})
