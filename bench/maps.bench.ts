import type { Page } from '@playwright/test'
import { startBoard } from '../test/board/startBoard'
import { inBrowser } from './browser'
import type { Bench } from './measure'

declare const gc: () => void

type Board = Awaited<ReturnType<typeof startBoard>>

/** An hour's worth. */
const updates = Number(process.env.GPS_UPDATES ?? 36_000)

/** Runs a job in a tab with a map, whose ground is green. */
const onMap = (tab: string, job: (page: Page, board: Board) => Promise<number>, settings = {}) =>
  inBrowser(async (page, address) => {
    const board = await startBoard({ gps: true })
    try {
      await page.route(/^https:/, (route) =>
        route.fulfill({
          contentType: 'image/svg+xml',
          headers: { 'Access-Control-Allow-Origin': '*' },
          body: '<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256"><rect width="256" height="256" fill="green"/></svg>',
        }),
      )
      await page.addInitScript(
        (stored) => {
          for (const [key, value] of Object.entries(stored))
            localStorage.setItem(key, JSON.stringify(value))
          // The board is asked for the next position as soon as it has told the last.
          const { setInterval } = window
          window.setInterval = ((job: () => void, every: number) =>
            setInterval(job, every === 100 ? 1 : every)) as typeof window.setInterval
        },
        { rememberLastTab: true, lastTab: `tab_${tab}`, ...settings },
      )
      await page.goto(`${address}?connect=${board.url}`)
      return await job(page, board)
    } finally {
      await board.close()
    }
  })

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
const dragWaypoint = () =>
  onMap(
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
      for (let i = 1; i <= 200; i++)
        await page.mouse.move(x + width / 2 + i / 2, y + height / 2 + 30 * Math.sin(i / 10))
      const times = await page.evaluate(() => (window as unknown as { times: number[] }).times)
      await page.mouse.up()
      if ((await moved.textContent()) === before) throw new Error('The waypoint has not moved.')
      return times.sort((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0
    },
    { flightPlans: { currentPlan: { waypoints } }, preflight_ip_geolocation_consent: true },
  )

/** The milliseconds that the page works for one position. Fails when it keeps something of each. */
const followCraft = () =>
  onMap('gps', async (page, board) => {
    await page.locator('.ol-viewport').waitFor()
    const told = () => board.requests.filter(({ code }) => code === 108).length
    const session = await page.context().newCDPSession(page)
    await session.send('Performance.enable')
    async function worked() {
      const { metrics } = await session.send('Performance.getMetrics')
      const read = (name: string) => metrics.find((metric) => metric.name === name)?.value ?? 0
      return { time: read('TaskDuration') * 1000, listeners: read('JSEventListeners') }
    }
    const heap = () =>
      page.evaluate(() => {
        gc()
        const { memory } = performance as Performance & { memory: { usedJSHeapSize: number } }
        return memory.usedJSHeapSize / 1e6
      })
    const place = new DataView(board.settings.asNew(106).slice().buffer)
    const moving = setInterval(() => {
      place.setInt32(2, place.getInt32(2, true) + 100, true)
      board.settings.live[106] = new Uint8Array(place.buffer.slice(0))
    }, 10)
    try {
      await page.waitForTimeout(5000)
      const [before, memory, first] = [await worked(), await heap(), told()]
      while (told() < first + updates) await page.waitForTimeout(500)
      const [after, more] = [await worked(), (await heap()) - memory]
      if (more > 5) throw new Error(`${more.toFixed(1)} MB more are in use.`)
      if (after.listeners > before.listeners + 20) throw new Error('There are more listeners.')
      return (after.time - before.time) / (told() - first)
    } finally {
      clearInterval(moving)
    }
  })

/** As many circles on a plain canvas. */
const drawCircles = () =>
  inBrowser((page) =>
    page.evaluate(() => {
      const context = document.createElement('canvas').getContext('2d')
      const start = performance.now()
      for (let i = 0; i < 300; i++) {
        context?.beginPath()
        context?.arc(i, i % 150, 10, 0, 7)
        context?.fill()
      }
      return performance.now() - start
    }),
  )
const baseline = { title: '300 circles on a canvas', run: drawCircles }

export default [
  {
    title: 'a frame while one of 300 waypoints is dragged',
    unit: 'ms',
    bar: 12,
    run: dragWaypoint,
    baseline,
  },
  { title: 'the map follows a position', unit: 'ms', bar: 3, run: followCraft, baseline },
] satisfies Bench[]
