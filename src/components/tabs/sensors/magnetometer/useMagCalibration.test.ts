// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { connectMsp } from '../../../../../test/board/connectMsp'
import type { Options } from '../../../../../test/board/core'
import type { Compass } from '../../../../../test/board/motion'
import { expectErrors } from '../../../../../test/console'
import { noteChange } from '@/msp/board/memory'
import { useLogStore } from '@/shell/log/store'
import { useMagOffsets } from './magOffsets'
import { eulerToMatrix } from './matrix'
import { useMagCalibration } from './useMagCalibration'

// The clock moves only when a test advances it, so intervals and polls run in a fixed order and a
// wait of an hour takes no real time.
vi.useFakeTimers()

/**
 * With no turn in the mounting and a soft iron of 1 on each axis, the only distortion is the hard
 * iron. Tests can therefore expect exactly 100, -50 and 20 as what the board finds.
 */
const compass: Compass = {
  mounting: eulerToMatrix(0, 0, 0),
  hardIron: { x: 100, y: -50, z: 20 },
  softIron: { x: 1, y: 1, z: 1 },
  inclination: 60,
  strength: 500,
}
/** What the board takes off at first. */
const before = { x: 12, y: -40, z: 7 }
/**
 * Roll goes round once in 2520 ms and heading in 8280 ms, while pitch swings between -60 and 60
 * degrees. The differing periods spread the samples over many attitudes. At 0 ms all three are 0,
 * so `tumbling(0)` serves as a craft that lies still.
 */
const tumbling = (ms: number) => ({
  roll: (ms / 7) % 360,
  pitch: 60 * Math.sin(ms / 900),
  heading: (ms / 23) % 360,
})

/**
 * Connects a simulated board and runs the calibration on it. The given options come last in the
 * spread, so a test can replace the turning craft or the 5000 ms of the compass.
 */
async function withBoard(options: Partial<Options> = {}) {
  const board = await connectMsp({ compass, attitude: tumbling, compassMs: 5000, ...options })
  // Ties the board's time to the faked clock; otherwise advancing the timers would not turn the
  // craft.
  vi.spyOn(board, 'now', 'get').mockImplementation(() => Date.now() % 1e7)
  const onDone = vi.fn()
  // The calibration registers a clean-up with its scope. Stopping the scope stands for leaving the
  // tab, and doing so at the end of each test keeps polls from running on into the next. The
  // offsets are made outside of it, since tests still look at them after the scope has stopped.
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const offsets = useMagOffsets()
  const calibration = scope.run(() => useMagCalibration(offsets, onDone))
  if (!calibration) throw new Error('no calibration')
  const wait = (ms: number) => vi.advanceTimersByTimeAsync(ms)
  return { board, calibration, offsets, scope, onDone, wait }
}

it('follows the board while it calibrates itself', async () => {
  const { board, calibration, onDone, wait } = await withBoard()
  board.settings.read(126)[2] = 1 // CW 0°
  await calibration.start('quick')
  expect(calibration.state.is).toBe('waiting')
  await wait(3500)
  // The seconds count from the first status poll that showed the board calibrating, not from the
  // start, and are rounded down.
  expect(calibration).toMatchObject({ state: { is: 'collecting' }, secondsLeft: 27 })
  expect(calibration.sampleCount).toBeGreaterThan(20)
  await wait(2500)
  expect(calibration).toMatchObject({
    state: { is: 'complete' },
    offsets: { x: 100, y: -50, z: 20 },
  })
  // `complete` stops the polls before it first waits for anything, so no later status reading can
  // report the end a second time.
  expect(onDone).toHaveBeenCalledOnce()
  board.requests.length = 0
  await wait(3000)
  expect(board.requests).toEqual([])
})

// The first case fails within `start`, hence no wait. In the second, the field never changes by
// more than the threshold, so the clock gives up after 30 s, which it checks once a second: 32 s
// are enough. The 90 s of the compass keep the board from finishing before that.
it.each<[string, Partial<Options>, number]>([
  ['magCalibrationNotSent', { faults: { unsupported: { codes: [206] } } }, 0],
  ['magCalibrationNoMovement', { attitude: () => tumbling(0), compassMs: 90_000 }, 32_000],
])('ends in %s', async (text, options, ms) => {
  const { calibration, wait } = await withBoard(options)
  await calibration.start('quick')
  await wait(ms)
  expect(calibration).toMatchObject({ state: { is: 'error', text } })
})

