/*
 * Checks the chirp analysis against a simulated loop whose crossover, dead time and phase margin
 * follow from a formula, so the expected figures are calculated rather than copied from a run.
 * Some tests send built log bytes through the reader and the whole analysis, others hand sample
 * arrays or a transfer function straight to a later stage. The flight, the transfer function and
 * the current sliders are made once at load and shared, so a test must copy them before changing a
 * value.
 */
import { expect, test } from 'vitest'
import { chirpLog, fly, loop, phaseMargin } from '../../test/logs/chirp'
import { gpsFix, gpsHome } from '../../test/logs/craft'
import { joined, randomSeries } from '../../test/logs/generator'
import { smallLog } from '../../test/logs/smallLog'
import { getDebugModeIndex } from '@/logviewer/fields/debugModes'
import { analyzeChirpAxis, analyzeChirpLog } from './analysis'
import {
  bridgeGaps,
  chirpSampleRate,
  readChirpLog,
  readChirpLogHeader,
  splitLogSegments,
} from './chirpLog'
import { proposeGains, slidersFromHeader } from './gainProposal'
import { closedToOpenLoop, summarizeLoop } from './openLoop'
import { computeStepResponse } from './responses'
import { chirpFftSize, estimateTransferFunction } from './transferFunction'

const read = (bytes: Uint8Array) => readChirpLog(bytes, 0, bytes.length)
/**
 * Lines left out take the reader's defaults, so each test names only the settings it is about.
 */
const header = (lines: Record<string, string>) => {
  const bytes = smallLog({ I: ['time'] }, [], lines)
  return readChirpLogHeader(bytes, 0, bytes.length)
}

const flight = chirpLog()

test('finds crossover, margin and delay of a loop that is known by its formula', () => {
  const result = analyzeChirpLog(flight, { start: 0, end: flight.length }, 60)
  expect(result?.sampleRate).toBe(1000)
  expect(Object.keys(result?.axes ?? {})).toEqual(['roll', 'pitch', 'yaw'])
  // Without a result this loop would run zero times and pass; the check of the keys above rules
  // that out.
  for (const { gains } of Object.values(result?.axes ?? {})) {
    // With 0 digits, toBeCloseTo accepts a difference below 0.5, here half a hertz.
    expect(gains.crossover).toBeCloseTo(loop.crossoverHz, 0)
    expect(Math.abs(gains.phaseMargin - phaseMargin)).toBeLessThan(2)
    expect(gains.loopDelay).toBeCloseTo(loop.deadTimeMs, 0)
    expect(gains.coherencePct).toBeGreaterThan(90)
  }
})

test('goes by the rate at which the samples came, whatever the header says', () => {
  // The header's rate gives way once it is more than 5 % off the measured one. A pause counted as
  // an ordinary step would pull the measured rate down.
  const log = chirpLog({ headers: { looptime: 800 }, pauses: [{ at: 0.3, seconds: 0.5 }] }, [0])
  const result = analyzeChirpLog(log, { start: 0, end: log.length }, 60)
  expect(result?.sampleRate).toBe(1000)
  expect(result?.axes.roll?.gains.crossover).toBeCloseTo(loop.crossoverHz, 0)
})

test('gives the same figures with GPS frames between the others', () => {
  const withGps = chirpLog({ gps: gpsFix, home: gpsHome }, [0])
  const without = chirpLog({}, [0])
  expect(read(withGps).chirpData).toEqual(read(without).chirpData)
})

test('cuts the samples by the shaken axis, in degrees per second', () => {
  const { chirpData } = read(flight)
  expect(chirpData.segments.map(({ axis }) => axis)).toEqual([0, 1, 2])
  for (const { startIdx, endIdx } of chirpData.segments) {
    // Both ends belong to the segment, so a difference of 3999 means 4000 samples, four seconds at
    // this rate.
    expect(endIdx - startIdx).toBe(3999)
  }
  expect(Math.max(...(chirpData.setpoint[0] ?? []))).toBeCloseTo(200, 0)
})

// The default loop of 125 µs gives 8000 a second, which the last number of "P interval" divides:
// 1/4 leaves 2000. "P ratio" counts only without an interval and above zero. A looptime of 0 falls
// back to 125, and a denominator of 2 then gives 4000.
test.each([
  [{ 'P interval': '1/4', 'P ratio': '8' }, 2000],
  [{ 'P ratio': '8' }, 1000],
  [{ 'P ratio': '0' }, 8000],
  [{ looptime: '0', pid_process_denom: '2' }, 4000],
  [{ 'P interval': '2' }, 4000],
])('%j gives %i samples a second', (lines, rate) => {
  expect(chirpSampleRate(header(lines))).toBe(rate)
})

