/*
 * Checks the loader against logs that are generated in memory with known vibrations, setpoints and
 * motor speeds. Most cases go through one helper, which opens a fresh loader, chooses a field and
 * loads one view. The expected numbers follow from the generated flight, save those of the
 * density, which come from another program. The last cases feed logs that lack samples or fields,
 * where each view must still come out without NaN.
 */
import { beforeAll, describe, expect, it, vi } from 'vitest'
import { ExpoLookupCurve } from '@/logviewer/graphs/expoLookupCurve'
import { FlightLog } from '@/logviewer/model/flightLog'
import { writeLog, type MainField } from '../../../test/logs/generator'
import { spectrumTypes, type HeatMap, type PowerDensity, type SpectrumData } from './spectrumData'
import { SpectrumDataLoader } from './spectrumDataLoader'

const field = (name: string, value: MainField['value']): MainField => ({
  name,
  intra: [0, 0],
  inter: [0, 0],
  value,
})

/** Draws values as they are. */
const plain = new ExpoLookupCurve(0, 1, 1, 1)
const { FREQUENCY, FREQ_VS_THROTTLE, FREQ_VS_RPM, POWER_SPECTRAL_DENSITY } = spectrumTypes
const { PSD_VS_THROTTLE, PSD_VS_RPM, PIDERROR_VS_SETPOINT } = spectrumTypes

/**
 * Takes what the generator takes and opens the first log of the bytes it gives.
 */
const open = (...plan: Parameters<typeof writeLog>) => {
  const log = new FlightLog(writeLog(...plan).bytes)
  log.openLog(0)
  return log
}

/**
 * Makes a new loader for each call, so no marks or cached samples pass from one case to the next.
 * The friendly name matters for the error curve, which finds its axis in it.
 */
function analyse<T extends SpectrumData>(
  log: FlightLog,
  type: T['type'],
  { name = 'gyroADC[0]', friendly = 'Gyro [roll]', points = 512, usesWindow = true } = {},
): T {
  const loader = new SpectrumDataLoader(log, () => usesWindow)
  loader.setPointsPerSegmentPSD(points)
  loader.setDataBuffer(log.getMainFieldIndexByName(name) ?? NaN, plain, friendly)
  return loader.load(type) as T
}

/** Shakes at 150 Hz while the throttle is low, at 250 Hz while it is high. */
const isHigh = (seconds: number) => seconds > 2
/**
 * Both halves of the flight shake equally strongly, so only the frequency tells them apart.
 */
const shaking = field('gyroADC[0]', ({ seconds }) =>
  Math.round(100 * Math.sin(2 * Math.PI * (isHigh(seconds) ? 250 : 150) * seconds)),
)
/**
 * A looptime of 500 microseconds gives 2000 frames per second, so four seconds make 8000.
 * Throttle, roll setpoint and motor speed all change together with the frequency after two
 * seconds.
 */
const flight = {
  seconds: 4,
  looptime: 500,
  fields: [
    shaking,
    field('setpoint[0]', ({ seconds }) => (isHigh(seconds) ? 200 : -300)),
    field('setpoint[1]', () => 0),
    field('setpoint[2]', () => 0),
    field('setpoint[3]', ({ seconds }) => (isHigh(seconds) ? 800 : 200)),
    field('eRPM[0]', ({ seconds }) => (isHigh(seconds) ? 9000 : 420)),
  ],
  headers: { motor_poles: '14', 'Firmware revision': 'Dravolinex 4.5.0 (abc) STM32F7X2' },
}

/** To ten hertz. */
const noiseOf = (data?: SpectrumData) =>
  data?.type === FREQUENCY && Math.round(data.maxNoiseFrequency / 10) * 10