it('computes from the field as it is without the offsets of the board', async () => {
  const { board, calibration, wait } = await withBoard()
  await calibration.start('check')
  await wait(200)
  const [corrected] = calibration.samples()
  calibration.cancel()
  // With its time standing still, the board reports the same field again and again. Only so can
  // the live field, the first sample and the stored reading be compared, although they are read at
  // different moments.
  vi.spyOn(board, 'now', 'get').mockReturnValue(corrected?.timestamp ?? 0)
  await calibration.start('full')
  await wait(150)
  const [whole] = calibration.samples()
  // The board's own are 12, -40 and 7.
  expect(calibration.live).toEqual({ x: whole?.x, y: whole?.y, z: whole?.z })
  const { x = 0, y = 0, z = 0 } = whole ?? {}
  // The store keeps what the board reports, with its offsets taken off; the samples have them
  // added again. As the offset of y is -40, taking it off means adding 40.
  expect(board.store.sensorData.magnetometer).toEqual([x - 12, y + 40, z - 7])
})

it('does not begin without those offsets', async () => {
  const { calibration } = await withBoard({ faults: { cliError: {} } })
  // Only the full mode ends here when the offsets cannot be read, because it has to add them to
  // each sample before it computes.
  await calibration.start('full')
  expect(calibration).toMatchObject({ state: { is: 'error', text: 'magCalibrationError' } })
})

it('does not begin while the board holds half a save', async () => {
  const { board, calibration } = await withBoard()
  board.store.config.deviceIdentifier = 'half'
  // What `noteChange` returns is called when the test ends, so the half save does not reach the
  // tests after it.
  onTestFinished(noteChange('part'))
  board.requests.length = 0
  for (const mode of ['full', 'quick'] as const) {
    await calibration.start(mode)
    expect(calibration).toMatchObject({ state: { is: 'error', text: 'unsavedPartHere' } })
  }
  // The check comes before the first question to the board, so a refused start must leave no
  // request behind.
  expect(board.requests).toEqual([])
})

// The slow answer holds `start` in the middle of its questions. Both ways change the run number,
// and `start` compares it after each wait and returns before it sets up any polls.
it.each(['cancel', 'leave'])('asks nothing more after a %s while it starts', async (way) => {
  const { board, calibration, scope, wait } = await withBoard({ faults: { cliLate: { ms: 500 } } })
  const started = calibration.start('quick')
  await wait(10)
  board.requests.length = 0
  if (way === 'cancel') calibration.cancel()
  else scope.stop()
  await wait(3000)
  await started
  // Only a cancel sets the state to idle. Stopping the scope just ends the run and leaves the
  // state as it was.
  if (way === 'cancel') expect(calibration.state.is).toBe('idle')
  expect(board.requests).toEqual([])
})

it('writes whole offsets within their range, and hears a refusal', async () => {
  const { board, offsets } = await withBoard({ faults: { cliError: { after: 2 } } })
  await offsets.refresh()
  board.commands.length = 0
  // 32768 is one more than a signed 16-bit number holds. The range is checked before anything is
  // sent, so no command goes out.
  await expect(offsets.write({ x: 32768, y: 0, z: 0 })).rejects.toThrow('out of range')
  expect(board.commands).toEqual([])
  await offsets.write({ x: 1.4, y: -2.6, z: -2.5 })
  // Halves are rounded upwards: -2.6 becomes -3, but -2.5 becomes -2.
  expect(board.commands).toEqual(['set mag_calibration = 1,-3,-2'])
  await expect(offsets.write({ x: 5, y: 5, z: 5 })).rejects.toThrow('###ERROR')
  // `known` still holds what `refresh` has read: neither the write that succeeded nor the refused
  // one changes it.
  expect(offsets.known).toEqual(before)
})

it('begins when the board has ended a calibration that was cancelled', async () => {
  const { calibration, wait } = await withBoard()
  await calibration.start('quick')
  await wait(1000)
  calibration.cancel()
  // Not awaited, because this start only goes on once the clock is advanced below. It stays busy
  // until the board no longer seems to calibrate and the offsets have stopped changing: still so
  // after 29 s, over by 33 s. The samples then rest on the former offsets, not on those of the
  // cancelled calibration.
  void calibration.start('full')
  await wait(28_000)
  expect(calibration).toMatchObject({ state: { is: 'busy' }, sampleCount: 0 })
  await wait(4000)
  expect(calibration.state.is).toBe('collecting')
  expect(calibration.offsetsOfSamples()).toEqual(before)
})

/**
 * Gives the offsets in use, then the stored ones. The bytes are copied into a buffer of their own,
 * so that the 16-bit view starts at its beginning; six bytes give three numbers, and missing ones
 * an empty list.
 */
const boardOffsets = ({ settings }: Awaited<ReturnType<typeof connectMsp>>) => {
  const read = (bytes?: Uint8Array) => [...new Int16Array(Uint8Array.from(bytes ?? []).buffer)]
  return [read(settings.read('mag_calibration')), read(settings.stored.mag_calibration)]
}

type Sensors = Awaited<ReturnType<typeof withBoard>>
/**
 * Sets bit 4 of the byte, or clears it. The whole byte is written, so its other bits become 0.
 */
