import type { Page } from '@playwright/test'
import {
  runFullMagCalibration,
  type MagSample,
} from '@/components/tabs/sensors/magnetometer/calibration'
import { eulerToMatrix } from '@/components/tabs/sensors/magnetometer/matrix'
import { magneticField } from '../test/board/motion'
import { startBoard } from '../test/board/startBoard'
import { randomSeries } from '../test/logs/generator'
import { busyShare, inBrowser } from './browser'
import { type Bench, milliseconds } from './measure'

const inclination = 62
const compass = {
  mounting: eulerToMatrix(10, 5, 30),
  hardIron: { x: 120, y: -60, z: 35 },
  softIron: { x: 1.1, y: 1, z: 0.95 },
  inclination,
  strength: 480,
}
const unturned = eulerToMatrix(0, 0, 0)

/** A craft that is turned about, with the noise of a real chip. */
function recording(count: number): MagSample[] {
  const random = randomSeries(5)
  const noise = () => (random() - 0.5) * 12
  return Array.from({ length: count }, (_, i) => {
    const attitude = {
      roll: random() * 360 - 180,
      pitch: random() * 180 - 90,
      heading: random() * 360,
    }
    const { x, y, z } = magneticField(attitude, compass, unturned, { x: 0, y: 0, z: 0 })
    return { x: x + noise(), y: y + noise(), z: z + noise(), ...attitude, timestamp: i * 100 }
  })
}

function compute(samples: MagSample[]) {
  const result = runFullMagCalibration({
    samples,
    currentMatrix: unturned,
    inclinationRad: (inclination * Math.PI) / 180,
  })
  if (!result.ok) throw new Error(result.error)
}

/** What it has to evaluate at most, as cheaply as that can be. */
const angles = () => {
  let sum = 0
  for (let i = 0; i < 7_600_000; i++) sum += Math.acos(((i % 2000) - 1000) / 1000)
  if (Number.isNaN(sum)) throw new Error('unreachable')
}
const baseline = { title: '7.6 million angles, in ms', run: () => milliseconds(angles) }

const seconds = Number(process.env.SENSORS_SECONDS ?? 60)

/** Runs a job while all graphs draw what is read every ten milliseconds. */
const withGraphs = (job: (page: Page) => Promise<number>) => () =>
  inBrowser(async (page, address) => {
    const board = await startBoard({ compass, gps: true })
    try {
      const status = board.settings.read(150)
      status[4] = 0xff // all sensors
      const rates = ['gyro', 'accel', 'mag', 'altitude', 'sonar', 'pitot', 'debug']
      const choices = {
        checkboxes: rates.map(() => true),
        rates: Object.fromEntries(rates.map((kind) => [kind, 10])),
      }
      await page.addInitScript((stored) => {
        localStorage.setItem('sensors_tab', JSON.stringify(stored))
      }, choices)
      // The model takes its time where no graphics chip draws it.
      await page.route('**/*.gltf', (route) => route.abort())
      await page.goto(`${address}?connect=${board.url}`)
      await page.getByRole('button', { name: 'Sensors', exact: true }).click()
      await page.getByRole('button', { name: 'Show Live Sensor Data' }).click()
      await page.locator('.tab-sensors canvas').nth(14).waitFor()
      await page.waitForTimeout(4000)
      return await job(page)
    } finally {
      await board.close()
    }
  })

/** The longest time in milliseconds for which the page did not react; 50 if it never took so long. */
const longestTask = (page: Page) =>
  page.evaluate(async (seconds) => {
    const tasks: number[] = [50]
    new PerformanceObserver((list) =>
      tasks.push(...list.getEntries().map(({ duration }) => duration)),
    ).observe({ type: 'longtask' })
    await new Promise((done) => setTimeout(done, seconds * 1000))
    return Math.max(...tasks)
  }, seconds)

const benches: Bench[] = [
  ...[300, 3000].map((count) => {
    const samples = recording(count)
    return {
      title: `Compass calibration from ${count} samples`,
      unit: 'ms',
      bar: 400,
      run: () => milliseconds(() => compute(samples)),
      baseline,
    }
  }),
  {
    title: 'All live graphs at 10 ms keep the page busy',
    unit: '%',
    bar: 50,
    run: withGraphs((page) => busyShare(page, seconds)),
    baseline,
  },
  {
    title: 'Longest task beside them',
    unit: 'ms',
    bar: 50,
    run: withGraphs(longestTask),
    baseline,
  },
]
export default benches
