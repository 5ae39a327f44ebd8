/*
 * Checks that the ports tab turns the board's list of peripherals into tiles, and that a tile
 * leads to the tab where its device is set up. The first test adds lines with markup to that list,
 * which must appear as plain text. The second uses firmware just below the version the list needs.
 */
import { expect, openTab, test } from './boards'

test('the ports tab shows what is connected, and leads to where it is set up', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard({ api: '1.49', gps: true })
  const { peripherals } = board.firmware.commands
  const attack = '<img src=x onerror=alert(1)>'
  // Keeps the board's own lines and adds three. Parentheses are taken out of the text wherever it
  // stands inside a pair of them, so that the line's own pair stays the only one there.
  board.firmware.commands.peripherals = (...given) => [
    ...(peripherals?.(...given) ?? []),
    `serial SOFT2 (${attack.replace(/[()]/g, '')}): ${attack}`,
    `can node 44: ${attack} (${attack.replace(/[()]/g, '')}) ${attack}`,
    `mag: ${attack}`,
  ]
  await openTab(page, board, 'ports')
  const tile = (title: string) =>
    page.locator('[data-ui-box]').filter({ has: page.getByText(title, { exact: true }) })

  await expect(tile('UART4')).toContainText(/ESC sensor.*Telemetry 1/)
  await expect(
    tile('UART6').getByRole('button', { name: /^Assigned, but not in use/ }),
  ).toBeVisible()
  await expect(tile('SOFTSERIAL1')).toContainText(/feature is off.*Nothing assigned/)
  await expect(tile('Node 43')).toContainText(/Pitot tube.*WARNING, INITIALIZATION.*AIRSPEED/)
  await expect(tile('Gyroscope 2')).toContainText('BMI270 — SPI4')
  // The added magnetometer line can bring a second tile of this title, so the first is taken.
  await expect(tile('Magnetometer').first()).toContainText(/IST8310.*not found/)
  // One from the serial line, two from the CAN line and one from the magnetometer line. The two
  // copies without parentheses do not match.
  await expect(page.getByText(attack)).toHaveCount(4)
  await expect(page.locator('img[src=x]')).toHaveCount(0)

  await page.getByRole('button', { name: 'Configure: GPS' }).first().click()
  await expect(page.locator('.tab-gps')).toBeVisible()
})

test('the ports tab says when the board cannot tell what is connected', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard({ api: '1.49', firmware: '4.5.3' })
  await openTab(page, board, 'ports')
  await expect(page.getByText('That needs firmware 4.5.4 or newer.')).toBeVisible()
})
