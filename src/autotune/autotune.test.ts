import { expect, test } from 'vitest'
import { chirpLog, fly, loop, phaseMargin } from '../../test/logs/chirp'
import { gpsFix, gpsHome } from '../../test/logs/craft'
import { joined, randomSeries } from '../../test/logs/generator'
import { smallLog } from '../../test/logs/smallLog'
import { getDebugModeIndex } from '@/logviewer/fields/debugModes'
import { analyzeChirpLog } from './analysis'
import { chirpSampleRate, readChirpLog, readChirpLogHeader, splitLogSegments } from './chirpLog'
import { proposeGains, slidersFromHeader } from './gainProposal'
import { computeStepResponse } from './responses'
import { chirpFftSize, estimateTransferFunction } from './transferFunction'

const read = (bytes: Uint8Array) => readChirpLog(bytes, 0, bytes.length)
const header = (lines: Record<string, string>) => {
  const bytes = smallLog({ I: ['time'] }, [], lines)
  return readChirpLogHeader(bytes, 0, bytes.length)
}

const flight = chirpLog()

test('finds crossover, margin and delay of a loop that is known by its formula', () => {
  const result = analyzeChirpLog(flight, { start: 0, end: flight.length }, 60)
  expect(result?.sampleRate).toBe(1000)
  expect(Object.keys(result?.axes ?? {})).toEqual(['roll', 'pitch', 'yaw'])
  for (const { gains } of Object.values(result?.axes ?? {})) {
    expect(gains.crossover).toBeCloseTo(loop.crossoverHz, 0)
    expect(Math.abs(gains.phaseMargin - phaseMargin)).toBeLessThan(2)
    expect(gains.loopDelay).toBeCloseTo(loop.deadTimeMs, 0)
    expect(gains.coherencePct).toBeGreaterThan(90)
  }
})

test('goes by the rate at which the samples came, whatever the header says', () => {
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
    expect(endIdx - startIdx).toBe(3999)
  }
  expect(Math.max(...(chirpData.setpoint[0] ?? []))).toBeCloseTo(200, 0)
})

test.each([
  [{ 'P interval': '1/4', 'P ratio': '8' }, 2000],
  [{ 'P ratio': '8' }, 1000],
  [{ 'P ratio': '0' }, 8000],
  [{ looptime: '0', pid_process_denom: '2' }, 4000],
  [{ 'P interval': '2' }, 4000],
])('%j gives %i samples a second', (lines, rate) => {
  expect(chirpSampleRate(header(lines))).toBe(rate)
})

const chirpNumber = getDebugModeIndex('CHIRP', '1.47.0')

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
const tones = Array.from({ length: 400 }, (_, i) => ({
  hertz: (i + 1) / 2.03,
  phase: 7 * random(),
}))
const wish = (seconds: number) =>
  tones.reduce((sum, { hertz, phase }) => sum + Math.sin(6.2832 * hertz * seconds + phase), 30)
const { setpoint, gyro } = fly(wish, 10)
const transfer = estimateTransferFunction(setpoint, gyro, 1000, chirpFftSize(1000), 0.5)
const current = slidersFromHeader(header({ simplified_pi_gain: '120', simplified_d_gain: '0' }))

test('asks for the gain that gives the wanted margin', () => {
  // The dead time turns the phase by 1.44 degrees a hertz: 50 degrees are left at 27.8 Hz.
  const { analysis } = proposeGains(transfer, current, 50)
  expect(Math.abs(analysis.targetCrossoverHz - 27.8)).toBeLessThan(1)
  expect(Math.abs(analysis.gainToTarget - 27.8 / 20)).toBeLessThan(0.1)
})

test('does not exceed what a slider or one flight may change', () => {
  const { proposed } = proposeGains(transfer, { ...current, piGain: 2.4, iGain: 0.1 }, 50)
  expect(proposed.slider_pi_gain).toBe(250)
  expect(proposed.slider_i_gain).toBe(25)
  expect(proposed.slider_d_gain).toBe(100)
})

test('the step of the loop ends where the setpoint is', () => {
  const step = computeStepResponse(transfer, 1000, chirpFftSize(1000))
  expect(step.timeMs.at(-1)).toBe(100)
  expect(step.response.at(-1)).toBeCloseTo(1, 1)
  expect(step.riseTimeMs).toBeGreaterThan(4)
  expect(step.riseTimeMs).toBeLessThan(20)
})

test.each([
  [1000, 512],
  [3200, 2048],
  [4000, 2048],
  [8000, 4096],
  [32_000, 4096],
])('%i samples a second are cut into %i', (rate, size) => {
  expect(chirpFftSize(rate)).toBe(size)
})
