/*
 * Plays through planning a flight: editing it on the map and in the list, keeping it in the
 * browser, and exchanging it with a scripted board. The merged test offers boards and services
 * together. plan builds the settings a test begins with; openPlan starts the app without a board
 * and openTab with one, and the list is then read back through steps, items and tellPlan. Tests
 * with a board look at the commands it received, and set its faults before the click that has to
 * meet them.
 */
import { mergeTests } from '@playwright/test'
import type { Page } from '@playwright/test'
import {
  choose,
  expect,
  expectDisconnected,
  logLines,
  mainButton,
  openTab,
  test as withBoards,
} from './boards'
import { drag } from './drag'
import { startApp, test as withServices } from './services'

const test = mergeTests(withBoards, withServices)
const here = { latitude: 46.2, longitude: 6.15 }
// The browser reports the same place that waypoint uses by default.
test.use({ permissions: ['geolocation'], geolocation: here })

const items = (page: Page) => page.getByRole('listitem').filter({ hasText: 'AMSL' })
const steps = (page: Page) => page.locator('.tab-flight_plan ol > li')
/**
 * A dialog that asks for confirmation repeats the name of the button that opened it, and last()
 * takes the later one in the document. That is why Delete and Clear are pressed twice for one
 * removal.
 */
const press = (page: Page, name: string) =>
  page.getByRole('button', { name, exact: true }).last().click()
const tellPlan = async (page: Page) => (await steps(page).allTextContents()).join('\n')

/**
 * What is passed in comes last and wins over the defaults. Altitude is in feet, speed in knots and
 * duration in minutes.
 */
const waypoint = (more: Record<string, unknown>) => ({
  ...here,
  altitude: 400,
  speed: 10,
  type: 'flyover',
  duration: 0,
  pattern: 'orbit',
  ...more,
})
/**
 * Numbers the waypoints by their position: plan({}, { latitude: 46.21 }) gives wp0 with order 0 at
 * 46.2, and wp1 with order 1 at 46.21.
 */
const plan = (...waypoints: object[]) => ({
  flightPlans: {
    currentPlan: {
      waypoints: waypoints.map((each, order) => waypoint({ uid: `wp${order}`, order, ...each })),
    },
  },
})

async function openPlan(page: Page, settings = {}) {
  await startApp(page, { expertMode: true, ...settings })
  await press(page, 'Flight Plan')
  await expect(page.locator('.ol-viewport')).toBeVisible()
}

test('a mission is laid out on the map and in the list, and stays', async ({ page, services }) => {
  await openPlan(page)
  const map = page.getByRole('application', { name: 'Map' })
  // The map has to be up before positions on it are clicked; its requests for z=15 show that it
  // is.
  await expect.poll(() => services.heard.some(({ path }) => path.includes('z=15'))).toBe(true)
  for (const [x, y] of [
    [100, 100],
    [250, 80],
    [300, 220],
    [150, 250],
  ] as const) {
    // Waiting for the count to grow by one keeps the clicks apart and ties each of them to one
    // waypoint.
    const before = await steps(page).count()
    await map.click({ position: { x, y } })
    await expect(steps(page)).toHaveCount(before + 1)
  }
  const first = await steps(page).nth(0).textContent()
  const second = await steps(page).nth(1).textContent()

  // A hand that trembles selects.
  const box = (await map.boundingBox()) ?? { x: 0, y: 0 }
  // Hides the imported drag within this test. Positions count from the top left corner of the map,
  // so the offset of its box is added. The mouse travels in four steps, not in one jump.
  const drag = async (x: number, y: number, toX: number, toY: number) => {
    await page.mouse.move(box.x + x, box.y + y)
    await page.mouse.down()
    await page.mouse.move(box.x + toX, box.y + toY, { steps: 4 })
    await page.mouse.up()
  }
  await drag(250, 80, 290, 110)
  await expect(steps(page).nth(1)).not.toHaveText(second ?? '')
  await expect(steps(page).nth(0)).toHaveText(first ?? '')

  await steps(page).nth(3).dragTo(steps(page).nth(0))
  // The fourth waypoint went to the front, so the old first one is now second. slice(1) drops its
  // leading number, which has changed from 1 to 2.
  await expect(steps(page).nth(1)).toContainText((first ?? '').slice(1))

  await press(page, 'Add a waypoint')
  await choose(page, 'Type', 'Wait')
  await page.getByRole('spinbutton', { name: 'Wait' }).fill('2')
  await press(page, 'Add')
  await expect(steps(page).last()).toContainText('Wait: 2 min')
  await steps(page).nth(2).getByRole('button', { name: 'Edit' }).click()
  await choose(page, 'Type', 'Hold')
  await page.getByRole('spinbutton', { name: 'Hold for' }).fill('1.5')
  await press(page, 'Apply')
  await expect(steps(page).nth(2)).toContainText('Hold (1.5 min, Circle)')
  // By keyboard, too: the wait comes before the last place, whose number on the map grows.
  await steps(page).last().getByRole('button').first().press('Alt+ArrowUp')
  await expect(steps(page).nth(3)).toContainText('Wait')
  // WP4 is missing because the wait takes the fourth place in the list but has no button on the
  // map.
  await expect(page.getByRole('button', { name: /^WP/ })).toHaveText(['WP1', 'WP2', 'WP3', 'WP5'])

  const before = await tellPlan(page)
  await page.reload()
  await press(page, 'Flight Plan')
  // tellPlan reads the list as it is, without waiting, so the five entries have to be there first.
  await expect(steps(page)).toHaveCount(5)
  expect(await tellPlan(page)).toBe(before)
})

