/*
 * Measures the compass calibration and the live graphs of the sensors tab. The calibration runs
 * here on made-up samples whose distortion is known. The graphs run in a browser against a board
 * with the same compass, and one watched run serves both of their figures.
 */
import {
  runFullMagCalibration,
  type MagSample,
} from '@/components/tabs/sensors/magnetometer/calibration'
import { eulerToMatrix } from '@/components/tabs/sensors/magnetometer/matrix'
import { magneticField } from '../test/board/motion'
import { randomSeries } from '../test/logs/generator'
import { inTab, watch } from './browser'
import { type Bench, milliseconds, once } from './measure'

/**
 * In degrees, and used twice: for the field that is simulated and, in radians, for the
 * calibration. The two must agree.
 */
const inclination = 62
const compass = {
  mounting: eulerToMatrix(10, 5, 30),
  hardIron: { x: 120, y: -60, z: 35 },
  softIron: { x: 1.1, y: 1, z: 0.95 },
  inclination,
  strength: 480,
}
/**
 * No turn about any axis, so the samples count as taken with an unrotated compass.
 */
const unturned = eulerToMatrix(0, 0, 0)

/** A craft that is turned about, with the noise of a real chip. */
function recording(count: number): MagSample[] {
  const random = randomSeries(5)
  // Centred on zero: a random number from 0 to 1 gives between -6 and 6.
  const noise = () => (random() - 0.5) * 12
  return Array.from({ length: count }, (_, i) => {
    const attitude = {
      roll: random() * 360 - 180,
      pitch: random() * 180 - 90,
      heading: random() * 360,
    }
    const { x, y, z } = magneticField(attitude, compass, unturned, { x: 0, y: 0, z: 0 })
    // The attitude is stored without noise; only the field is disturbed. Samples lie 100 ms apart,
    // so 3000 of them span about five minutes.
    return { x: x + noise(), y: y + noise(), z: z + noise(), ...attitude, timestamp: i * 100 }
  })
}

function compute(samples: MagSample[]) {
  const result = runFullMagCalibration({
    samples,
    currentMatrix: unturned,
    inclinationRad: (inclination * Math.PI) / 180,
  })
  // A calibration that gives up early would look fast, so it fails the benchmark instead.
  if (!result.ok) throw new Error(result.error)
}

const graphs = ['gyro', 'accel', 'mag', 'altitude', 'sonar', 'pitot', 'debug']

/** All graphs draw what is read every ten milliseconds. */
const watched = once(
  inTab(
    'sensors',
    async (page) => {
      await page.getByRole('button', { name: 'Show Live Sensor Data' }).click()
      // Counts from zero, so this waits for the fifteenth canvas, by which time the graphs before
      // it are there too.
      await page.locator('.tab-sensors canvas').nth(14).waitFor()
      await page.waitForTimeout(4000)
      return watch(page)
    },
    {
      options: { compass, gps: true },
      prepare(board) {
        // The reply is changed in place, before the tab asks for it.
        const status = board.settings.read(150)
        status[4] = 0xff // all sensors
      },
      settings: {
        sensors_tab: {
          checkboxes: graphs.map(() => true),
          rates: Object.fromEntries(graphs.map((kind) => [kind, 10])),
        },
      },
    },
  ),
)

const benches: Bench[] = [
  ...[300, 3000].map((count) => {
    // Made while the list is built, outside the measured time, and used again if the benchmark is
    // run again.
    const samples = recording(count)
    return {
      title: `Compass calibration from ${count} samples`,
      unit: 'ms',
      bar: 400,
      run: () => milliseconds(() => compute(samples)),
    }
  }),
  {
    title: 'All live graphs at 10 ms keep the page busy',
    unit: '%',
    bar: 50,
    run: async () => (await watched()).busy,
  },
  {
    title: 'Longest task beside them',
    unit: 'ms',
    bar: 50,
    run: async () => (await watched()).longest,
  },
]
export default benches
