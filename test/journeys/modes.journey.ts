import { expect, logLines, openTab, test } from './boards'

const [modeRanges, setModeRange, modeLinks] = [34, 35, 238]
const [eepromWrite, servos, setServo] = [250, 120, 212]

test('a switch is found for a new range, moves its marker and turns the mode on', async ({
  page,
  makeBoard,
}) => {
  // The last one is the strength of the signal.
  const channels = [1500, 1500, 1500, 1000, 1000, 1500, 1000, 1000, 1000]
  const board = await makeBoard({ radio: () => channels })
  await openTab(page, board, 'auxiliary')
  const horizon = page.getByRole('listitem').filter({ has: page.getByText('HORIZON') })
  await page.getByRole('button', { name: 'Add range: HORIZON' }).click()
  await expect(horizon.getByRole('combobox', { name: 'Channel' })).toHaveText('Auto')

  // Sticks, noise and the signal name no channel.
  channels[2] = 1900
  channels[6] = 1050
  await page.waitForTimeout(300)
  channels[8] = 1900
  await page.waitForTimeout(300)
  await expect(horizon.getByRole('combobox', { name: 'Channel' })).toHaveText('Auto')
  channels[7] = 1500
  await expect(horizon.getByRole('combobox', { name: 'Channel' })).toHaveText('AUX 4')
  await expect(horizon.locator('.pips i')).toHaveAttribute('style', /: 50%/)

  // The whole range moves by what lies between its thumbs: 150 µs up.
  const bar = await horizon.locator('[data-slot="range"]').boundingBox()
  const track = await horizon.locator('[data-slot="track"]').boundingBox()
  if (!bar || !track) throw new Error('There is no slider.')
  const [x, y] = [bar.x + bar.width / 2, bar.y + bar.height / 2]
  await page.mouse.click(track.x + 5, y, { button: 'right' })
  await page.mouse.move(x, y)
  await page.mouse.down()
  await page.mouse.move(x + track.width / 8, y, { steps: 4 })
  await page.mouse.up()
  await expect(horizon.getByText('Min: 1450')).toBeVisible()
  await expect(horizon.getByText('Max: 1850')).toBeVisible()

  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await board.waitFor(eepromWrite)
  await expect(horizon).toHaveClass(/\bon\b/)
  channels[7] = 1900
  await expect(horizon).toHaveClass(/\boff\b/)
  const slots = [...(board.settings.stored[modeRanges] ?? [])]
  expect(slots).toHaveLength(80)
  expect(slots.slice(8, 12)).toEqual([2, 3, 22, 38])
  expect(slots.slice(20)).toEqual(Array(60).fill(0))
})

test.describe('more conditions than the board has room for', () => {
  test.use({ expectedErrors: [/^Save failed/] })

  test('are not saved, and it says so', async ({ page, makeBoard }) => {
    const board = await makeBoard()
    board.settings.live[modeRanges] = board.settings.read(modeRanges).slice(0, 16)
    board.settings.live[modeLinks] = Uint8Array.of(4, ...Array<number>(12).fill(0))
    await openTab(page, board, 'auxiliary')
    await page.getByRole('button', { name: 'Add range: HORIZON' }).click()
    await page.getByRole('button', { name: 'Save', exact: true }).click()
    await expect
      .poll(async () => (await logLines(page)).join())
      .toContain('has room for 4 conditions, and 5 are set')
    await expect(page.getByRole('button', { name: 'Save', exact: true })).toBeEnabled()
    expect(board.requests.filter(({ code }) => code === setModeRange)).toHaveLength(5)
    expect(board.requests.some(({ code }) => code === eepromWrite)).toBe(false)
  })
})

