import { mergeTests } from '@playwright/test'
import { expect, startApp, test as withBoards } from './boards'
import { test as withServices } from './services'

const test = mergeTests(withBoards, withServices)
const getText = 0x3006
const build = 'GET /build/api/builds/5d0f6c1be2a84793b0c6d1f27e98a453/json'

test('the build service knows what is in the firmware of a board that cannot say', async ({
  page,
  makeBoard,
  services,
}) => {
  services.next(build, { body: { request: { options: ['USE_GPS'] } } })
  const board = await makeBoard({ api: '1.45' })
  await startApp(page, {}, `?connect=${board.url}`)
  await expect(page.getByRole('navigation').getByRole('button', { name: 'GPS' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Video Transmitter' })).toHaveCount(0)

  const reports = services.heard.map(({ body }) => body).filter((body) => body.includes('Loaded'))
  expect(reports).toHaveLength(1)
  expect(reports[0]).toContain('"boardName":"Wren 7"')
  expect(reports[0]).not.toContain('120abc')
})

test('a silent build service does not keep a board waiting', async ({
  page,
  makeBoard,
  services,
}) => {
  services.next(build, { delay: 60_000 })
  const board = await makeBoard({ api: '1.45' })
  await startApp(page, {}, `?connect=${board.url}`)
  await expect(page.getByRole('button', { name: 'Video Transmitter' })).toBeVisible()
  // The service is asked between these texts. All else takes as long as the machine does.
  const [buildKey, craftName] = board.requests.filter(({ code }) => code === getText)
  expect((craftName?.time ?? Infinity) - (buildKey?.time ?? 0)).toBeLessThan(6000)
})