test('reads a header on behind a damaged line', () => {
  const lines = { rollPID: '45,80,40', simplified_pi_gain: '110' }
  const bytes = smallLog({ I: ['time'] }, [], lines)
  // Latin-1 turns each byte into one character, so the position in the text is also the offset in
  // the bytes.
  const begin = new TextDecoder('latin1').decode(bytes).indexOf('H rollPID')
  // The "H" is lost, or the blank behind it.
  for (const lost of [begin, begin + 1]) {
    const damaged = bytes.filter((_, i) => i !== lost)
    const { simplified_pi_gain } = readChirpLogHeader(damaged, 0, damaged.length)
    // The default is 100, so 110 can only come from the line behind the damaged one.
    expect(simplified_pi_gain).toBe(110)
  }
})

const chirpNumber = getDebugModeIndex('CHIRP', '1.47.0')

// The name CHIRP is enough, even beside the wrong number 3. An empty name leaves the decision to
// the number, which is looked up for the log's API version; a version without that mode fails
// before any comparison.
test.each([
  ['its name', { debug_mode_name: 'CHIRP', debug_mode: 3 }, undefined],
  ['its number', { debug_mode_name: '', debug_mode: chirpNumber }, undefined],
  [
    'another mode',
    { debug_mode_name: '', debug_mode: 3 },
    `debug_mode is 3, expected ${chirpNumber}`,
  ],
  [
    'an old firmware',
    { debug_mode_name: '', debug_mode: 3, 'Firmware API version': '1.45.0' },
    'API 1.45.0 does not define a CHIRP',
  ],
])('knows a chirp log by %s', (_, headers, failure) => {
  const bytes = chirpLog({ headers, seconds: 0.1 })
  if (failure) expect(() => read(bytes)).toThrow(failure)
  else expect(() => read(bytes)).not.toThrow()
})

test('says which field a log lacks', () => {
  // Fields are looked up axis by axis, setpoint before gyro, so gyroADC[0] is missed before
  // setpoint[1].
  const bytes = smallLog({ I: ['time', 'setpoint[0]'] }, [], { debug_mode_name: 'CHIRP' })
  expect(() => read(bytes)).toThrow('Missing gyroADC[0] field in log header')
})

test('splits a file into its logs', () => {
  const small = chirpLog({ seconds: 0.1 })
  expect(splitLogSegments(joined([small, flight]))).toEqual([
    { start: 0, end: small.length },
    { start: small.length, end: small.length + flight.length },
  ])
  expect(splitLogSegments(new Uint8Array(500))).toEqual([])
})

/** All frequencies at once, and the constant part with them. */
const random = randomSeries(5)
/**
 * 400 tones, 0.49 Hz apart, reach up to 197 Hz. That puts about four into each 1.95 Hz bin of a
 * 512-sample window.
 */
const tones = Array.from({ length: 400 }, (_, i) => ({
  hertz: (i + 1) / 2.03,
  phase: 7 * random(),
}))
const wish = (seconds: number) =>
  tones.reduce((sum, { hertz, phase }) => sum + Math.sin(6.2832 * hertz * seconds + phase), 30)
const { setpoint, gyro } = fly(wish, 10)
const transfer = estimateTransferFunction(setpoint, gyro, 1000, chirpFftSize(1000), 0.5)
/**
 * "none" parses to NaN, which counts as not set, so the D slider starts at 1 while PI starts at
 * 1.2.
 */
const current = slidersFromHeader(header({ simplified_pi_gain: '120', simplified_d_gain: 'none' }))

test('asks for the gain that gives the wanted margin', () => {
  // The dead time turns the phase by 1.44 degrees a hertz: 50 degrees are left at 27.8 Hz.
  const { analysis } = proposeGains(transfer, current, 50)
  expect(Math.abs(analysis.targetCrossoverHz - 27.8)).toBeLessThan(1)
  // The loop's size falls in inverse proportion to frequency and is 1 at 20 Hz, so moving the
  // crossover to 27.8 Hz takes 27.8 / 20 = 1.39 times the gain.
  expect(Math.abs(analysis.gainToTarget - 27.8 / 20)).toBeLessThan(0.1)
})

