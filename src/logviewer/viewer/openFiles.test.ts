// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { FlightLog } from '@/logviewer/model/flightLog'
import { computeFieldStats } from '@/logviewer/player/fieldStats'
import { refreshFieldTables } from '@/logviewer/player/fieldTables'
import { useBlackboxLogStore } from '@/logviewer/stores/blackboxLog'
import { useGraphStore } from '@/logviewer/stores/graph'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { frame, smallLog } from '../../../test/logs/smallLog'
import { getActivityRange } from './activity'
import { speedScale, zoomScale } from './controls/sliderScales'
import { classifyViewerFile, endReading, loadFiles } from './files'
import { describeLog } from './openLog'

// A fresh store for each test, so that no log or setting of one reaches the next.
beforeEach(() => setActivePinia(createPinia()))

it.each([
  ['flight.DVL', 1, 'log'],
  ['clip.Mp4', 1, 'video'],
  ['setup.JSON', 1, 'workspaces'],
  ['LOG00012.001', 5e6, 'log'],
  ['holiday.mkv', 2e7, 'video'],
])('takes %s of %i bytes for a %s', (name, size, kind) => {
  expect(classifyViewerFile({ name, size })).toBe(kind)
})

/** A file whose first bytes are these, once they are there. */
function fileWith(name: string, begin: string | Promise<string>) {
  // The own text method hides that of the blob, and slice gives this part whatever range is asked
  // for. A test thus decides when the beginning of a file can be read, while the file itself stays
  // empty.
  const part = Object.assign(new Blob(), { text: async () => begin })
  return Object.assign(new File([], name), { slice: () => part })
}

// The slow log is always chosen first, and the second choice comes while its beginning is still
// awaited. Another log or the end of reading must keep it from being read; a dump must not, as it
// does not take the place of a log.
it.each([
  ['another file', () => loadFiles([fileWith('newer.bbl', '')]), ['newer.bbl']],
  ['the log of the board', () => endReading(), []],
  ['a configuration dump', () => loadFiles([fileWith('dump.txt', '# dump')]), ['late.bbl']],
])(
  'reads the right log when a file wakes up after the choice of %s',
  async (_, choose, expected) => {
    const read: string[] = []
    class Reader {
      /**
       * Stands in for the worker and only notes which file it was told to read, in order.
       */
      postMessage = ({ file }: { file: File }) => read.push(file.name)
      terminate() {}
    }
    vi.stubGlobal('Worker', Reader)
    const begin = new Promise<string>((resolve) => setTimeout(resolve, 10, ''))
    loadFiles([fileWith('late.bbl', begin)])
    choose()
    await begin
    // The code under test goes on in promise callbacks after the beginning is there; a turn of the
    // timer lets these run before the names are compared.
    await new Promise((resolve) => setTimeout(resolve))
    expect(read).toEqual(expected)
    vi.unstubAllGlobals()
  },
)

/**
 * The log is opened at index 0 before the store gets it, so whatever reads the store finds one
 * that is ready.
 */
function open(bytes: Uint8Array) {
  const log = new FlightLog(bytes)
  log.openLog(0)
  useBlackboxLogStore().flightLog = log
  return log
}

it('takes the mean of the values that there are', async () => {
  const log = open(
    smallLog(
      { I: ['loopIteration', 'time', 'rssi'], S: ['vbatLatest'], G: ['time', 'GPS_altitude'] },
      [
        frame('I', 0, 1000, 10),
        frame('I', 1, 2000, 20),
        frame('G', 2500, 300),
        frame('I', 2, 3000, 60),
        frame('G', 3500, 500),
        frame('I', 3, 4000, 70),
      ],
    ),
  )
  // Each mean divides by the frames that carry the field: (10 + 20 + 60 + 70) / 4 = 40 for rssi,
  // but (300 + 500) / 2 = 400 for the altitude, which came only twice. The slow field vbatLatest
  // is declared but has no frame, and so gets no row.
  expect(await computeFieldStats(log)).toEqual([
    { name: 'rssi', min: 10, max: 70, mean: 40 },
    { name: 'GPS_altitude', min: 300, max: 500, mean: 400 },
  ])
})

it('writes the statistics in the units that the pilot has chosen since', async () => {
  const store = useBlackboxLogStore()
  const log = open(smallLog({ I: ['loopIteration', 'time', 'baroAlt'] }, [frame('I', 0, 0, 1000)]))
  store.currentBlackboxTime = log.getMinTime()
  useGraphStore().hasTableOverlay = true
  refreshFieldTables()
  // The first figures come some time after the call, hence the wait.
  await vi.waitFor(() => expect(store.fieldStats[0]?.max).toBe('10.00 m (1000)'))
  useSettingsStore().saveSetting('altitudeUnits', 2)
  refreshFieldTables()
  // No wait here: the same raw 1000 must read in feet as soon as the call returns.
  expect(store.fieldStats[0]?.max).toBe('32.80 ft (1000)')
})

it('tells what is known of a log, and scales its seek bar to what that shows', () => {
  const log = open(
    smallLog(
      { I: ['loopIteration', 'time', 'vbatLatest'] },
      [frame('I', 0, 0, 1600), frame('I', 1, 500, 1600)],
      {
        'Firmware revision': 'Dravolinex 2026.6.0 (abc) STM32H743',
        'Craft name': 'Sparrow',
        looptime: '125',
        pid_process_denom: '2',
        'P interval': '1/2',
        vbatref: '1680',
        vbatcellvoltage: '330,350,430',
        motorOutput: '158,2047',
      },
    ),
  )
  // A looptime of 125 μs makes 8 kHz, the denominator of 2 halves that to 4 kHz, and logging every
  // second one of those leaves 2000 Hz.
  expect(describeLog(log)).toMatchObject({
    statusVersion: 'Sparrow : Dravolinex 2026.6.0 (abc) STM32H743',
    statusLooptime: '125μS (8kHz/4kHz)',
    statusLograte: 'Sample Rate : 1/2 (2000Hz)',
  })
  // The throttle spans the two ends of motorOutput, and the motor difference runs from 0 to the
  // distance between them, 2047 - 158 = 1889.
  expect(getActivityRange(log, 'avgThrottle')).toEqual([158, 2047])
  expect(getActivityRange(log, 'maxMotorDiff')).toEqual([0, 1889])
  expect(getActivityRange(log, 'maxRC')).toEqual([0, 500])
})

// The speed rows show two slopes: 45 percent over the first 50 positions, but 100 percent over the
// last 50. Each pair is checked in both directions and exactly, so a rounding error in either one
// fails.
it.each([
  [speedScale, 0, 10],
  [speedScale, 50, 55],
  [speedScale, 150, 200],
  [speedScale, 200, 300],
  [zoomScale, 200, 1000],
  [zoomScale, 100, 100],
])('maps both ways between slider and percent (%#)', (scale, position, percent) => {
  expect(scale.toValue(position)).toBe(percent)
  expect(scale.toPosition(percent)).toBe(position)
})