function showCalibrating({ settings }: Sensors['board'], isCalibrating: boolean) {
  settings.read(150)[21] = isCalibrating ? 1 << 4 : 0
}
/**
 * Stands for another visit to the tab: the same offsets are loaded again, but the calibration is a
 * new one that knows nothing of the previous run.
 */
async function comeBack({ offsets }: Sensors) {
  await offsets.load()
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  return scope.run(() => useMagCalibration(offsets, () => {}))
}

it.each<[string, Partial<Options>, (sensors: Sensors) => unknown]>([
  ['a cancel', {}, ({ calibration }) => calibration.cancel()],
  ['a cancel before the board has begun', {}, ({ calibration }) => calibration.reset()],
  [
    'a cancel before a slow board has begun',
    { compassMs: 33_000 },
    async ({ board, calibration, wait }) => {
      // The flag is down for 3 s after the cancel and rises only then. A flag that is down so
      // early must not be taken for the end of the calibration.
      calibration.cancel()
      showCalibrating(board, false)
      await wait(3000)
      showCalibrating(board, true)
    },
  ],
  [
    'a cancel while the board also calibrates a gyro that is never held still',
    {},
    async ({ board, calibration, wait }) => {
      calibration.cancel()
      await wait(6000)
      showCalibrating(board, true)
    },
  ],
  ['a craft that lies still', { attitude: () => tumbling(0), compassMs: 40_000 }, () => {}],
  [
    'a board that is silent when the calibration ends',
    {},
    async ({ board, calibration, wait }) => {
      calibration.cancel()
      // The compass is through after 5 s, so its end falls into the 20 s of silence and has to be
      // noticed afterwards.
      board.faults.silent = {}
      await wait(20_000)
      board.faults.silent = undefined
    },
  ],
  [
    'a cancel, a lost link and another visit',
    {},
    async (all) => {
      all.calibration.cancel()
      all.scope.stop()
      expect(useLogStore().entries.at(-1)?.message).toBe('magCalibrationLeft')
      await all.wait(10_000)
      await comeBack(all)
    },
  ],
])('has the former offsets again after %s', async (_, options, giveUp) => {
  const all = await withBoard(options)
  const { board, calibration, offsets, wait } = all
  board.store.config.deviceIdentifier = 'undo'
  board.store.config.activeSensors = 0xff
  await calibration.start('quick')
  await wait(100)
  await giveUp(all)
  // Giving up does not bring the offsets back at once, as the board calibrates on. Until that is
  // over and they are restored, they count as changing.
  expect(offsets.isChanging).toBe(true)
  await wait(60_000)
  const { x, y, z } = before
  expect(boardOffsets(board)).toEqual([
    [x, y, z],
    [x, y, z],
  ])
  expect(offsets).toMatchObject({ known: before, isChanging: false })
})

const { hardIron } = compass
it.each<[string, (sensors: Sensors) => Promise<Sensors['calibration'] | undefined>]>([
  [
    'leaving the tab',
    async (all) => {
      await all.calibration.start('quick')
      all.scope.stop()
      expect(useLogStore().entries.at(-1)?.message).toBe('magCalibrationRunsOn')
      await all.wait(10_000)
      return comeBack(all)
    },
  ],
  [
    'turning a craft whose board never tells that it calibrates',
    async ({ board, calibration, wait }) => {
      // Clears the flag at each such request, so the calibration never sees the board begin. When
      // it fails for lack of movement, it therefore cannot say that the board found nothing, and
      // what was found is kept for the pilot to choose.
      board.on('request', ({ code }) => code === 150 && showCalibrating(board, false))
      await calibration.start('quick')
      await wait(35_000)
      board.options.attitude = () => tumbling(0)
      await wait(32_000)
      expect(calibration.state).toMatchObject({ text: 'magCalibrationNoMovement' })
      // Closes the failure.
      calibration.reset()
      return calibration
    },
  ],
])('lets the pilot choose between the offsets after %s', async (_, go) => {
  const all = await withBoard()
  const { board, offsets, wait } = all
  board.settings.read(126)[2] = 1 // CW 0°
  Object.assign(board.store.config, { deviceIdentifier: 'choice', activeSensors: 0xff })
  const later = await go(all)
  await wait(60_000)
  expect(offsets.known).toEqual(hardIron)
  expect(later?.choice).toEqual({ before, found: hardIron })

  // Who does not choose is asked again, also after a new calibration that he cancels.
  const last = await comeBack(all)
  await last?.start('quick')
  last?.cancel()
  await wait(60_000)
  // The cancelled calibration goes back to the offsets it began with, which are the found ones.
  // The choice still names the very first offsets as those before.
  expect([offsets.known, last?.choice]).toEqual([hardIron, { before, found: hardIron }])
  expect((await comeBack(all))?.choice).toEqual({ before, found: hardIron })
})