describe('a flight at 2 kHz', () => {
  let log: FlightLog
  beforeAll(() => {
    log = open(flight)
  })

  it('finds the loudest frequency', () => {
    const spectrum = analyse(log, FREQUENCY)
    // 8000 frames are filled up to 8192.
    expect(spectrum).toMatchObject({ type: FREQUENCY, fftLength: 4096, blackBoxRate: 2000 })
    // The two vibrations are equally long and strong, so either may come out as the loudest.
    expect([150, 250]).toContain(noiseOf(spectrum))
  })

  it('sorts vibrations by throttle; what was never flown stays empty', () => {
    const map = analyse<HeatMap>(log, FREQ_VS_THROTTLE)
    expect(map).toMatchObject({ fftLength: 512, vsRange: { min: 0, max: 100 } })
    // The 512 bins reach up to 1000 Hz, so each is about 1.95 Hz wide. A peak at 150 Hz lies near
    // bin 77, which gives 150.4; the precision of -1 below allows 5 Hz either way.
    const loudest = (row: Float64Array = new Float64Array()) =>
      (row.indexOf(Math.max(...row)) / 512) * 1000
    expect(loudest(map.fftOutput[20])).toBeCloseTo(150, -1)
    expect(loudest(map.fftOutput[79])).toBeCloseTo(250, -1)
    expect(map.fftOutput[95]?.every((magnitude) => magnitude === 0)).toBe(true)
    // Levels are in dB, where 0 would be a real level, so an empty row holds -200 instead.
    const levels = analyse<HeatMap>(log, PSD_VS_THROTTLE).fftOutput[95]
    expect(levels?.every((level) => level === -200)).toBe(true)
  })

  it('takes no motor for faster than 800 Hz', () => {
    const { vsRange } = analyse<HeatMap>(log, PSD_VS_RPM)
    expect(vsRange.min).toBe(0)
    // 9000 × 3.333 / 14 poles is about 2143 Hz, which is cut to 800 before the headroom of 2
    // percent is added.
    expect(vsRange.max).toBeCloseTo(1.02 * 800)
  })

  it('analyses the marked part only, and five minutes at most', () => {
    const loader = new SpectrumDataLoader(log, () => true)
    loader.setDataBuffer(log.getMainFieldIndexByName('gyroADC[0]') ?? NaN, plain, 'Gyro [roll]')
    // Three seconds in, only the vibration at 250 Hz is left; the first second below holds only
    // the one at 150 Hz.
    loader.setInTime(log.getMinTime() + 3e6)
    expect(noiseOf(loader.load(FREQUENCY))).toBe(250)
    loader.setInTime(null)
    expect(loader.setOutTime(log.getMinTime() + 1e6)).toBe(log.getMinTime() + 1e6)
    expect(noiseOf(loader.load(FREQUENCY))).toBe(150)
    // The log's clock runs from power-up.
    expect(loader.setOutTime(1e12)).toBe(log.getMinTime() + 300e6)
  })

  it('reads the log once for all pens on show', () => {
    const indexes = ['gyroADC[0]', 'setpoint[0]'].map(
      (name) => log.getMainFieldIndexByName(name) ?? NaN,
    )
    // The spy has to be in place before the loader first reads, or that walk would go uncounted.
    const walk = vi.spyOn(log, 'walkChunks')
    const loader = new SpectrumDataLoader(
      log,
      () => true,
      () => indexes,
    )
    for (const index of indexes) {
      loader.setDataBuffer(index, plain, 'A pen')
      for (const type of [FREQUENCY, POWER_SPECTRAL_DENSITY, FREQ_VS_THROTTLE, FREQ_VS_RPM])
        loader.load(type)
    }
    expect(walk).toHaveBeenCalledTimes(1)
  })
})