test('does not exceed what a slider or one flight may change', () => {
  const { proposed } = proposeGains(transfer, { ...current, piGain: 2.4, iGain: 0.1 }, 50)
  expect(proposed.slider_pi_gain).toBe(250)
  expect(proposed.slider_i_gain).toBe(25)
  expect(proposed.slider_d_gain).toBe(100)
})

test('offers no feedforward to who flies without', () => {
  const flown = slidersFromHeader(
    header({ simplified_feedforward_gain: '0', simplified_dterm_filter_multiplier: '0' }),
  )
  const { proposed } = proposeGains(transfer, flown, 50)
  // Zero is exempt from the lower limit of 25; otherwise feedforward would be switched on. For the
  // filter multiplier zero means not set, so it counts as 1 and can at most be halved.
  expect(proposed.slider_feedforward_gain).toBe(0)
  expect(proposed.slider_dterm_filter_multiplier).toBeGreaterThanOrEqual(50)
})

test('the step of the loop ends where the setpoint is', () => {
  const step = computeStepResponse(transfer, 1000, chirpFftSize(1000))
  expect(step.timeMs.at(-1)).toBe(100)
  expect(step.response.at(-1)).toBeCloseTo(1, 1)
  expect(step.riseTimeMs).toBeGreaterThan(4)
  expect(step.riseTimeMs).toBeLessThan(20)
})

/** What the analysis makes of a chirp from 2 Hz on in which the gyro is noisy. */
function shake({ seconds = 10, end = 150, brokenOff = Infinity, everyNth = 1, height = 200 }) {
  const noise = randomSeries(3)
  // The frequency is the derivative of the phase, hence the division by 2: it climbs evenly from 2
  // Hz to `end` at `seconds`. Broken off after 12 of 20 seconds, it has reached 2 + 148 * 0.6 =
  // 90.8 Hz.
  const flight = fly(
    (at) => height * Math.sin(2 * Math.PI * at * (2 + ((end - 2) / seconds / 2) * at)),
    Math.min(seconds, brokenOff),
  )
  const logged = (values: number[]) => {
    // Keeping every second sample halves the rate to 500, so a chirp up to 450 Hz passes the 250
    // Hz that such a log can represent.
    const kept = Float32Array.from(values.filter((_, i) => i % everyNth === 0))
    return [kept, kept, kept]
  }
  const setpoint = logged(flight.setpoint.map((value) => Math.round(value * 10) / 10))
  const gyro = logged(flight.gyro.map((value) => value + 20 * (noise() - 0.5)))
  const sampleCount = gyro[0]?.length ?? 0
  const segment = { axis: 0, startIdx: 0, endIdx: sampleCount - 1 }
  const rate = 1000 / everyNth
  const data = { setpoint, gyro, segments: [segment], sampleCount }
  return analyzeChirpAxis(segment, data, rate, chirpFftSize(rate), current, 60)?.gains
}

test.each([
  ['that ends far below the log', { seconds: 20, end: 80 }],
  ['of a few seconds', { seconds: 4 }],
  ['that was broken off', { seconds: 20, brokenOff: 12 }],
  ['that is too fast for the log', { end: 450, everyNth: 2 }],
])('proposes the gain of the formula after a chirp %s', (_, plan) => {
  const gains = shake(plan)
  // The dead time leaves 60 degrees at 20.8 Hz: 4 % more gain.
  expect(Math.abs((gains?.requestedGain ?? NaN) - 1.04)).toBeLessThan(0.06)
  expect(gains?.proposed.slider_dterm_filter_multiplier).toBe(100)
  // Below 3 dB no back-off for resonance applies, so the requested gain above is the bare gain to
  // the target.
  expect(gains?.resonantPeak).toBeLessThan(3)
  expect(gains?.overshoot).toBeLessThan(20)
})

test('changes nothing for a chirp that drowns in the noise', () => {
  const gains = shake({ height: 4, seconds: 20 })
  expect(gains?.coherencePct).toBeLessThan(50)
  // PI stays at the 120 of the current sliders, a scale of 1. Sliders not named here go unchecked.
  expect(gains?.proposed).toMatchObject({
    slider_pi_gain: 120,
    slider_feedforward_gain: 100,
    slider_dterm_filter_multiplier: 100,
  })
})

