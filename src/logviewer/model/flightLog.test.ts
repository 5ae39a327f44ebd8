/*
 * Builds small logs in memory, opens them through `FlightLog` and checks its answers about times,
 * frames, gaps, ranges and rates. Most cases start from `opened`, which requires the log to open
 * without error. Frames laid out with `nine` fall into chunks of four, four and one, so the
 * borders at frames 4 and 8 put carried values, event times and neighbours to the test.
 */
import { expect, test, vi } from 'vitest'
import { getFrameValue } from './frame'
import { FlightLog } from './flightLog'
import { endOfLog, frame, signed, smallLog, textBytes } from '../../../test/logs/smallLog'

const disarm = [...textBytes('E'), 15, 3]
/**
 * `signed` doubles a value that is not negative, so half of an even number comes out as the number
 * itself when read unsigned.
 */
const resume = (iteration: number, time: number) => [
  ...textBytes('E'),
  14,
  ...[iteration, time].flatMap((value) => signed(value / 2)),
]

function opened(...log: Parameters<typeof smallLog>): FlightLog {
  const flightLog = new FlightLog(smallLog(...log))
  expect(flightLog.getLogError(0)).toBe(false)
  expect(flightLog.openLog(0)).toBe(true)
  return flightLog
}

/** Nine intra frames, a millisecond apart, which make three chunks. */
const nine = Array.from({ length: 9 }, (_, i) => i)
const main = ['loopIteration', 'time']
const wholeLog = (log: FlightLog) => log.getChunksInTimeRange(log.getMinTime(), log.getMaxTime())

/** The values of one field in all frames. */
function valuesOf(log: FlightLog, name: string) {
  const field = log.getMainFieldIndexByName(name)
  return wholeLog(log).flatMap(({ frames }) => frames.map((values) => getFrameValue(values, field)))
}

test('carries slow and GPS values on, also into the next chunk', () => {
  const frames = nine.map((i) => frame('I', i, i * 1000))
  frames.splice(2, 0, frame('S', 7), frame('G', 1, 5), frame('H', 1, 1))
  // Three entries were put in before, so place 8 lies in front of frame 5. Frame 4, which opens
  // the second chunk, must still show 7.
  frames.splice(8, 0, frame('S', 8))
  const fields = {
    I: main,
    S: ['flightModeFlags'],
    G: ['time', 'GPS_numSat'],
    H: ['GPS_home[0]', 'GPS_home[1]'],
  }
  const log = opened(fields, frames)
  expect(log.getMainFieldNames().slice(0, 4)).toEqual([...main, 'flightModeFlags', 'GPS_numSat'])
  expect(valuesOf(log, 'flightModeFlags')).toEqual([null, null, 7, 7, 7, 8, 8, 8, 8])
  expect(valuesOf(log, 'GPS_numSat')).toEqual([null, null, 5, 5, 5, 5, 5, 5, 5])
  expect(valuesOf(log, 'nothing')).toEqual(nine.map(() => undefined))
})

test('gives events the time of the frame behind them', () => {
  const frames = nine.map((i) => frame('I', i, i * 1000))
  const log = opened({ I: main }, [
    disarm,
    ...frames.slice(0, 4),
    disarm,
    ...frames.slice(4),
    disarm,
    endOfLog,
  ])
  expect(log.getActivitySummary()).toMatchObject({
    times: [0, 4000, 8000],
    hasEvent: { 0: true, 2: true },
  })
  const times = wholeLog(log).map(({ events }) => events.map(({ time }) => time))
  // The disarm in front of frame 0 is in no chunk. The one between frames 3 and 4 stays with the
  // first chunk, though it has the 4000 of the frame behind it. The last disarm and the end of the
  // log have no frame behind them and take the 8000 of the last one.
  expect(times).toEqual([[4000], [], [8000, 8000]])
})

test('marks where frames are missing and leaves pauses out of the length', () => {
  const log = opened({ I: main }, [
    frame('I', 0, 1000),
    frame('I', 1, 2000),
    resume(50_000, 2_002_000),
    frame('I', 50_000, 2_003_000),
    frame('I', 3, 3000),
    frame('I', 50_001, 2_004_000),
  ])
  // Index 1 is the last frame before the pause. Index 2 is frame 50000, which is followed by one
  // that steps back to 3000.
  expect(wholeLog(log).map(({ gapStartsHere }) => gapStartsHere)).toEqual([{ 1: true, 2: true }])
  // The span from 1000 to 2,004,000, less the pause of 2,000,000, leaves 3000.
  expect(log.getActualLoggedTime()).toBe(2_003_000 - 2_000_000)
  expect(log.getActivitySummary().pauses).toEqual([{ start: 2000, end: 2_002_000 }])
})

