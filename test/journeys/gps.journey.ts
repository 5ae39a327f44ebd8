import { mergeTests } from '@playwright/test'
import { choose, codesOf, expect, openTab, test as withBoards } from './boards'
import { test as withServices } from './services'

const test = mergeTests(withBoards, withServices)

test('the map follows the craft, and waits while there is no network', async ({
  page,
  makeBoard,
  services,
}) => {
  const board = await makeBoard({ gps: true })
  const place = new DataView(board.settings.asNew(106).buffer)
  const move = (latitude: number, longitude: number) => {
    place.setInt32(2, latitude * 1e7, true)
    place.setInt32(6, longitude * 1e7, true)
    board.settings.live[106] = new Uint8Array(place.buffer)
  }
  /** Whether the ground of this place has been asked for. */
  const hasSeen = (column: number, row: number) =>
    services.heard.some(({ path }) => path.includes(`s&x=${column}&y=${row}&z=17`))
  /** The browser's own switch would cut the link to the board, too. */
  const setOnline = (isOnline: boolean) =>
    page.evaluate((value) => {
      Object.defineProperty(navigator, 'onLine', { value, configurable: true })
    }, isOnline)

  // With a compass.
  board.settings.read(150)[4] = 0b101111
  await openTab(page, board, 'gps')
  await expect(page.getByText('46.204412 deg')).toBeVisible()
  await expect.poll(() => hasSeen(67772, 46523)).toBe(true)
  await expect(page.getByText('★★★★★ 0.94')).toBeVisible()

  move(-33.8523, 151.2108)
  await expect.poll(() => hasSeen(120590, 78648)).toBe(true)
  const link = page.getByRole('link', { name: '-33.852300 deg' })
  await expect(link).toHaveAttribute('href', /\?q=-33\.8523,151\.2108$/)

  await page.getByRole('button', { name: 'Streets' }).click()
  await expect(page.getByText('OpenStreetMap')).toBeVisible()
  await expect
    .poll(() => services.heard.some(({ path }) => path.startsWith('/streetTiles/17/120590/78648')))
    .toBe(true)

  await setOnline(false)
  await expect(page.getByRole('button', { name: 'Try again' })).toBeVisible()
  await setOnline(true)
  await expect(page.getByRole('application', { name: 'Map' })).toBeVisible()
})

test('a setting is found while the map still waits for a position', async ({
  page,
  makeBoard,
  services,
}) => {
  void services
  await openTab(page, await makeBoard(), 'setup')
  await expect(page.locator('.tab-setup')).toBeVisible()
  await page.keyboard.press('Control+k')
  const search = page.getByRole('dialog', { name: 'Search settings' })
  await expect(search).toBeVisible()
  await page.keyboard.type('GPS protocol')
  await search.getByRole('listitem').first().getByRole('button').click()
  await expect(page.getByRole('main').getByText('Waiting for a position')).toBeVisible()
  await expect(page.locator('[data-setting-search-id*="configurationGPSProtocol"]')).toBeFocused()
})

test.describe('a save that fails at first', () => {
  test.use({ expectedErrors: [/Save failed/] })

  test('a receiver gets its port only when the pilot agrees', async ({
    page,
    makeBoard,
    services,
  }) => {
    void services
    const board = await makeBoard({ api: '1.49', gps: true })
    await openTab(page, board, 'gps')
    await choose(page, 'GPS serial port', 'UART3 (Video transmitter)')
    await choose(page, 'GPS protocol', 'NMEA')
    await expect(page.getByText('Use Galileo')).toHaveCount(0)
    const save = page.getByRole('button', { name: 'Save and Reboot' })
    await save.click()
    await page.getByRole('dialog').getByRole('button', { name: 'Go back' }).click()
    await expect(save).toBeEnabled()
    expect(codesOf(board)).not.toContain(223)
    expect(board.commands.filter((line) => line.startsWith('set'))).toEqual([])

    // The polling goes on after a save that has failed.
    board.faults.unsupported = { codes: [250], times: 1 }
    await save.click()
    await page.getByRole('dialog').getByRole('button', { name: 'Save anyway' }).click()
    await board.waitFor(250)
    await board.waitFor(164)
    await expect(save).toBeEnabled()
    await save.click()
    await board.waitFor(68)
    // The protocol; the board no longer configures the receiver.
    expect([...(board.settings.stored[132] ?? [])]).toEqual([0, 2, 0, 1, 1, 1])
    expect(board.commands).toContain('set gps_uart = UART3')
  })
})
