/*
 * Measures the two tabs with a map: dragging a waypoint of a long flight plan, and following a
 * craft that keeps moving. Both go through onMap, which answers map requests itself and speeds up
 * the polling before the application loads. The second run is long, so its two benchmarks share
 * one result.
 */
import type { Page } from '@playwright/test'
import { type Board, heap, inTab, workFor } from './browser'
import { type Bench, median, once } from './measure'

/** Runs a job in a tab with a map, whose ground is green. */
const onMap = <T>(
  tab: string,
  job: (page: Page, board: Board) => Promise<T>,
  settings?: Record<string, unknown>,
) =>
  inTab(tab, job, {
    options: { gps: true },
    async prepare(_, page) {
      // Each https request gets the same green tile, so the figures do not depend on a network.
      // The header lets the page use a tile from another origin.
      await page.route(/^https:/, (route) =>
        route.fulfill({
          contentType: 'image/svg+xml',
          headers: { 'Access-Control-Allow-Origin': '*' },
          body: '<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256"><rect width="256" height="256" fill="green"/></svg>',
        }),
      )
      // The board is asked for the next position as soon as it has told the last.
      await page.addInitScript(() => {
        const { setInterval } = window
        // Only timers of exactly 100 ms are changed, to 1 ms; one of 250 ms stays as it is.
        window.setInterval = ((job: () => void, every: number) =>
          setInterval(job, every === 100 ? 1 : every)) as typeof window.setInterval
      })
    },
    settings,
  })

/**
 * Rows of 20, with 0.002 degrees between neighbours: number 150 stands in row 7, column 10, at
 * 46.014 and 6.02.
 */
const waypoints = Array.from({ length: 300 }, (_, order) => ({
  uid: `waypoint ${order}`,
  latitude: 46 + Math.floor(order / 20) / 500,
  longitude: 6 + (order % 20) / 500,
  altitude: 400,
  speed: 10,
  type: 'flyover',
  duration: 0,
  pattern: 'orbit',
  order,
}))

/** The median time in milliseconds that a frame takes while one of 300 waypoints moves. */
const dragWaypoint = onMap(
  'flight_plan',
  async (page) => {
    await page.getByRole('button', { name: 'Keep this one' }).click()
    const map = page.locator('.ol-viewport')
    await map.waitFor()
    const moved = page.locator('.tab-flight_plan li').nth(150)
    await moved.getByRole('button').first().click()
    await page.waitForTimeout(1500)
    await page.evaluate(() => {
      const times: number[] = []
      const { requestAnimationFrame } = window
      // Wrapped only now, so that frames drawn while the waypoint was being selected do not count.
      // Each callback is timed by itself.
      window.requestAnimationFrame = (draw) =>
        requestAnimationFrame((time) => {
          const start = performance.now()
          draw(time)
          times.push(performance.now() - start)
        })
      Object.assign(window, { times })
    })
    const { x = 0, y = 0, width = 0, height = 0 } = (await map.boundingBox()) ?? {}
    const before = await moved.textContent()
    await page.mouse.move(x + width / 2, y + height / 2)
    await page.mouse.down()
    // The pointer goes 100 pixels to the right in half-pixel steps, while it swings 30 pixels up
    // and down.
    for (let i = 1; i <= 200; i++)
      await page.mouse.move(x + width / 2 + i / 2, y + height / 2 + 30 * Math.sin(i / 10))
    const times = await page.evaluate(() => (window as unknown as { times: number[] }).times)
    await page.mouse.up()
    // A drag that missed the waypoint would give times as well, so its text in the list must have
    // changed.
    if ((await moved.textContent()) === before) throw new Error('The waypoint has not moved.')
    return median(times)
  },
  { flightPlans: { currentPlan: { waypoints } }, preflight_ip_geolocation_consent: true },
)

/** The milliseconds that the page works for one position, and by how much it grows with thousands. */
const followed = once(
  onMap('gps', async (page, board) => {
    await page.locator('.ol-viewport').waitFor()
    const told = () => board.requests.filter(({ code }) => code === 108).length
    // A copy, so that the board's own initial settings stay as they are while the position moves.
    const place = new DataView(board.settings.asNew(106).slice().buffer)
    const moving = setInterval(() => {
      place.setInt32(2, place.getInt32(2, true) + 100, true)
      board.settings.live[106] = new Uint8Array(place.buffer.slice(0))
    }, 10)
    try {
      await page.waitForTimeout(5000)
      // The heap comes first, as reading it takes over a second; requests made meanwhile must not
      // count as part of the measured work.
      const [before, first] = [await heap(page), told()]
      const worked = await workFor(page, () => page.waitForTimeout(15_000))
      const positions = told() - first
      // Seconds of work over the requests with code 108 seen in that time: 3 s for 3,000 of them
      // would be 1 ms each.
      return { time: (worked * 1000) / positions, growth: (await heap(page)) - before }
    } finally {
      clearInterval(moving)
    }
  }),
)

export default [
  {
    title: 'a frame while one of 300 waypoints is dragged',
    unit: 'ms',
    bar: 12,
    run: dragWaypoint,
  },
  {
    title: 'the map follows a position',
    unit: 'ms',
    bar: 3,
    run: async () => (await followed()).time,
  },
  {
    title: 'heap growth over thousands of them',
    unit: 'MB',
    bar: 2,
    run: async () => (await followed()).growth,
  },
] satisfies Bench[]