test('all windows show the same plan', async ({ page, context, services }) => {
  // Playwright sets up a fixture when a test names it. void counts as a use where the test asks
  // nothing else of it.
  void services
  // Pages of one context share their browser storage, as two windows of one pilot do.
  const other = await context.newPage()
  await openPlan(page, plan({}, {}))
  await openPlan(other, plan({}, {}))
  await expect(steps(other)).toHaveCount(2)
  await press(page, 'Delete')
  await press(page, 'Delete')
  await expect(steps(other)).toHaveCount(1)
})

test.describe('on a phone', () => {
  test.use({ viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true })

  test('one finger moves the map from the first swipe on', async ({ page, services }) => {
    await openPlan(page, plan({}))
    const map = page.getByRole('application', { name: 'Map' })
    await expect.poll(() => services.heard.some(({ path }) => path.includes('z=15'))).toBe(true)
    await expect.poll(await drag(page, map, { by: [-60, -60] })).toBe(0)
    // Where the waypoint was is room for another one.
    await map.tap()
    await expect(steps(page)).toHaveCount(2)
  })
})

test('an untouched waypoint keeps its altitude, whatever the units', async ({ page, services }) => {
  void services
  // 123 ft is 37.49 m and shows as 37. If Apply wrote that 37 back, it would return as 121 ft; 123
  // proves that the stored value was left alone.
  await openPlan(page, plan({ altitude: 123 }))
  await choose(page, 'Units', 'Meters and km/h')
  await expect(items(page)).toContainText('37m AMSL')
  await press(page, 'Edit')
  await expect(page.getByRole('spinbutton', { name: 'Altitude' })).toHaveValue('37')
  await press(page, 'Apply')
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await choose(page, 'Units', 'Feet and knots')
  await expect(items(page)).toContainText('123ft AMSL')
})

test('a comma or a point marks decimals or thousands, or is refused', async ({
  page,
  services,
}) => {
  void services
  await openPlan(page, plan({}))
  await press(page, 'Edit')
  // Each row holds the field, what is typed, what the field shows once it is left, and the refusal
  // if there is one. For Longitude a comma marks decimals, so -8,123 is -8.123. For Altitude it
  // marks thousands, so 60,000 is sixty thousand and above the limit of 50000. The last row of
  // each field must be valid, because Apply takes what it leaves behind.
  for (const [name, typed, value, refusal] of [
    ['Longitude', '8,5', '8.5'],
    ['Longitude', '.7', '0.7'],
    ['Longitude', ',5', '0.5'],
    ['Longitude', '-8,123', '-8.123'],
    // An altitude has no decimals.
    ['Altitude', '1.300', '1300'],
    ['Altitude', '60,000', '60.000', 'Enter 0 to 50000'],
    ['Altitude', '1,300.5', '1.3005', 'without a comma'],
    ['Altitude', '1,400', '1400'],
  ] as const) {
    const field = page.getByRole('spinbutton', { name })
    await field.press('Control+A')
    await field.pressSequentially(typed)
    await expect(page.locator('[aria-invalid="true"]')).toHaveCount(refusal ? 1 : 0)
    if (refusal) await expect(page.getByText(refusal)).toBeVisible()
    await field.blur()
    // Both sides carry the typed text, so that a failure names its row.
    expect([typed, await field.inputValue()]).toEqual([typed, value])
  }
  // What a map gives in one piece is no number.
  await page.getByRole('spinbutton', { name: 'Latitude' }).press('Control+A')
  // insertText puts in both numbers at one go, without key presses. The latitude stays at 46.2,
  // while longitude and altitude are those of the last rows above.
  await page.keyboard.insertText('47.49, 19.04')
  await press(page, 'Apply')
  await expect(items(page)).toContainText('46.200000°, -8.123000°1400ft AMSL')
})