test('keeps time where frames are missing from a chirp', () => {
  // From 0.2 to 400 Hz, each octave as long as the others. Here it is at 17 Hz.
  const climb = Math.log(2000) / 20
  // The integral of 0.2 * exp(climb * at), which gives the swings completed so far; the frequency
  // itself would be wrong as a phase.
  const swings = (at: number) => (0.2 * (Math.exp(climb * at) - 1)) / climb
  const flight = fly((at) => 200 * Math.sin(2 * Math.PI * swings(at)), 20)
  const isKept = (_: unknown, i: number) => i < 11_700 || i >= 12_000
  // Times are in microseconds and are numbered before the filter, so the 300 lost frames leave a
  // gap in them.
  const times = flight.gyro.map((_, i) => 1000 * i).filter(isKept)
  const recorded = {
    setpoint: [Float32Array.from(flight.setpoint.filter(isKept))],
    gyro: [Float32Array.from(flight.gyro.filter(isKept))],
    segments: [{ axis: 0, startIdx: 0, endIdx: times.length - 1 }],
    sampleCount: times.length,
  }
  const data = bridgeGaps(recorded, times, 1000)
  // The gap from frame 11,699 to 12,000 lasts 0.301 s and becomes 301 places, so the last sample
  // is back at 19,999.
  expect(data.segments).toEqual([{ axis: 0, startIdx: 0, endIdx: 19_999 }])
  const [gains] = data.segments.map(
    (segment) => analyzeChirpAxis(segment, data, 1000, 512, current, 60)?.gains,
  )
  expect(Math.abs((gains?.requestedGain ?? NaN) - 1.04)).toBeLessThan(0.06)
})

test('goes by no chirp that had hardly begun', () => {
  // One second yields 1000 samples, more than a window of 512, but the chirp has only climbed to
  // 9.4 Hz.
  expect(shake({ seconds: 20, brokenOff: 1 })).toBeUndefined()
  // The second time, roll was shaken for a moment only.
  const log = chirpLog({ seconds: 6.6 }, [0, 0])
  // Both segments are for roll and a later result normally replaces an earlier one; the first must
  // survive a second without a crossover.
  const result = analyzeChirpLog(log, { start: 0, end: log.length }, 60)
  expect(result?.axes.roll?.gains.crossover).toBeCloseTo(loop.crossoverHz, 0)
})

/** The open loop by its formula: its size, and its phase in degrees. */
const openLoopAt = (hz: number) => [
  loop.crossoverHz / Math.max(hz, 1e-3),
  -90 - 0.36 * hz * loop.deadTimeMs,
]

test.each([
  ['follows a little too far', [[21, 179]]],
  [
    'is pushed about by wind',
    [
      [10, -125],
      [5, -100],
      [3, -130],
    ],
  ],
])('is not led astray by a craft that at low frequencies %s', (_, wrong) => {
  const frequencies = Float64Array.from({ length: 100 }, (_, b) => 2 * b)
  const closed = Array.from(frequencies, (hz, b) => {
    // The wrong values replace the bins from 2 Hz upwards; bin 0 keeps the formula. A size of 21
    // at 179 degrees closes to about 21 / 20 = 1.05, slightly more than the setpoint.
    const [size = 0, phase = 0] = wrong[b - 1] ?? openLoopAt(hz)
    const re = size * Math.cos((phase * Math.PI) / 180)
    const im = size * Math.sin((phase * Math.PI) / 180)
    const divisor = (1 + re) ** 2 + im ** 2
    // This is L / (1 + L) multiplied out with the conjugate of 1 + L; in the imaginary part the
    // products of re and im cancel.
    return { re: (re * (1 + re) + im * im) / divisor, im: im / divisor }
  })
  const hReal = Float64Array.from(closed, ({ re }) => re)
  const hImag = Float64Array.from(closed, ({ im }) => im)
  const measured = { ...transfer, frequencies, hReal, hImag, coherence: hReal.map(() => 1) }
  const summary = summarizeLoop(measured, closedToOpenLoop(measured), 60)
  expect(summary.phaseMarginDeg).toBeCloseTo(phaseMargin, 0)
  expect(summary.gainToTarget).toBeCloseTo(1.04, 1)
})

// 512 samples at 1000 and 4096 at 8000 both last 0.512 s. At 3200, 1024 would last only 0.32 s, so
// 2048 is expected. At 32,000 the size stays at 4096, though that is just 0.128 s.
test.each([
  [1000, 512],
  [3200, 2048],
  [4000, 2048],
  [8000, 4096],
  [32_000, 4096],
])('%i samples a second are cut into %i', (rate, size) => {
  expect(chirpFftSize(rate)).toBe(size)
})