test('brings stick commands to microseconds, in frames and ranges', () => {
  const sticks = ['rcCommand[0]', 'rcCommand[1]', 'rcCommand[2]', 'rcCommand[3]']
  const log = opened({ I: [...main, ...sticks] }, [frame('I', 0, 0, 2000, -2000, 0, 1000)], {
    rc_command_scale: '2000',
  })
  // Raw values are divided by the scale of 2000. A stick then spans 500 either way, while throttle
  // starts from 1000: 1000 / 2000 × 1000 + 1000 = 1500.
  expect(sticks.map((name) => valuesOf(log, name)[0])).toEqual([500, -500, 0, 1500])
  expect(log.getMinMaxForFieldDuringAllTime('rcCommand[3]')).toEqual({ min: 1500, max: 1500 })
  expect(log.getActivitySummary()).toMatchObject({ maxRC: [500] })
})

test('finds frames by time', () => {
  const log = opened(
    { I: main },
    nine.map((i) => frame('I', i, 1000 + i * 1000)),
  )
  // The answer is the last frame that is not later than the time: 5999 still belongs to the frame
  // at 5000, and nothing comes before 1000.
  const found = [999, 1000, 5999, 6000, 99_000].map((time) => log.getFrameAtTime(time)?.[0])
  expect(found).toEqual([undefined, 0, 4, 5, 8])

  // Smoothed chunks begin earlier by the width of the window.
  log.setFieldSmoothing({ 0: 3000 })
  expect(log.getSmoothedFrameAtTime(5500)?.[1]).toBe(5000)
  const around = log.getCurrentFrameAtTime(6500)
  expect([around?.previous, around?.current, around?.next].map((values) => values?.[1])).toEqual([
    5000, 6000, 7000,
  ])
  // 5000 and 8000 are the first and last frames of the second chunk, and neighbours are not taken
  // from other chunks.
  expect(log.getCurrentFrameAtTime(5000)?.previous).toBeUndefined()
  expect(log.getCurrentFrameAtTime(8000)?.next).toBeUndefined()
})

test('knows the range of a field over a stretch and over all time', () => {
  const log = opened(
    { I: main, G: ['time', 'GPS_speed'] },
    nine.flatMap((i) => [frame('G', 0, i * 10), frame('I', i, i * 1000)]),
  )
  const speed = log.getMainFieldIndexByName('GPS_speed') ?? -1
  // The frame at 2000 is still in force at 2500, so its 20 counts.
  expect(log.getMinMaxForFieldDuringTimeInterval('GPS_speed', 2500, 6000)).toEqual({
    min: 20,
    max: 60,
  })
  log.setFieldSmoothing({ [speed]: 1000 })
  // The all-time range of a logged field comes from the statistics of the log, so averaging does
  // not narrow it.
  expect(log.getMinMaxForFieldDuringAllTime('GPS_speed')).toEqual({ min: 0, max: 80 })
  expect(log.getMinMaxForFieldDuringAllTime('nothing')).toBeUndefined()
})

test('leaves out of a range what the log had not given yet', () => {
  const frames = nine.map((i) => frame('I', i, i * 1000))
  frames.splice(5, 0, frame('G', 0, -338_600_000))
  // Frames 5 and 6 carry the first value, 7 and 8 the second. A missing value counted as 0 would
  // show up as the maximum, since both are negative.
  frames.splice(8, 0, frame('G', 0, -338_500_000))
  const log = opened({ I: main, G: ['time', 'GPS_coord[0]'] }, frames)
  const range = { min: -338_600_000, max: -338_500_000 }
  const field = log.getMainFieldIndexByName('GPS_coord[0]') ?? -1
  for (const halfWindow of [0, 1000]) {
    log.setFieldSmoothing({ [field]: halfWindow })
    expect(log.getMinMaxForFieldDuringAllTime('GPS_coord[0]')).toEqual(range)
    expect(log.getMinMaxForFieldDuringTimeInterval('GPS_coord[0]', 0, 8000)).toEqual(range)
    expect(log.getMinMaxForFieldDuringTimeInterval('GPS_coord[0]', 0, 4000)).toBeUndefined()
  }
})

test('leaves out of a range the place of a receiver without a fix', () => {
  // The zeros would be the maximum of the negative coordinates and the minimum of the altitudes,
  // so both ends are tested.
  const places = [
    [0, 0],
    [-338_600_000, 4800],
    [-338_500_000, 5200],
  ]
  const frames = places.flatMap((place, i) => [frame('G', 0, ...place), frame('I', i, i * 1000)])
  const log = opened({ I: main, G: ['time', 'GPS_coord[0]', 'GPS_altitude'] }, frames)
  const ranges = ['GPS_coord[0]', 'GPS_altitude'].map((name) => {
    log.setFieldSmoothing({ [log.getMainFieldIndexByName(name) ?? -1]: 1000 })
    return log.getMinMaxForFieldDuringAllTime(name)
  })
  expect(ranges).toEqual([
    { min: -338_600_000, max: -338_500_000 },
    { min: 4800, max: 5200 },
  ])
})

