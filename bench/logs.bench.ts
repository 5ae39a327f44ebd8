import { writeFileSync } from 'node:fs'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { findTrack } from '@/logviewer/graphs/flightTrack'
import { FlightLog } from '@/logviewer/model/flightLog'
import { longLog } from '../test/logs/longLog'
import { type Bench, milliseconds } from './measure'

const megabyte = 2 ** 20

const log = new FlightLog(longLog(100))

setFlagsFromString('--expose-gc')
const collectGarbage: () => void = runInNewContext('gc')

/** Seconds that a job takes, and the most megabytes that it can have needed at any time. */
async function measured(job: () => unknown) {
  collectGarbage()
  // The system keeps the peak of the whole process, with all benchmarks that ran before.
  if (process.platform === 'linux') writeFileSync('/proc/self/clear_refs', '5')
  const { rss, heapTotal, heapUsed } = process.memoryUsage()
  const seconds = (await milliseconds(job)) / 1000
  const taken = process.resourceUsage().maxRSS * 1024 - rss
  // The job may have filled the room that the heap had to spare, too.
  return { seconds, megabytes: (taken + heapTotal - heapUsed) / megabyte }
}

/** Opens the log anew with ten smoothed fields; gives what asks for a second of it. */
function smoothedSecond() {
  log.openLog(0)
  const names = [0, 1, 2].flatMap((i) => [`gyroADC[${i}]`, `axisP[${i}]`, `debug[${i}]`])
  const columns = [...names, 'heading[0]'].map((name) => log.getMainFieldIndexByName(name))
  log.setFieldSmoothing(Object.fromEntries(columns.map((column) => [column, 5000])))
  return (time: number) => log.getSmoothedChunksInTimeRange(time, time + 1e6)
}

/** The mean time of asking for the seconds that begin at these times. */
async function meanTime(times: number[]): Promise<number> {
  const ask = smoothedSecond()
  ask(times.at(-1) ?? 0)
  return (await milliseconds(() => times.forEach(ask))) / times.length
}

const startTimes = (count: number, step: number) =>
  Array.from({ length: count }, (_, i) => 100e6 + i * step)

let indexing: Awaited<ReturnType<typeof measured>>
let ranging: Awaited<ReturnType<typeof measured>>

const benches: Bench[] = [
  {
    title: '100 MB log: listing it',
    unit: 's',
    bar: 5,
    run: async () => {
      indexing = await measured(() => log.getLogError(0))
      return indexing.seconds
    },
  },
  {
    title: '100 MB log: most memory for listing it',
    unit: 'MB',
    bar: 100,
    run: () => indexing.megabytes,
  },
  {
    title: 'A smoothed second of the log, anywhere',
    unit: 'ms',
    bar: 20,
    run: () => meanTime(startTimes(50, 15e6)),
  },
  {
    title: 'The same while scrolling by 16 ms',
    unit: 'ms',
    bar: 2,
    run: () => meanTime(startTimes(1000, 16e3)),
  },
  {
    title: 'The same standing still',
    unit: 'ms',
    bar: 0.1,
    run: () => meanTime(startTimes(1000, 0)),
  },
  {
    title: '100 MB log: range of GPS_speed',
    unit: 's',
    bar: 8,
    run: async () => {
      log.openLog(0)
      ranging = await measured(() => log.getMinMaxForFieldDuringAllTime('GPS_speed'))
      return ranging.seconds
    },
  },
  {
    title: '100 MB log: most memory for that range',
    unit: 'MB',
    bar: 200,
    run: () => ranging.megabytes,
  },
  {
    title: 'The same range asked again',
    unit: 'ms',
    bar: 1,
    run: () => milliseconds(() => log.getMinMaxForFieldDuringAllTime('GPS_speed')),
  },
  {
    title: '100 MB log: its track on the map',
    unit: 'ms',
    bar: 250,
    run: () => milliseconds(() => findTrack(log)),
  },
]
export default benches