it('gives the mean error at each setpoint, of high-resolution logs too', () => {
  const gyro = field('gyroADC[0]', ({ seconds }) => (isHigh(seconds) ? 195 : -290))
  // Puts the steady gyro in place of the shaking one and multiplies all fields by the factor, as a
  // log of high resolution holds them in tenths.
  const tenths = (factor: number) =>
    [gyro, ...flight.fields.slice(1)].map((given) => ({
      ...given,
      value: (moment: Parameters<MainField['value']>[0]) => factor * given.value(moment),
    }))
  const headers = { ...flight.headers, gyro_scale: '0x3f800000' }
  for (const [factor, high] of [
    [1, '0'],
    [10, '1'],
  ] as const) {
    const log = open({
      ...flight,
      fields: tenths(factor),
      headers: { ...headers, blackbox_high_resolution: high },
    })
    const data = analyse(log, PIDERROR_VS_SETPOINT)
    expect(data).toMatchObject({ axisName: 'PID Error [roll]' })
    // One entry for each whole setpoint from 0 to 300.
    expect(data.fftOutput).toHaveLength(301)
    // At 200 the gyro lags by 200 - 195 = 5. The setpoint of -300 counts under its size, 300, with
    // an error of 10. Nothing was flown at 250.
    expect([200, 250, 300].map((setpoint) => data.fftOutput[setpoint])).toEqual([5, null, 10])
  }
})

it('takes the commands for setpoints where the firmware logged none', () => {
  const log = open({
    ...flight,
    fields: [
      field('gyroADC[0]', () => 0),
      field('gyroADC[1]', () => 0),
      field('gyroADC[2]', () => 0),
      ...[0, 1, 2, 3].map((axis) => field(`rcCommand[${axis}]`, () => (axis === 3 ? 1500 : 250))),
    ],
    headers: {
      'Firmware revision': 'Dravolinex 3.5.7 (abc) STM32F7X2',
      rates: '0,0,0',
      rc_rates: '100,100,100',
    },
  })
  const { fftOutput } = analyse(log, PIDERROR_VS_SETPOINT)
  // Without any turning, the whole command is an error.
  const setpoint = fftOutput.length - 1
  expect(setpoint).toBeGreaterThan(50)
  expect(fftOutput.at(-1)).toBe(setpoint)
})

// scipy.signal.welch(x, 2000, window=hann(n, sym=True), noverlap=3*n//4, detrend=False), in dB
it.each([
  { points: 64, bins: [0, 1, 5, 30], levels: [9.2436158, 6.4641485, 19.0499264, -16.842542] },
  { points: 512, bins: [0, 1, 38, 200], levels: [18.3331409, 15.3479748, 27.893648, -8.3904206] },
])('agrees with other programs on a density of $points points', ({ points, bins, levels }) => {
  const log = open({
    seconds: 1,
    looptime: 500,
    fields: [
      field('gyroADC[0]', ({ seconds }) => {
        // The sine turns 0.47 radians per sample, about 150 Hz, which is near bin 5 of 32 or bin
        // 38 of 256. The remainder adds a repeatable scatter from 0 to 40, so the levels can be
        // compared to five decimals.
        const sample = Math.round(seconds * 2000)
        return Math.round(90 * Math.sin(0.47 * sample)) + ((sample * 7919) % 41)
      }),
    ],
  })
  const density = analyse<PowerDensity>(log, POWER_SPECTRAL_DENSITY, { points })
  // One second holds 2000 samples, and the next power of two is 2048.
  expect(density).toMatchObject({ fftLength: points / 2, maximalSegmentsLength: 2048 })
  bins.forEach((bin, i) => expect(density.fftOutput[bin]).toBeCloseTo(levels[i] ?? NaN, 5))
})

// At 200,000 microseconds per loop there are five samples per second, about 50 in all. The second
// log has enough samples but none of the fields that heat maps and error curves look up.
it.each([
  { rate: 'hardly any samples', looptime: 200_000, seconds: 10 },
  { rate: 'no motor speeds or gyros', looptime: 500, seconds: 1 },
])('shows every view of a log with $rate', ({ looptime, seconds }) => {
  const log = open({ seconds, looptime, fields: [field('debug[0]', () => 0)] })
  for (const type of Object.values(spectrumTypes)) {
    const data = analyse(log, type, { name: 'debug[0]', friendly: 'Debug' })
    expect(data.type).toBe(type)
    // Heat maps hold rows, hence the flattening. A null in an error curve passes, as it is not
    // NaN.
    expect([...data.fftOutput].flat().every((value) => !Number.isNaN(value))).toBe(true)
  }
})