test('a plan from a newer version can be read, changed and flown', async ({
  page,
  makeBoard,
  services,
}) => {
  void services
  const board = await makeBoard()
  await openTab(page, board, 'flight_plan', {
    expertMode: true,
    ...plan({ type: 'spiral' }, { type: 'hold', pattern: 'eight' }),
  })
  await press(page, 'Keep this one')
  await expect(items(page)).toContainText(['400ft AMSL - 10kts - spiral', '(0 min, eight)'])
  await page.getByRole('button', { name: 'Edit' }).first().click()
  await page.getByRole('spinbutton', { name: 'Altitude' }).fill('500')
  await press(page, 'Apply')
  await expect(items(page).first()).toContainText('500ft AMSL - 10kts - spiral')
  await press(page, 'Save')
  await expect.poll(() => board.commands.at(-1)).toBe('save')
  // 500 ft are 15240 cm (500 × 30.48), 400 ft are 12192 cm, and 10 knots are 514 cm/s. The board
  // gets FLYOVER for the unknown spiral and ORBIT for eight, although the list goes on showing the
  // plan's own words.
  expect(board.commands.filter((line) => line.startsWith('waypoint insert'))).toEqual([
    'waypoint insert 0 46.2000000 6.1500000 15240 514 FLYOVER 0 ORBIT',
    'waypoint insert 1 46.2000000 6.1500000 12192 514 HOLD 0 ORBIT',
  ])
})

test('the board keeps a plan, and gives it back', async ({ page, makeBoard, services }) => {
  void services
  const board = await makeBoard()
  await openTab(page, board, 'flight_plan', {
    autoConnect: true,
    expertMode: true,
    ...plan({ type: 'hold', duration: 1.5, speed: 7.3 }, { type: 'delay', duration: 2 }),
  })
  await press(page, 'Keep this one')
  // Taken before the save, to be compared at the end with what the board gives back.
  const before = await tellPlan(page)
  await press(page, 'Save')
  await expect.poll(() => board.commands.at(-1)).toBe('save')
  await expect
    .poll(() => logLines(page))
    .toContain('The flight plan is saved. The flight controller reboots now.')
  // The old waypoints are cleared before the new ones go in, and a list follows the last insert.
  // 7.3 knots are 375.5 cm/s and go out as 376. Durations go out in tenths of a second: 1.5
  // minutes become 900, and 2 minutes 1200.
  expect(board.commands.filter((line) => line.startsWith('waypoint'))).toEqual([
    'waypoint list',
    'waypoint clear',
    'waypoint insert 0 46.2000000 6.1500000 12192 376 HOLD 900 ORBIT',
    'waypoint insert 1 46.2000000 6.1500000 12192 514 DELAY 1200 ORBIT',
    'waypoint list',
  ])

  // It is back, and so is the question.
  await page.getByRole('button', { name: 'Keep this one' }).click({ timeout: 20_000 })
  await mainButton(page).click()
  await expectDisconnected(page)
  await press(page, 'Flight Plan')
  // Cleared while disconnected, so the board keeps its copy, and the two steps seen after
  // connecting again come from there.
  await press(page, 'Clear')
  await press(page, 'Clear')
  await expect(steps(page)).toHaveCount(0)
  await mainButton(page).click()
  await expect(page.locator('.tab-setup')).toBeVisible()
  await press(page, 'Flight Plan')
  await expect(steps(page)).toHaveCount(2)
  expect(await tellPlan(page)).toBe(before)
})

test('old firmware, which takes no plan, is not asked for one', async ({
  page,
  makeBoard,
  services,
}) => {
  void services
  const board = await makeBoard({ api: '1.44', firmware: '4.3.2' })
  await openTab(page, board, 'flight_plan', { expertMode: true })
  // The tab has to be drawn first; without this wait, the checks below could run before it had a
  // chance to ask the board.
  await expect(page.getByText('Elevation profile').first()).toBeVisible()
  await expect(page.getByRole('button', { name: 'Load', exact: true })).toBeDisabled()
  await press(page, 'Add a waypoint')
  await press(page, 'Add')
  await expect(steps(page)).toHaveCount(1)
  // Adding a waypoint needs no board, and not even a waypoint list was sent to this one.
  expect(board.commands).toEqual([])
})

test('what changes while a plan is saved does not pass for saved', async ({
  page,
  makeBoard,
  services,
}) => {
  void services
  const board = await makeBoard()
  await openTab(page, board, 'flight_plan', { expertMode: true, ...plan({}, {}) })
  await press(page, 'Keep this one')
  // The late answer keeps the save open for two seconds, in which the key press below changes the
  // order.
  board.faults.cliLate = { ms: 2000, times: 1 }
  await press(page, 'Save')
  await steps(page).last().getByRole('button').first().press('Alt+ArrowUp')
  await expect(page.getByText('saved without your last changes').first()).toBeVisible()
})

