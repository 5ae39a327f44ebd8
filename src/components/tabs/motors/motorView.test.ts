/*
 * Checks how the motors screen derives its values and texts: where a motor stops, how many are
 * shown, how a wheel moves a slider, why motors stay still and what the ESCs report. Two more
 * tests cover the order of outputs and the motor under a point. The functions get plain values, so
 * no board or component has to be set up.
 */
import { expect, it } from 'vitest'
import { motorAt, newOutputOrder, reorderFrames } from '@/components/craft/reorderFrames'
import { motorStopValue } from '@/msp/board/motorValues'
import {
  countMotors,
  motorTelemetryText,
  notchCounter,
  percentOf,
  turnWheel,
  whyStill,
} from './motorView'

// With 3D off, the rows expect the minimum command. With 3D on, DShot gives 1500 despite a neutral
// of 1460; otherwise neutral counts from 750 to 2250, both included, and 749 or 2300 gives way to
// 1500.
it.each([
  // 3D, DShot, neutral, minimum command
  [false, true, 1460, 1000, 1000],
  [false, false, 1460, 1070, 1070],
  [true, true, 1460, 1000, 1500],
  [true, false, 1460, 1070, 1460],
  [true, false, 2300, 1070, 1500],
  [true, false, 749, 1070, 1500],
  [true, false, 750, 1070, 750],
  [true, false, 2250, 1070, 2250],
])('stops a motor (3D %s, DShot %s, neutral %i, minimum %i) by %i', (...values) => {
  const [is3dOn, isDshot, neutral, minimum, stop] = values
  expect(motorStopValue(is3dOn, isDshot, neutral, minimum)).toBe(stop)
})

it('shows the motors that have an output', () => {
  const four = [1000, 1000, 1000, 1000, 0, 0, 0, 0]
  expect(countMotors(3, 4, four)).toBe(4)
  expect(countMotors(10, 8, four)).toBe(4)
  // With every output at 0 they cannot settle the count, and 10 gives 6 instead of the 4 above.
  expect(countMotors(10, 8, Array(8).fill(0))).toBe(6)
  expect(countMotors(0, 8, four)).toBe(4)
  // A craft with a mixer of its own has as many as its pilot has made.
  expect(countMotors(23, 8, Array(8).fill(1000))).toBe(8)
  expect(countMotors(24, 2, Array(8).fill(0))).toBe(2)
})

it('keeps bars within the sliders', () => {
  const range = { min: 1000, max: 2000 }
  // 1250 lies a quarter of the way up; the values outside the range end at 0 and 100.
  expect([900, 1250, 2100].map((value) => percentOf(value, range))).toEqual([0, 25, 100])
  // A range without width must not lead to a division by zero.
  expect(percentOf(1000, { min: 1000, max: 1000 })).toBe(0)
})

// Negative notches go up. Results are multiples of 25, except at the ends of the slider and at the
// stop. Three notches up from 1425 would pass 1460, so the motor is caught there and needs another
// notch to go on.
it.each([
  // What stops the motors, from, notches down, to; the sliders go from 1040 to 1990.
  [1040, 1040, -1, 1075],
  [1040, 1075, 1, 1050],
  [1040, 1050, 1, 1040],
  [1040, 1040, 1, 1040],
  [1040, 1975, -1, 1990],
  [1460, 1475, 1, 1460],
  [1460, 1460, 1, 1425],
  [1460, 1425, -3, 1460],
  [1460, 1460, -1, 1475],
])('a wheel takes a motor that stops at %i from %i by %i to %i', (stop, value, notches, to) => {
  expect(turnWheel(value, notches, { min: 1040, max: 1990 }, stop)).toBe(to)
})

// `undefined` means that nothing keeps the motors still. An output of 0 counts as missing but null
// does not, and a disabled protocol is named before its missing outputs.
it.each([
  ['dshot', [1000, 1000], true, undefined],
  ['analog', [null, null], true, undefined],
  ['disabled', [0, 0], true, 'configurationEscProtocolDisabled'],
  ['dshot', [], true, 'escDshotDirectionDialog-WrongMixerText'],
  ['dshot', [1000, 0], true, 'motorsWithoutOutput'],
  ['dshot', [1000, 1000], false, 'motorsIdleTooLow'],
] as const)('asks for no motor that cannot turn: %s, %j, %s', (kind, outputs, spins, reason) => {
  expect(whyStill(kind, outputs, spins)).toBe(reason)
})

// Up is negative. A single event of -240 counts as one notch, though it is twice the usual 120.
it.each([
  // On a Mac, deltaY and wheelDeltaY of each event, notches
  ['one notch up', false, [[-53, 120]], -1],
  ['two notches down, told at once', false, [[200, -240]], 1],
  ['a flick on a touchpad', false, Array(30).fill([-21, 63]), 0],
  ['the end of a flick, which rounds to nothing', false, [[-0.4, 0]], 0],
  ['a slow notch on a Mac', true, [[-4, 12]], 0],
  ['250 pixels on a Mac', true, Array(10).fill([25, -75]), 2],
])('counts the notches of %s', (_, isMac, events: number[][], notches) => {
  // One counter serves the whole gesture: ten events of 25 pixels make two notches only if it
  // remembers the earlier ones.
  const count = notchCounter(isMac)
  const counts = events.map(([deltaY = 0, wheelDeltaY]) =>
    count({ deltaX: 0, deltaY, wheelDeltaY, ctrlKey: false }),
  )
  expect(counts.reduce((sum, count) => sum + count, 0)).toBe(notches)
})

it('shows what the ESCs report', () => {
  const reports = {
    motorConfig: { use_dshot_telemetry: true } as never,
    features: { features: null },
    motorTelemetryData: {
      rpm: [2_000_000, 8400],
      invalidPercent: [150, 100],
      temperature: [41, 42],
    } as never,
  }
  // Invalid packets come in hundredths of a percent, so 150 reads 1.50% and warns, while 100,
  // exactly 1.00%, does not yet.
  expect(motorTelemetryText(reports, 0)).toEqual([
    { text: 'RPM: 2.00M' },
    { text: 'Err: 1.50%', isWarning: true },
    { text: 'Temp: 41°C' },
  ])
  expect(motorTelemetryText(reports, 1)[1]).toEqual({ text: 'Err: 1.00%', isWarning: false })
})

it.each([
  [
    [0, 1, 2, 3],
    [1, 3, 0, 2],
  ],
  [
    [3, 2, 1, 0],
    [2, 0, 3, 1],
  ],
])('puts the outputs %j in order', (before, after) => {
  // Each output moves to the index that the first list gives for its place: of 3, 2, 1, 0, the 3
  // goes to index 2 and the 2 to index 0.
  expect(newOutputOrder([2, 0, 3, 1], before)).toEqual(after)
})

it('finds the upper one of two motors on an arm', () => {
  const frame = reorderFrames['Octo X8']
  if (!frame) throw new Error('There is no such frame')
  // Near the centre of the arm's end the upper motor 0 wins; further out on the same diagonal only
  // motor 4 is hit, and the middle of the frame gives -1.
  expect(motorAt(frame, 0.26, 0.26)).toBe(0)
  expect(motorAt(frame, 0.32, 0.32)).toBe(4)
  expect(motorAt(frame, 0, 0)).toBe(-1)
})
