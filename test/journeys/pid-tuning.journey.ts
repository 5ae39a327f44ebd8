/*
 * Checks the gains of the PID tuning tab: how sliders, profiles, saving, a bad link and the kind
 * of board change them. `gain` finds one field and `gainsOf` reads a whole axis as text, while
 * `save` waits for the board, so that stored bytes can be compared afterwards. A change lives in
 * the page until it is saved, which is why several tests leave the tab, switch profiles or break
 * the link in between. The first test uses the demo board and so looks at the page alone.
 */
import type { Page } from '@playwright/test'
import type { startBoard } from '../board/startBoard'
import {
  choose,
  codesOf,
  expect,
  expectDisconnected,
  logLines,
  openDeviceMenu,
  openTab,
  startApp,
  test,
} from './boards'
import { storeOf } from '../storeOf'

const tabButton = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const saveButton = (page: Page) => tabButton(page, 'Save')
/**
 * Waits for message 250, with which a save ends, and then for the button to have nothing left to
 * save.
 */
async function save(page: Page, board: Awaited<ReturnType<typeof startBoard>>) {
  await saveButton(page).click()
  await board.waitFor(250)
  await expect(saveButton(page)).toBeDisabled()
}
/**
 * The exact name keeps a short one from also matching longer names that contain it.
 */
const gain = (page: Page, name: string) => page.getByRole('spinbutton', { name, exact: true })

/** The fields of one axis, from left to right. */
const gainsOf = (page: Page, axis: string) =>
  page
    .getByRole('spinbutton', { name: new RegExp(`^${axis} `) })
    .evaluateAll((fields) => fields.map((field) => (field as HTMLInputElement).value).join(' '))