it.each(['before', 'found'] as const)('goes on with the offsets %s', async (which) => {
  const all = await withBoard()
  const { board, calibration, offsets, scope, wait } = all
  board.settings.read(126)[2] = 1
  Object.assign(board.store.config, { deviceIdentifier: which, activeSensors: 0xff })
  await calibration.start('quick')
  scope.stop()
  await wait(60_000)
  const later = await comeBack(all)
  void later?.choose(which)
  await wait(1000)
  const { x, y, z } = { before, found: hardIron }[which]
  expect(boardOffsets(board)).toEqual([
    [x, y, z],
    [x, y, z],
  ])
  expect([offsets.known, later?.choice]).toEqual([{ x, y, z }, undefined])
  expect((await comeBack(all))?.choice).toBeUndefined()
})

it('does not offer to go back to no calibration at all', async () => {
  const all = await withBoard()
  const { board, calibration, offsets, scope, wait } = all
  // Offsets of zero on all axes count as never calibrated, so there is nothing worth going back to
  // and no choice appears.
  board.settings.read('mag_calibration').fill(0)
  Object.assign(board.store.config, { deviceIdentifier: 'new', activeSensors: 0xff })
  await calibration.start('quick')
  scope.stop()
  const later = await comeBack(all)
  await wait(60_000)
  expect(offsets.known?.x).not.toBe(0)
  expect(later?.choice).toBeUndefined()
})

it('leaves alone what was given to the board long after a calibration that was left', async () => {
  const all = await withBoard()
  const { board, calibration, offsets, scope, wait } = all
  Object.assign(board.store.config, { deviceIdentifier: 'later', activeSensors: 0xff })
  await calibration.start('quick')
  scope.stop()
  await wait(3_600_000)
  // Two bytes for each axis, the low one first: this gives 1, 2 and 3, which are neither the
  // former offsets nor the found ones.
  board.settings.read('mag_calibration').set([1, 0, 2, 0, 3, 0])
  await comeBack(all)
  expect(useLogStore().entries.at(-1)?.message).toBe('magOffsetsChoiceDesc')
  await wait(60_000)
  expect(offsets.known).toEqual({ x: 1, y: 2, z: 3 })
  expect(board.commands).not.toContainEqual(expect.stringMatching('^set'))
})

it('leaves the former offsets to be saved when the board does not store them', async () => {
  expectErrors(/^Save failed: .* refused/)
  const all = await withBoard()
  const { board, calibration, offsets, wait } = all
  Object.assign(board.store.config, { deviceIdentifier: 'refusing', activeSensors: 0xff })
  await calibration.start('quick')
  calibration.cancel()
  // Refused only from here on, so the calibration itself starts normally and just the storing of
  // the restored offsets fails. They are in use then, but marked as not kept.
  board.faults.unsupported = { codes: [250] }
  await wait(32_000)
  expect(offsets).toMatchObject({ chosen: before, isUnkept: true, isChanging: false })
  expect(useLogStore().entries.at(-1)?.message).toBe('magCalibrationSaveError')

  // Without power, it forgets them.
  board.settings.load()
  // Loading the stored settings brings back what the board found by itself, so the next visit has
  // to offer the choice again.
  expect((await comeBack(all))?.choice).toEqual({ before, found: offsets.known })
  expect(offsets.known).not.toEqual(before)
})

it('tells when older firmware goes on with a calibration, and nobody knows the former offsets', async () => {
  const { board, calibration, offsets, wait } = await withBoard({ firmware: '4.4.0' })
  await calibration.start('quick')
  calibration.cancel()
  expect(useLogStore().entries.at(-1)?.message).toBe('magCalibrationRunsOn')
  await wait(28_000)
  expect(offsets.isChanging).toBe(true)
  await wait(4000)
  expect(offsets.isChanging).toBe(false)
  // Not even a question for the offsets is sent to this firmware. With nothing to restore, the
  // cancel only waits until the calibration must be over.
  expect(board.commands).toEqual([])
})

it.each<[string, Options['attitude'], boolean]>([
  ['about all axes', tumbling, false],
  ['on the table', (ms) => ({ roll: 0, pitch: 0, heading: (ms / 23) % 360 }), true],
])(
  'knows what to think of a quick calibration with a craft turned %s',
  async (_, attitude, doubt) => {
    const { calibration, wait } = await withBoard({ attitude, compassMs: 30_000 })
    await calibration.start('quick')
    await wait(33_000)
    // A craft turned on a table only changes its heading, so its samples do not cover all
    // directions. The calibration still completes, since the board keeps its result either way,
    // but it is marked as doubtful.
    expect(calibration).toMatchObject({ state: { is: 'complete', isDoubtful: doubt } })
  },
)
