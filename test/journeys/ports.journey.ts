/*
 * Checks what the ports tab sends when it is saved: the whole port table, then the features that
 * follow from it, then a restart. Both tests prepare the board's table before the tab opens,
 * change ports through the page and wait for message 68 before they finish. The second makes sure
 * that the last MSP port is not lost without a question.
 */
import type { Page } from '@playwright/test'
import { choose, codesOf, expect, logLines, openTab, test } from './boards'

const save = (page: Page) => page.getByRole('button', { name: 'Save and Reboot' })

test('the board gets the whole table, the features that follow, and restarts', async ({
  page,
  makeBoard,
}) => {
  const board = await makeBoard({ api: '1.47' })
  // UART2 speaks MSP and sends telemetry (LTM).
  const ports = board.settings.read(4105)
  ports[20] = 0b10001
  // UART3 moves a gimbal, of which the table knows nothing.
  ports[31] = 0b100
  // Its VTX table has no power levels.
  board.settings.read(88)[14] = 0
  await openTab(page, board, 'ports')

  const msp = page.getByRole('switch', { name: 'UART2, MSP' })
  await expect(msp).toBeChecked()
  await expect(save(page)).toBeDisabled()
  await expect(page.getByText('no VTX table')).toBeVisible()
  await choose(page, 'UART2, Peripheral', 'VTX SmartAudio')
  // One port cannot do both, so the new peripheral takes MSP and telemetry off it.
  await expect(msp).not.toBeChecked()
  await expect(
    page.getByRole('combobox', { name: 'UART2, Telemetry output', exact: true }),
  ).toHaveText('None')
  await expect(page.getByRole('switch', { name: 'USB VCP, MSP' })).toBeDisabled()
  await expect(page.getByRole('switch', { name: 'UART2, Receiver' })).toBeDisabled()
  await choose(page, 'UART2, MSP, baud rate', '9600')
  await choose(page, 'UART2, Telemetry output, baud rate', '460800')
  await choose(page, 'UART2, Sensor input, baud rate', 'AUTO')
  await choose(page, 'UART2, Peripheral, baud rate', '2470000')

  // A copy of the table in which UART2 alone changes, so the gimbal bit of UART3 must come back as
  // it was.
  const expected = Uint8Array.from(ports)
  // UART2's entry has its functions in four bytes from 20 on, low byte first, and its four baud
  // rates after them.
  expected.set([0, 8, 0, 0, 1, 4, 9, 15], 20)
  const features = Uint8Array.from(board.settings.read(36))
  await save(page).click()
  await board.waitFor(68)
  expect(board.settings.stored[4105]).toEqual(expected)
  // UART4 carries ESC telemetry.
  features.set([0b11000], 3)
  expect(board.settings.stored[36]).toEqual(features)
  expect(await logLines(page)).toContain('Ports saved; the flight controller reboots')
})

test('the last port to speak MSP is given away only when the pilot agrees', async ({
  page,
  makeBoard,
}) => {
  // The table below starts with the number of ports, 2, followed by nine bytes for each. UART1 has
  // the function bit for MSP and UART2 has none, so giving UART1 away leaves no MSP port.
  const board = await makeBoard({ api: '1.47' })
  // It has no USB port of its own: UART1 leads to this computer.
  board.settings.live[4105] = Uint8Array.from([
    2, 0, 1, 0, 0, 0, 5, 4, 0, 5, 1, 0, 0, 0, 0, 5, 4, 0, 5,
  ])
  await openTab(page, board, 'ports')
  await choose(page, 'UART1, Peripheral', 'VTX SmartAudio')
  await save(page).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Go back' }).click()
  await expect(save(page)).toBeEnabled()
  // Going back must send nothing, and the choice stays in the page to be saved later.
  expect(codesOf(board)).not.toContain(4106)
  // With MSP on UART2, the same save goes through without a question.
  await page.getByRole('switch', { name: 'UART2, MSP' }).click()
  await save(page).click()
  await board.waitFor(68)
})