test('the sliders move the gains, also of the demo board', async ({ page }) => {
  await startApp(page, { expertMode: true, showVirtualMode: true })
  await openDeviceMenu(page)
  await page.getByRole('menuitem', { name: 'Virtual Mode' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Connect' }).click()
  await tabButton(page, 'PID Tuning').click()

  const master = page.getByRole('slider', { name: 'Master multiplier' })
  await master.press('ArrowRight')
  await master.press('ArrowRight')
  await expect(page.getByText('1.10')).toBeVisible()
  expect(await gainsOf(page, 'Roll')).toBe('49 88 33 44 132')
  expect(await gainsOf(page, 'Pitch')).toBe('51 92 37 50 137')
  // Gains of 0 stay 0, whatever the multiplier.
  expect(await gainsOf(page, 'Yaw')).toBe('49 88 0 0 132')
  await expect(gain(page, 'Yaw P')).toBeDisabled()

  const navigation = await storeOf(page, 'navigation')
  // Changes the app's own store, because expert mode has to go while the slider is already at
  // 1.10.
  await navigation.evaluate((store) => (store.expertMode = false))
  // A value beyond the beginner's range locks the slider but is not pulled back into range, as the
  // unchanged 1.10 below shows.
  await expect(master).toBeDisabled()
  await expect(page.getByText('1.10')).toBeVisible()
  await expect(page.getByText('Some sliders have values that need expert mode')).toBeVisible()
  await expect(page.getByRole('slider')).toHaveCount(4)

  await page.getByRole('tab', { name: 'Filters' }).click()
  const gyroFilters = page.getByRole('switch', { name: 'Gyro filters' })
  await gyroFilters.click()
  await expect(page.getByRole('slider', { name: 'Gyro filters' })).toBeDisabled()
  await gyroFilters.click()
  await expect(page.getByRole('slider', { name: 'Gyro filters' })).toBeEnabled()
})

test('gains stay when they are saved, and only then', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTab(page, board, 'pid_tuning')
  const rollP = gain(page, 'Roll P')
  // The sliders own the gains at first. They must be off before a gain can be typed in.
  await expect(rollP).toBeDisabled()
  await choose(page, 'Sliders move', 'Off')
  await rollP.fill('61')
  // With an unsaved gain, switching is barred, since another profile would replace it.
  await expect(page.getByRole('combobox', { name: 'PID profile' })).toBeDisabled()
  await tabButton(page, 'Ports').click()
  await tabButton(page, 'PID Tuning').click()
  // Leaving the tab has dropped the 61 and also turned the sliders back on, so the next step has
  // to turn them off again.
  await expect(rollP).toHaveValue('59')
  await expect(saveButton(page)).toBeDisabled()

  await choose(page, 'Sliders move', 'Off')
  await rollP.fill('61')
  await save(page, board)
  expect(board.settings.stored[112]?.[0]).toBe(61)

  await choose(page, 'PID profile', 'Profile 2')
  // Profile 2 has its own gains, so the 61 just saved for profile 1 does not show here.
  await expect(rollP).toHaveValue('59')
  // The board is there already, and is still to keep it.
  await expect(saveButton(page)).toBeEnabled()
  await tabButton(page, 'Copy profile').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Copy' }).click()
  await choose(page, 'PID profile', 'Profile 1')
  // Profile 1 had 61 saved. The 59 proves that the copy from profile 2 replaced it.
  await expect(rollP).toHaveValue('59')

  // The next save makes it final, whatever tab it is in.
  await tabButton(page, 'Reset profile').click()
  // Kept as a locator, since the same notice is looked for in two tabs and again after the save.
  const notice = page.getByText('PID profile 1 was reset to its defaults')
  await expect(notice).toBeVisible()
  await tabButton(page, 'Presets').click()
  // The reset is not saved yet, so its notice has to outlast a change of tab.
  await expect(notice).toBeVisible()
  await tabButton(page, 'PID Tuning').click()
  await save(page, board)
  await expect(notice).toHaveCount(0)
})

test.describe('on a bad link', () => {
  test.use({ expectedErrors: [/Failed to load PID tuning|Save failed/] })

  test('half a profile is never saved, and half a save is none', async ({ page, makeBoard }) => {
    const board = await makeBoard()
    await openTab(page, board, 'pid_tuning')
    await expect(gain(page, 'Roll P')).toBeVisible()
    // Spoils one reply out of those that make up a profile, so that loading fails partway.
    board.faults.badChecksum = { codes: [92] }
    await choose(page, 'PID profile', 'Profile 2')
    const tryAgain = tabButton(page, 'Try again')
    await expect(tryAgain).toBeVisible()
    // Neither the old profile's gains nor part of the new one's may be shown, as a save could then
    // mix the two.
    await expect(gain(page, 'Roll P')).toHaveCount(0)
    await expect(saveButton(page)).toBeDisabled()

    // The fault must be gone before the refresh, or loading would fail again.
    board.faults.badChecksum = undefined
    await tabButton(page, 'Refresh').click()
    await expect(tryAgain).toHaveCount(0)
    await choose(page, 'Sliders move', 'Off')
    await gain(page, 'Roll P').fill('61')
    board.faults.cut = { codes: [204], where: 'before' }
    // The `save` helper would wait for a message 250 that must not come here.
    await saveButton(page).click()
    await expectDisconnected(page)
    await expect.poll(async () => (await logLines(page)).join()).toContain('not saved')
    // Message 250 comes last in a save. Without it, the settings sent before the cut are not made
    // final.
    expect(codesOf(board)).not.toContain(250)
  })
})

test('an older board has the gains that it knows', async ({ page, makeBoard }) => {
  const board = await makeBoard({ api: '1.44' })
  await openTab(page, board, 'pid_tuning')
  // The same places, by other names.
  await expect(gain(page, 'Roll D max')).toHaveValue('37')
  // The third value is the 37 that this board calls D max.
  expect(await gainsOf(page, 'Roll')).toBe('59 100 37 49 112')
  await expect(gain(page, 'Max reduction')).toHaveValue('65')
  await gain(page, 'Max reduction').fill('70')
  // Checked after the gains have appeared, so that the missing name field is not just a page still
  // loading.
  await expect(page.getByRole('textbox', { name: 'PID profile name' })).toHaveCount(0)
  await expect(page.getByText('Integrated yaw', { exact: true })).toBeVisible()
  await save(page, board)
  expect(board.settings.stored[111]?.[5]).toBe(70)
})

test('a wing has settings of its own, and the search finds them', async ({ page, makeBoard }) => {
  // The search must find wing settings, which depend on this build option, while another tab is
  // open.
  const board = await makeBoard({ api: '1.49', buildOptions: ['USE_WING'] })
  await openTab(page, board, 'ports')
  // Until then, there is nothing to find.
  await expect(page.locator('.tab-ports')).toBeVisible()

  await page.keyboard.press('Control+k')
  await expect(page.getByRole('dialog', { name: 'Search settings' })).toBeVisible()
  await page.keyboard.type('full throttle')
  await page.getByRole('listitem').filter({ hasText: 'PID gain at full throttle' }).click()
  const row = page.locator('[data-setting-search-id*="CurvePidThr100"]')
  // Choosing a result has to open the right tab and also put the focus on the row itself.
  await expect(row).toBeFocused()
  await gain(page, 'PID gain at full throttle').fill('75')
  await gain(page, 'Pitch Center').fill('110')
  await save(page, board)
  const stored = board.settings.stored[169]
  // Both come from one reply: byte 22 is the gain at full throttle, byte 5 the pitch centre.
  expect([stored?.[22], stored?.[5]]).toEqual([75, 110])

  await choose(page, 'TPA curve', 'Hyperbolic, reference speed')
  // This field belongs to the hyperbolic curve, so the choice above has to come first.
  await expect(gain(page, 'Reference speed')).toHaveValue('21')
  await choose(page, 'TPA curve', 'Classic')
  await expect(page.getByText('not meant for wings')).toBeVisible()
})