test('an empty plan replaces none unasked', async ({ page, makeBoard, services }) => {
  void services
  const board = await makeBoard()
  await openTab(page, board, 'flight_plan', { expertMode: true, ...plan({}) })
  await press(page, 'Load from the board')
  await expect.poll(() => logLines(page)).toContain('The flight controller has no flight plan.')
  // Loading from a board without a plan leaves the waypoint in the list alone.
  await expect(steps(page)).toHaveCount(1)

  await press(page, 'Delete')
  await press(page, 'Delete')
  await expect(steps(page)).toHaveCount(0)
  // Forgets the commands of the load above, so that the last check sees just what Save and Cancel
  // cause.
  board.commands.length = 0
  await press(page, 'Save')
  await press(page, 'Cancel')
  expect(board.commands).toEqual([])
})

test('what is not known of a waypoint or its ground is not made up', async ({ page, services }) => {
  const lookup = 'POST /ground/api/v1/lookup'
  // Scripted before the tab opens, because opening it looks up the ground. The empty answer serves
  // one lookup; Try again then gets heights.
  services.next(lookup, { body: { results: [] } })
  await openPlan(page, plan({}, { latitude: 46.21 }))
  const highest = page.locator('dl > div').filter({ hasText: 'Highest ground' })
  await expect(page.getByText('The ground below this route is not known')).toBeVisible()
  await expect(highest).toContainText('-')
  await press(page, 'Try again')
  await expect(highest).toContainText(/\d+ft/)
  await expect(page.getByText('This route runs into the ground')).toBeVisible()

  await steps(page).first().getByRole('button', { name: 'Edit' }).click()
  const altitude = page.getByRole('spinbutton', { name: 'Altitude' })
  await altitude.fill('')
  await press(page, 'Apply')
  // An empty altitude is refused and the dialog stays open, so the field can be filled again.
  await expect(altitude).toHaveAttribute('aria-invalid', 'true')
  await altitude.fill('500')
  // A route that has moved does not keep the ground of the old one.
  services.next(lookup, { delay: 60_000 })
  // The heights for the new place are held back for a minute, so the dash below has to appear
  // while their answer is still out.
  await page.getByRole('spinbutton', { name: 'Latitude' }).fill('46.3')
  await press(page, 'Apply')
  await expect(items(page).first()).toContainText('500ft AMSL')
  await expect(highest).toContainText('-')
})

test.describe('a board that fails', () => {
  test.use({ expectedErrors: [/Save failed/] })

  test('costs nobody his plan', async ({ page, makeBoard, services }) => {
    void services
    const board = await makeBoard()
    const old = 'waypoint insert 0 1.0000000 2.0000000 3048 514 FLYBY 0 ORBIT'
    // The old plan is there before the tab opens, in live and stored settings alike, as the bytes
    // of its command line.
    board.settings.live.waypoints = board.settings.stored.waypoints = Uint8Array.from(
      Buffer.from(old),
    )
    await openTab(page, board, 'flight_plan', {
      expertMode: true,
      ...plan({}, { latitude: 46.21 }, { latitude: 46.22 }),
    })
    await press(page, 'Keep this one')

    // It takes two waypoints, and then has no room. What its memory holds, the next save would keep.
    board.faults.cliError = { after: 4, times: 1 }
    // Four commands pass: the list, the clear and two inserts. The third insert is refused, and
    // with that the fault is used up, so the old plan can be put back into the live settings.
    await press(page, 'Save')
    await expect(page.getByText('It keeps the one it had').first()).toBeVisible()
    expect(board.commands).not.toContain('save')
    expect(Buffer.from(board.settings.live.waypoints ?? []).toString()).toBe(old)

    // Nor does it take the old plan back.
    board.faults.cliError = { after: 3 }
    // Now three commands pass, up to the first insert. This fault has no limit of times, so
    // putting the old plan back is refused as well, and a save must not follow.
    await press(page, 'Save')
    await expect(page.getByText('did not confirm the change').first()).toBeVisible()
    expect(board.commands).not.toContain('save')

    // It knows no such command.
    board.faults.cliError = {}
    await press(page, 'Load')
    await expect(
      page.getByText('could not be loaded from the flight controller').first(),
    ).toBeVisible()
    await expect(steps(page)).toHaveCount(3)

    board.faults.cliError = undefined
    // The answer takes 8 seconds, but the button has to be enabled again within 7. It must
    // therefore come back because the app stops waiting, not because the board replied.
    board.faults.cliLate = { ms: 8000, times: 1 }
    await press(page, 'Load')
    const load = page.getByRole('button', { name: 'Load', exact: true })
    await expect(load).toBeDisabled()
    await expect(load).toBeEnabled({ timeout: 7000 })
    await expect(steps(page)).toHaveCount(3)
  })
})