test.each([
  ['logged', ['GPS_speed', 'GPS_altitude'], 0],
  ['computed', ['rcCommands[0]', 'rcCommands[1]'], 1],
])('reads a log no more than needed for the ranges of %s fields', (_, names, times) => {
  const log = opened(
    { I: [...main, 'setpoint[0]', 'setpoint[1]'], G: ['time', 'GPS_speed', 'GPS_altitude'] },
    nine.flatMap((i) => [frame('G', 0, i, -i), frame('I', i, i * 1000, i, -i)]),
    { 'Firmware revision': 'Dravolinex 4.5.0' },
  )
  const walk = vi.spyOn(log, 'walkChunks')
  const ranges = [...names, ...names].map((name) => {
    // The graphs set their smoothing again whenever one of them changes.
    log.setFieldSmoothing({ 0: 3000 })
    return log.getMinMaxForFieldDuringAllTime(name)
  })
  expect(ranges.map((range) => range?.max)).toEqual([8, 0, 8, 0])
  // Computed fields that are not smoothed are gathered in one walk and kept, so four requests need
  // just one. Logged fields have their range in the statistics and need none.
  expect(walk).toHaveBeenCalledTimes(times)
})

test.each([
  ['GPS_speed', 0],
  ['axisError[0]', 1],
])('reads a log no more than needed for %s without any value', (name, times) => {
  const log = opened(
    { I: [...main, 'gyroADC[0]'], G: ['time', 'GPS_speed'] },
    [frame('I', 0, 0, 5)],
    { gyro_scale: '0x7fc00000' },
  )
  const walk = vi.spyOn(log, 'walkChunks')
  const ranges = [1, 2].map(() => log.getMinMaxForFieldDuringAllTime(name))
  expect(ranges).toEqual([undefined, undefined])
  // The first request remembers that there is no range. The lookup asks whether the field was
  // stored, not whether it has a value, and so spares the second walk.
  expect(walk).toHaveBeenCalledTimes(times)
})

test('walks through a stretch of the log by the same chunks as a request for it', () => {
  const frames = nine.map((i) => frame('I', i, i * 1000))
  const log = opened({ I: main }, frames)
  const stretches = [[], [-5000, -1], [3999, 4000], [4000, 7999], [99_000, 99_001]]
  for (const [start = -Infinity, end = Infinity] of stretches) {
    const numbers = Array.from(log.walkChunks(start, end), (chunk) => {
      // A request in between leaves the walked chunk alone.
      log.getFrameAtTime(8000)
      return chunk.frames.map(([iteration]) => iteration)
    })
    const asked = log.getChunksInTimeRange(start, end)
    expect(numbers).toEqual(asked.map((chunk) => chunk.frames.map(([iteration]) => iteration)))
  }
  expect([...new FlightLog(new Uint8Array()).walkChunks()]).toEqual([])
})

test('tells the logging rate and the cells of the battery', () => {
  const header = {
    'Firmware revision': 'Dravolinex 4.5.0',
    'P interval': '1/2',
    looptime: '125',
    pid_process_denom: '2',
    vbatref: '168',
    vbatcellvoltage: '33,35,43',
  }
  const frames = (step: number) => nine.map((i) => frame('I', i, i * step, 160))
  const fields = { I: [...main, 'vbatLatest'] }
  const log = opened(fields, frames(500), header)
  // 8000 loops a second, halved by the interval of 1/2 and again by the denominator of 2.
  expect(log.getBlackboxRate()).toBe(2000)
  // Nine rows in 8 × 500 = 4000 microseconds. That is 11 % off the configured rate, and the limit
  // is 5 %. A step of 550 gives about 2045, which is 2 % off.
  expect(log.getActualLogRate()).toBe(2250)
  expect(log.isWrongLogRate()).toBe(true)
  expect(opened(fields, frames(550), header).isWrongLogRate()).toBe(false)
  // Four cells of 43 make 172, the first product above 168.
  expect(log.getNumCellsEstimate()).toBe(4)
  const bare = opened(
    { I: main },
    frames(500).map((bytes) => bytes.slice(0, -2)),
  )
  // A missing rate counts as 0, which is 100 % off the actual one and so reported as wrong.
  expect([bare.getBlackboxRate(), bare.isWrongLogRate()]).toEqual([null, true])
  expect(bare.getNumCellsEstimate()).toBe(false)
})

test('answers for a file without logs', () => {
  const log = new FlightLog(new Uint8Array(textBytes('# dump')))
  expect([log.getLogCount(), log.openLog(0), log.hasGpsData()]).toEqual([0, false, false])
  expect([log.getMinTime(), log.getMaxTime(), log.getChunksInTimeRange(0, 1)]).toEqual([0, 0, []])
})