test('lists that newer firmware has changed stay as they are, and the tabs say so', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard({ api: '1.99' })
  const { live } = board.settings
  const lists = { Adjustments: [52, 10], Modes: [modeRanges, 4], Servos: [servos, 12] } as const
  const [channelFallback, fallbackSize, setDeadTime] = [77, 3, 76]
  for (const [code, size] of [...Object.values(lists), [channelFallback, fallbackSize]] as const) {
    const bytes = [...(live[code] ?? [])]
    live[code] = Uint8Array.from(
      bytes.flatMap((byte, at) => (at % size === size - 1 ? [byte, 7] : [byte])),
    )
  }
  const before = structuredClone(live)
  await openTab(page, board, 'setup', { expertMode: true })
  const notice = page.getByText('in a newer form')
  const open = (name: string) => page.getByRole('button', { name, exact: true }).click()
  for (const name of Object.keys(lists)) {
    await open('Setup')
    await expect(notice).toHaveCount(0)
    await open(name)
    await expect(notice).toBeVisible()
    await expect(page.getByRole('button', { name: 'Save', exact: true })).toBeDisabled()
  }

  await open('Failsafe')
  await expect(notice).toBeVisible()
  await page.getByRole('spinbutton', { name: 'Shortest valid pulse' }).fill('900')
  await open('Save and Reboot')
  await board.waitFor(setDeadTime)
  await board.waitFor(eepromWrite)
  for (const code of [...Object.values(lists).map(([list]) => list), channelFallback])
    expect(board.settings.stored[code]).toEqual(before[code])
})

test('an adjustment is chosen, and goes into its slot', async ({ page, makeBoard }) => {
  const board = await makeBoard()
  await openTab(page, board, 'adjustments', { expertMode: true })
  await expect(page.getByText('2 of 16 slots in use')).toBeVisible()
  await page.getByRole('switch', { name: 'Slot 3' }).click()
  const third = page.locator('#adjustment-2')
  await third.getByLabel('adjust', { exact: true }).click()
  await page.getByRole('option', { name: 'Roll P', exact: true }).click()
  await third.getByRole('combobox', { name: 'Mode' }).click()
  await page.getByRole('option', { name: 'Absolute' }).click()
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await board.waitFor(eepromWrite)
  const stored = [...(board.settings.stored[52] ?? [])]
  expect(stored.slice(20, 30)).toEqual([0, 0, 16, 32, 18, 0, 50, 0, 0, 0])
})

test('servos follow every change, and end where the screen stands', async ({ page, makeBoard }) => {
  const board = await makeBoard({ faults: { delay: { ms: 30, codes: [setServo] } } })
  await openTab(page, board, 'servos')
  await page.getByRole('switch', { name: 'Move the servos with every change' }).click()
  const sent = () => board.requests.filter(({ code }) => code === setServo)
  // On the way to another number, a digit may be missing.
  await page.getByLabel('Servo 1: Min').fill('500')
  await page.waitForTimeout(300)
  expect(sent()).toEqual([])
  await page.getByLabel('Servo 1: Min').fill('1100')
  await page.getByLabel('Forward channel 2 to servo 1').click()
  await page.getByLabel('Servo 2: Rate and direction').click()
  await page.getByRole('option', { name: 'Rate: -100%', exact: true }).click()
  await expect.poll(() => sent().length).toBe(24)
  const held = [...board.settings.read(servos)]
  expect([held[0], held[1], held[7], held[18]]).toEqual([1100 & 255, 1100 >> 8, 1, 156])
  expect(sent().map(({ payload }) => payload[0])).toEqual(
    [0, 1, 2].flatMap(() => [0, 1, 2, 3, 4, 5, 6, 7]),
  )
  const save = page.getByRole('button', { name: 'Save', exact: true })
  await expect(save).toBeEnabled()

  // Nor does a servo wait until the arrow of its number is released, or lag behind.
  const number = page.getByLabel('Servo 3: Max')
  await number.hover()
  const { x = 0, y = 0 } = (await number.boundingBox()) ?? {}
  await page.mouse.move(x + 16, y + 8)
  await page.mouse.down()
  const heldMax = () =>
    (board.settings.read(servos)[26] ?? 0) + 256 * (board.settings.read(servos)[27] ?? 0)
  await expect.poll(heldMax).toBeGreaterThan(1992)
  await page.mouse.up()
  const before = sent().length
  await expect.poll(heldMax).toBe(Number(await number.inputValue()))
  expect(sent().length - before).toBeLessThanOrEqual(16)

  // Nothing of it is stored, whichever tab the pilot has been to.
  await page.getByRole('button', { name: 'Ports', exact: true }).click()
  await page.getByRole('button', { name: 'Servos', exact: true }).click()
  await expect(page.getByLabel('Servo 1: Min')).toHaveValue('1100')
  await save.click()
  await board.waitFor(eepromWrite)
  await expect(save).toBeDisabled()
})
