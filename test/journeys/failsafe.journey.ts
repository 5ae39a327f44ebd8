import type { Page } from '@playwright/test'
import { choose, expect, openTab, test } from './boards'

const saveButton = (page: Page) => page.getByRole('button', { name: 'Save and Reboot' })

const failsafeConfig = 75
const gpsRescue = 135
const rxFailConfig = 77
const boxNames = 116

for (const { api, typed, offDelay, angle } of [
  { api: '1.46', typed: '2.5', offDelay: 25, angle: 60 },
  { api: '1.48', typed: '25', offDelay: 25, angle: 70 },
]) {
  test(`numbers keep to the units and limits of API ${api}`, async ({ page, makeBoard }) => {
    const board = await makeBoard({ api, gps: true })
    // Beyond its limits.
    board.settings.live[gpsRescue]?.set([99], 0)
    await openTab(page, board, 'failsafe', { expertMode: true })

    await expect(page.getByText('GPS Rescue cannot work')).toHaveCount(0)
    const angleField = page.getByLabel('Maximum pitch angle')
    await angleField.focus()
    await angleField.hover()
    await page.mouse.wheel(0, 30)
    await expect(angleField).toHaveValue('99')
    await expect(saveButton(page)).toBeDisabled()
    // What cannot be saved stays as it was typed, and Save goes there.
    await angleField.fill('98')
    await angleField.blur()
    await saveButton(page).click()
    await expect(angleField).toBeFocused()
    await expect(angleField).toHaveValue('98')
    await expect(page.getByText(new RegExp(`^Enter \\d+ to ${angle}$`))).toBeVisible()
    await angleField.fill(String(angle))
    const speed = page.getByLabel('Return ground speed')
    await speed.fill('7.05')
    await speed.press('Backspace')
    await speed.press('9')
    await page.getByLabel('Return altitude').fill('32.7')

    await choose(page, 'Stage 2: procedure', 'Land')
    await page.getByLabel('Landing time limit').fill(typed)
    await saveButton(page).click()
    await board.waitFor(68)

    const stored = (code: number) => [...(board.settings.stored[code] ?? [])]
    expect(stored(failsafeConfig)[1]).toBe(offDelay)
    expect(stored(gpsRescue)[0]).toBe(angle)
    expect(stored(gpsRescue)[2]).toBe(33)
    expect(stored(gpsRescue).slice(6, 8)).toEqual([709 & 255, 709 >> 8])
  })
}

test('nobody relies on GPS Rescue without GPS', async ({ page, makeBoard }) => {
  const board = await makeBoard({ gps: false })
  await openTab(page, board, 'failsafe', { expertMode: true })
  const warning = page.getByText('GPS Rescue cannot work')
  await expect(warning).toBeVisible()
  await choose(page, 'Stage 2: procedure', 'Drop')
  await expect(warning).toHaveCount(0)
})

test('channels tell what they are for, in the words of the board', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  const name = '<img src=x onerror=alert(1)>'
  const names = Buffer.from(board.settings.live[boxNames] ?? []).toString('latin1')
  board.settings.live[boxNames] = Buffer.from(names.replace('ANGLE', name))
  await openTab(page, board, 'failsafe', { expertMode: true })
  await expect(page.getByText(name, { exact: true })).toBeVisible()
  await expect(page.getByText('RSSI', { exact: true })).toBeVisible()
})

test.describe('settings that were not read', () => {
  test.use({ expectedErrors: [/^Failed to load Failsafe configuration/] })

  test('cannot be saved until they are', async ({ page, makeBoard }) => {
    const board = await makeBoard({ faults: { silent: { codes: [rxFailConfig] } } })
    await openTab(page, board, 'failsafe', { expertMode: true })
    await expect(page.getByText('Not all settings could be read')).toBeVisible()
    await expect(saveButton(page)).toHaveCount(0)
    board.faults.silent = undefined
    await page.getByRole('button', { name: 'Try again' }).click()
    await expect(saveButton(page)).toBeDisabled()
    await expect(page.getByText('Not all settings could be read')).toHaveCount(0)
  })
})
