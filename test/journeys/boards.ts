import type { Page } from '@playwright/test'
import { startBoard } from '../board/startBoard'
import { storeOf } from '../storeOf'
import { expect, startApp, test as base } from './app'

export { expect, startApp } from './app'

type Board = Awaited<ReturnType<typeof startBoard>>

/** Journeys with a flight controller. It fails them when it is sent what no board understands. */
export const test = base.extend<{ makeBoard: typeof startBoard }>({
  makeBoard: async ({}, use) => {
    const boards: Board[] = []
    await use(async (options) => {
      const board = await startBoard(options)
      boards.push(board)
      return board
    })
    for (const board of boards) {
      await board.close()
      board.check()
    }
  },
})

/** Connects to a board, and opens one of its tabs. */
export const openTab = (page: Page, board: Board, tab: string, settings = {}) =>
  startApp(
    page,
    { rememberLastTab: true, lastTab: `tab_${tab}`, ...settings },
    `?connect=${board.url}`,
  )

export async function choose(page: Page, list: string, option: string) {
  await page.getByRole('combobox', { name: list, exact: true }).click()
  await page.getByRole('option', { name: option, exact: true }).click()
}

/** The codes of the requests that the board has got, in their order. */
export const codesOf = ({ requests }: Board) => requests.map(({ code }) => code)

/** The lines of the status log, as text. */
export async function logLines(page: Page) {
  const log = await storeOf(page, 'log')
  return log.evaluate(({ entries }) =>
    entries.map(({ message }) => message.replace(/<[^>]*>/g, '')),
  )
}

/** Opens and closes the link. */
export const mainButton = (page: Page) => page.locator('button.main')

/** Everything that one can connect to. */
export const openDeviceMenu = (page: Page) => page.locator('button.arrow').click()

/** The count in the status bar, which expert mode shows. */
export const packetErrors = (page: Page) =>
  page.getByText('Packet error:').locator('..').locator('bdi')

/** The application is where it was before it connected, and can connect again. */
export async function expectDisconnected(page: Page) {
  await expect(page.locator('.tab-landing')).toBeVisible()
  await expect(mainButton(page)).toBeEnabled()
  await expect(mainButton(page)).not.toHaveText(/^Disconnect/)
  await expect(page.getByRole('button', { name: 'Setup', exact: true })).toHaveCount(0)
}
