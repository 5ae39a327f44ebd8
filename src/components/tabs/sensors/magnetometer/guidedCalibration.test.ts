// @vitest-environment jsdom
import '@/shell/storeRoot'
import { afterEach, expect, it, vi } from 'vitest'
import { createApp, ref, type App } from 'vue'
import { readU16, u16 } from '../../../../../test/board/bytes'
import { connectMsp } from '../../../../../test/board/connectMsp'
import type { Options } from '../../../../../test/board/core'
import type { Attitude } from '../../../../../test/board/motion'
import { expectErrors } from '../../../../../test/console'
import { unsavedSettings } from '@/msp/board/memory'
import { MSP } from '@/msp/protocol/MSP'
import { ConnectLock } from '@/shell/connection'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { geomagneticField } from '../../shared/geomagneticField'
import { useSensorsData } from '../useSensorsData'
import { isCompassInDoubt } from './compassMounting'
import { useLocalField } from './localField'
import { eulerToMatrix, times, type Angles } from './matrix'
import type { Position } from './position'
import { useGuidedCalibration } from './useGuidedCalibration'
import { useMagCalibration } from './useMagCalibration'

// The reconnect does nothing here, so a test goes on with the same board and the same mounted app
// after a save.
vi.mock('@/msp/session/reboot', () => ({ reinitializeConnection() {} }))
// The clock moves only when a test advances it, so a calibration of 40 seconds takes no real time.
// Anything that waits on a timer therefore has to go through `settled`.
vi.useFakeTimers()

/** The craft is tumbled by hand, up to 60 degrees a second. */
const tumbling = (ms: number): Attitude => ({
  roll: ((ms / 23) % 360) - 180,
  pitch: 80 * Math.sin(ms / 2900),
  heading: (ms / 41) % 360,
})

/** Where the board's own receiver says that it is. */
const here = { lat: 46.204412, lon: 6.143158 }
/**
 * The simulated compass gets the dip of this very place, and `headingError` uses the declination.
 * A calibration that goes by another place can so be told from one that goes by the right one.
 */
const { declination, inclination } = geomagneticField(here.lat, here.lon)
/**
 * This is the truth that a calibration has to find. The turn of the mounting belongs to
 * `align_mag` 6, the value that the tests below expect or enter.
 */
const compass = {
  mounting: eulerToMatrix(180, 0, 90), // CW 90° flip
  hardIron: { x: 120, y: -60, z: 35 },
  softIron: { x: 1, y: 1, z: 1 },
  inclination,
  strength: 480,
}

/** What the device and the network say. */
const told: { device?: Position; network?: Position } = {}
// Without `told.device` it throws, as a device does that may not tell, and the search has to go on
// to the network.
vi.mock('../../shared/devicePosition', () => ({
  async locateDevice() {
    if (!told.device) throw new Error('Not allowed')
    return { latitude: told.device.lat, longitude: told.device.lon }
  },
}))
vi.mock('../../shared/ipLocation', () => ({ lookupIpLocation: async () => told.network ?? null }))

const apps: App[] = []
// `splice(0)` empties the list while it hands out the apps, so none is unmounted twice. The clock
// then jumps by about 67 minutes, more than the hour for which `useLocalField` remembers a place.
afterEach(() => {
  for (const app of apps.splice(0)) app.unmount()
  delete told.device
  delete told.network
  // What was found for one board holds for the next, for a while.
  vi.setSystemTime(Date.now() + 4_000_000)
})

/**
 * Awaiting the work directly would hang, as its timers stand still. The clock is pushed on in
 * steps of 50 ms until the work has ended, so up to 50 ms more than needed may pass.
 */
async function settled<T>(work: Promise<T>): Promise<T> {
  let isDone = false
  void work.finally(() => (isDone = true))
  while (!isDone) await vi.advanceTimersByTimeAsync(50)
  return work
}

async function openSensors(options: Partial<Options> = {}) {
  localStorage.clear()
  const board = await connectMsp({
    api: '1.48',
    gps: true,
    compass,
    attitude: tumbling,
    ...options,
  })
  // The board's time starts at zero here and runs with the fake clock, so that `tumbling` and
  // `obeying` count their milliseconds from the opening of the tab.
  const begun = Date.now()
  vi.spyOn(board, 'now', 'get').mockImplementation(() => Date.now() - begun)
  board.store.config.deviceIdentifier = 'one'
  // The magnetometer has to be among these: `useMagOffsets` reads the offsets on loading only when
  // `hasSensor` finds it.
  board.store.config.activeSensors = 0b100111
  useNavigationStore().activeTab = 'sensors'

  const setup = () => {
    const tab = useSensorsData()
    const calibration = useMagCalibration(tab.magOffsets, () => {})
    // With `false` nothing is looked up or filled in on mounting. The place is searched for only
    // when the guide or a test asks, so `told` may still be set after the tab has opened.
    const local = useLocalField(ref(0), false)
    const loaded = () => tab.loaded.value
    const edited = () => tab.settings.value
    const save = tab.saveCalibration
    const guide = useGuidedCalibration({ calibration, local, loaded, edited, save })
    return { tab, calibration, local, guide }
  }
  let opened: ReturnType<typeof setup> | undefined
  // The composables register lifecycle hooks and so must run inside a component's setup. Mounting
  // runs it at once, which is why `opened` can be checked right after; the component itself draws
  // nothing.
  const app = createApp({ setup: () => ((opened = setup()), () => null) })
  apps.push(app)
  app.mount(document.createElement('div'))
  if (!opened) throw new Error('The tab does not open')
  await settled(opened.tab.reload())
  return { ...opened, board }
}
type Sensors = Awaited<ReturnType<typeof openSensors>>

/**
 * In 40 seconds `tumbling` rolls the craft almost five times around and turns its heading more
 * than two and a half times, which spreads the samples over many directions. It expects nothing
 * itself: some tests want the guide to refuse.
 */
async function calibrate({ guide }: Sensors, ms = 40_000) {
  await settled(guide.start())
  await vi.advanceTimersByTimeAsync(ms)
  await settled(guide.compute())
}

/** How far the heading is off, at worst, once the board goes by what it has stored. */
async function headingError({ board }: Sensors): Promise<number> {
  board.settings.load()
  // What a slow link still carries was felt before.
  await vi.advanceTimersByTimeAsync(1000)
  let worst = 0
  // Level and tilted poses at several headings are needed: an offset or a turned axis may cancel
  // out in one pose and show in another.
  for (const [roll, pitch, heading] of [
    [0, 0, 0],
    [0, 0, 130],
    [25, 0, 70],
    [-15, -20, 250],
  ] as const) {
    board.options.attitude = () => ({ roll, pitch, heading })
    // The pose stands still while both are asked for, so the attitude and the magnetometer reading
    // belong together.
    await settled(Promise.all([MSP.promise(108), MSP.promise(102)]))
    const [r = 0, p = 0] = board.store.sensorData.kinematics
    const [x = 0, y = 0, z = 0] = board.store.sensorData.magnetometer
    // Only roll and pitch are taken out of the reading. The heading stays in, as it is what the
    // next line measures: a level reading of x 0 and y -1 gives 90 degrees.
    const level = times(eulerToMatrix(r, -p, 0), { x, y, z })
    const north = (Math.atan2(-level.y, level.x) * 180) / Math.PI
    // The board keeps tenths of a degree in 16 bits with a sign. The two shifts bring the sign
    // back: 65516 becomes -20, which is -2 degrees.
    const kept = ((readU16(board.settings.read(133), 0) << 16) >> 16) / 10
    const error = north + kept - heading - declination
    // Brings the difference into -180 to 180 before its size counts: 359 gives 1259, then 179,
    // then -1, so an error of 1. Adding 900, which is 180 and two full turns, keeps the remainder
    // positive for negative errors.
    worst = Math.max(worst, Math.abs(((error + 900) % 360) - 180))
  }
  return worst
}

/**
 * Gives the alignment, the declination and the offsets, in this order, as copied lists. Later
 * writes to the board's bytes do not change a list taken before, and a missing setting becomes an
 * empty one.
 */
const calibrationOf = (settings: Record<number | string, Uint8Array | undefined>) =>
  [126, 133, 'mag_calibration'].map((name) => [...(settings[name] ?? [])])

it.each<[string, Partial<Options>]>([
  ['over a quick link', {}],
  ['over a slow link', { faults: { delay: { ms: 120 } } }],
  ['with firmware that turns custom angles the other way', { firmware: '4.6.0' }],
])('finds how the compass sits %s', async (_, { faults, ...options }) => {
  const sensors = await openSensors(options)
  // The delay is set only after the tab has opened, so it is the calibration and its saving that
  // have to cope with it.
  Object.assign(sensors.board.faults, faults)
  // Others ask for the attitude, too.
  const others = setInterval(() => MSP.send_message(108), 33)
  await calibrate(sensors)
  clearInterval(others)
  const { found } = sensors.guide
  expect(found).toMatchObject({ result: { label: 'CW 90° flip' }, place: { source: 'gps' } })
  expect(found?.result.quality.meanResidualDeg).toBeLessThan(0.5)
  await settled(sensors.guide.apply())
  Object.assign(sensors.board.faults, { delay: undefined })
  expect(await headingError(sensors)).toBeLessThan(1)
})

/**
 * Joins each pair of bytes into a signed number: 244 and 255 give -12. It reads what the board
 * goes by now, stored or not.
 */
const offsetsOf = ({ board }: Sensors) => [
  ...new Int16Array(Uint8Array.from(board.settings.live.mag_calibration ?? []).buffer),
]
const quickly = async ({ calibration }: Sensors, ms = 35_000) => {
  await settled(calibration.start('quick'))
  await vi.advanceTimersByTimeAsync(ms)
}
/** The pilot knows how the compass sits, and where he is. */
function enterMounting({ tab: { settings } }: Sensors) {
  settings.value.sensorAlignment.align_mag = 6 // CW 90° flip
  // Rounded to tenths, since the board keeps no finer value.
  settings.value.magDeclination = Math.round(declination * 10) / 10
}

// The cases differ in the order in which offsets and alignment reach the board. Offsets hold only
// for the alignment under which they were measured, so each order has to end with a pair that fits
// together.
it.each<[string, (sensors: Sensors) => Promise<unknown>]>([
  [
    'a quick calibration, canceled for a guided one',
    async (sensors) => {
      await quickly(sensors, 5000)
      sensors.calibration.cancel()
      await calibrate(sensors)
      await settled(sensors.guide.apply())
    },
  ],
  [
    'a quick calibration, and then the alignment by hand',
    async (sensors) => {
      // These offsets are measured under the old alignment, and the save must turn them along with
      // the new one.
      await quickly(sensors)
      enterMounting(sensors)
      await settled(sensors.tab.save())
    },
  ],
  [
    'the alignment by hand, not saved until a quick calibration was done',
    async (sensors) => {
      enterMounting(sensors)
      await quickly(sensors)
      await settled(sensors.tab.save())
    },
  ],
  [
    'the alignment by hand, and then a quick calibration',
    async (sensors) => {
      enterMounting(sensors)
      await settled(sensors.tab.save())
      await settled(sensors.tab.reload())
      await quickly(sensors)
    },
  ],
  [
    'typed values, and then a guided calibration',
    async (sensors) => {
      // Both values are wrong on purpose: applying the guided result has to replace the typed ones
      // and not mix with them.
      sensors.tab.settings.value.sensorAlignment.align_mag = 2
      sensors.tab.magOffsets.chosen = { x: 500, y: 0, z: 0 }
      await calibrate(sensors)
      await settled(sensors.guide.apply())
    },
  ],
  [
    'a guided calibration that finds another alignment for the same offsets',
    async (sensors) => {
      await calibrate(sensors)
      const { x = 0, y = 0, z = 0 } = sensors.guide.found?.result.offsets ?? {}
      // Puts the offsets just found on the board without their alignment. The second calibration
      // then finds offsets that are there already, and must still store the alignment.
      sensors.board.settings.read('mag_calibration').set([x, y, z].flatMap(u16))
      await settled(sensors.tab.reload())
      await calibrate(sensors)
      await settled(sensors.guide.apply())
    },
  ],
])('the compass points north after %s', async (_, go) => {
  const sensors = await openSensors()
  await go(sensors)
  expect(await headingError(sensors)).toBeLessThan(1)
})

/** The field dips there as it does here, but north is elsewhere. */
const alike = { lat: 46.4, lon: 60 }
const typed = (place: Position) => `${place.lat}, ${place.lon}`

// A similar dip makes the wrong place pass as found; with the latitude negated the field dips the
// other way and the samples do not fit. In neither case may a mere guess of the network be stored.
it.each<[string, Position, looksRight: boolean]>([
  ['dips alike', alike, true],
  ['is the other way up', { ...here, lat: -here.lat }, false],
])(
  'stores nothing for a wrong place whose field %s, until it is corrected',
  async (_, wrong, looksRight) => {
    const sensors = await openSensors({ gps: false })
    const { board, guide, local } = sensors
    told.network = wrong
    const before = calibrationOf(board.settings.stored)
    await calibrate(sensors)
    expect(guide.outcome?.is).toBe(looksRight ? 'found' : 'misfit')
    await settled(guide.apply())
    expect(calibrationOf(board.settings.stored)).toEqual(before)

    for (const place of [wrong, here]) {
      guide.correctPlace()
      expect(local.answer(typed(place))).toBeUndefined()
      // Gives the guide time to judge the samples against the new place before the result is
      // applied.
      await vi.advanceTimersByTimeAsync(100)
      await settled(guide.apply())
      // Nobody but the pilot says so: he has to look at it once more.
      expect(calibrationOf(board.settings.stored)).toEqual(before)
    }
    // Only this confirmation allows the save; the right place, typed a moment ago, was not enough
    // by itself.
    guide.confirmPlace(true)
    await settled(guide.apply())
    expect(await headingError(sensors)).toBeLessThan(1)
  },
)

it('judges the samples anew when another place is found', async () => {
  const { guide, local, ...sensors } = await openSensors({ gps: false })
  told.network = { lat: -here.lat, lon: here.lon }
  await calibrate({ guide, local, ...sensors })
  expect(guide.outcome?.is).toBe('misfit')
  told.device = here
  // Nothing calls `compute` again: the new place alone has to change the verdict on the samples
  // already taken.
  await settled(local.detect())
  await vi.advanceTimersByTimeAsync(100)
  expect(guide.found?.place.source).toBe('device')
  // The device now refuses again, so the search falls back to the network's wrong place and the
  // verdict has to turn back as well.
  delete told.device
  await settled(local.detect())
  await vi.advanceTimersByTimeAsync(100)
  expect(guide.outcome?.is).toBe('misfit')
})

it('goes only by the board alignment that the flight controller has', async () => {
  const sensors = await openSensors()
  const { board, guide, tab, calibration } = sensors
  const before = calibrationOf(board.settings.stored)
  const mounting = { ...tab.settings.value.boardAlignment }
  // Changes only what is on the screen; the board goes on with its stored alignment.
  const type = (yaw: number) => (tab.settings.value.boardAlignment.yaw = yaw)

  type(mounting.yaw + 90)
  await calibrate(sensors)
  expect(guide.obstacles).toHaveLength(1)
  expect(calibration.state.is).toBe('idle')

  type(mounting.yaw)
  await calibrate(sensors)
  // Here the edit comes after the samples, so it is the applying that has to be held back. Typing
  // the old value again lifts this without another calibration.
  type(mounting.yaw + 90)
  await settled(guide.apply())
  expect(calibrationOf(board.settings.stored)).toEqual(before)

  type(mounting.yaw)
  await settled(guide.apply())
  expect(await headingError(sensors)).toBeLessThan(1)
})

it('does not begin before the accelerometer knows what is level', async () => {
  const sensors = await openSensors()
  sensors.board.store.config.configurationProblems = 1
  await calibrate(sensors)
  expect(sensors.calibration.state.is).toBe('idle')
})

it('asks the device before it goes by what the network guesses', async () => {
  const sensors = await openSensors({ gps: false })
  told.network = alike
  told.device = here
  await calibrate(sensors)
  // `canApply` is true without a confirmation, unlike for a place that only the network gave.
  expect(sensors.guide).toMatchObject({ found: { place: { source: 'device' } }, canApply: true })
})

/** Does what the steps say, a little late. */
function obeying(ms: number): Attitude {
  const level = { roll: 0, pitch: 0, heading: (ms / 25) % 360 }
  const steps = [{}, { pitch: 50 }, { pitch: -50 }, { roll: -50 }, { roll: 50 }, { roll: 180 }]
  // Each movement comes 1.5 seconds late, within the 3 seconds that `feltTurn` leaves out. At
  // 10,600 ms the index is 1, so the pitch is 50; from 55,500 ms the list is at its end and the
  // craft tumbles.
  const step = steps[Math.max(0, Math.floor((ms - 1500) / 9000))]
  return step ? { ...level, ...step } : tumbling(ms)
}

// The board believes a yaw of 45, so 90 is an eighth of a turn off, already more than the 30
// degrees that `feltTurn` forgives.
it.each<[string, Partial<Angles>, isFound: boolean]>([
  ['as the board believes', {}, true],
  ['an eighth of a turn further', { yaw: 90 }, false],
  ['backwards', { yaw: 225 }, false],
  ['upside down', { roll: 182 }, false],
  ['upright', { pitch: 87 }, false],
])('notices by the steps whether the board sits %s', async (_, mounting, isFound) => {
  const sensors = await openSensors({
    attitude: obeying,
    mounting: { roll: 2, pitch: -3, yaw: 45, ...mounting },
  })
  // Eight steps of 9 seconds each.
  await calibrate(sensors, 72_000)
  expect(sensors.guide.outcome?.is).toBe(isFound ? 'found' : 'refused')
  await settled(sensors.guide.apply())
  if (isFound) expect(await headingError(sensors)).toBeLessThan(1)
})

it('tells when the compass was calibrated under another board alignment', async () => {
  // It sits a quarter turn further than the board believes.
  const sensors = await openSensors({ mounting: { roll: 2, pitch: -3, yaw: 135 } })
  const { board, guide, tab } = sensors
  await calibrate(sensors)
  await settled(guide.apply())
  const save = async (yaw: number) => {
    await settled(tab.reload())
    tab.settings.value.boardAlignment.yaw = yaw
    await settled(tab.save())
    await settled(tab.reload())
    return isCompassInDoubt(tab.loaded.value.boardAlignment)
  }
  // One degree more than 45 raises no doubt, a quarter turn does, and a full turn on top of 45
  // counts as the same alignment.
  expect(await save(46)).toBe(false)
  expect(await save(135)).toBe(true)
  expect(await headingError(sensors)).toBeGreaterThan(80)
  expect(await save(45 + 360)).toBe(false)
  expect(await save(135)).toBe(true)

  // `headingError` has left the craft in a fixed pose, and without movement there would be nothing
  // to calibrate by.
  board.options.attitude = tumbling
  await calibrate(sensors)
  await settled(guide.apply())
  expect(isCompassInDoubt(tab.loaded.value.boardAlignment)).toBe(false)
  expect(await headingError(sensors)).toBeLessThan(1)
})

it('does not promise a declination that the board does not take', async () => {
  const sensors = await openSensors({ faults: { unsupported: { codes: [133, 224] } } })
  const { board, guide } = sensors
  const before = calibrationOf(board.settings.stored)
  await calibrate(sensors)
  expect(guide.keepsDeclination).toBe(false)
  await settled(guide.apply())
  const after = calibrationOf(board.settings.stored)
  // In the order of `calibrationOf`: alignment and offsets have changed, the declination has not.
  expect(after.map((part, i) => String(part) !== String(before[i]))).toEqual([true, false, true])
})

// Each fault stops the save at another point, so that what was written before it has to be taken
// back.
it.each([
  ['the offsets', { cliError: {} }],
  ['the alignment', { unsupported: { codes: [220] } }],
  ['the declination', { unsupported: { codes: [224] } }],
  ['to store them', { unsupported: { codes: [250] } }],
])('leaves nothing of a calibration when the board refuses %s', async (_, faults) => {
  expectErrors(/^Save failed: /)
  const { board, tab } = await openSensors()
  const before = calibrationOf(board.settings.stored)
  tab.settings.value.accelTrims.roll = 33
  const found = { alignment: { align_mag: 6 }, declination: 9, offsets: { x: 1, y: 2, z: 3 } }

  Object.assign(board.faults, faults)
  const unguarded = vi.fn()
  // Counts each request that reaches the board while the lock is open, during the save as well as
  // during the undoing.
  board.on('request', () => ConnectLock.locked || unguarded())
  expect(await settled(tab.saveCalibration(found))).toBe(false)
  // Until all is undone, no other tab opens.
  expect(unguarded).not.toHaveBeenCalled()
  for (const name of Object.keys(faults)) Object.assign(board.faults, { [name]: undefined })
  // The live values lie over the stored ones, so a leftover that the board only goes by, without
  // having stored it, would show too.
  expect(calibrationOf({ ...board.settings.stored, ...board.settings.live })).toEqual(before)
  expect(tab.magOffsets.changed).toBe(false)

  // The pilot's own edit is still there, and is all that his next save changes.
  expect(await settled(tab.save())).toBe(true)
  expect(calibrationOf(board.settings.stored)).toEqual(before)
  expect([...(board.settings.stored[240] ?? [])].slice(2)).toEqual(u16(33))
  expect(unsavedSettings()).toBeUndefined()

  expect(await settled(tab.saveCalibration(found))).toBe(true)
  expect(board.settings.stored[126]?.[2]).toBe(6)
  expect([...(board.settings.stored.mag_calibration ?? [])]).toEqual([1, 0, 2, 0, 3, 0])
})

it('saves typed offsets with all the rest', async () => {
  const { board, tab } = await openSensors()
  tab.magOffsets.chosen = { x: 12, y: 77, z: 7 }
  expect(tab.frame.dirty).toBe(true)
  expect(await settled(tab.save())).toBe(true)
  expect([...(board.settings.stored.mag_calibration ?? [])].slice(2, 4)).toEqual([77, 0])
})

it('turns the offsets with an alignment that the pilot enters', async () => {
  expectErrors(/^Save failed: .* refused/)
  const sensors = await openSensors()
  const { board, calibration, tab } = sensors
  board.settings.read(126)[2] = 1 // CW 0°
  await settled(tab.reload())
  tab.settings.value.sensorAlignment.align_mag = 6 // CW 90° flip
  // The first attempt gets as far as the offsets.
  board.faults.unsupported = { codes: [250] }
  expect(await settled(tab.save())).toBe(false)
  // Rounded below, because the sines and cosines of the matrix leave tiny remainders.
  const { x, y, z } = times(compass.mounting, { x: 12, y: -40, z: 7 })
  expect(offsetsOf(sensors)).toEqual([x, y, z].map(Math.round))
  // What a check reads meanwhile goes with the alignment of that attempt.
  await settled(calibration.start('check'))
  calibration.cancel()
  tab.settings.value.sensorAlignment.align_mag = 3 // CW 180°
  board.faults.unsupported = undefined
  expect(await settled(tab.save())).toBe(true)
  // Half a turn applied to the first offsets 12, -40, 7 negates x and y. Starting from the
  // half-saved ones would give other numbers.
  expect(offsetsOf(sensors)).toEqual([-12, 40, 7])
})

it('stores no alignment whose offsets the board has refused, once the tab was left', async () => {
  expectErrors(/^Save failed: CliRefusal/)
  const { board, tab } = await openSensors()
  const before = calibrationOf(board.settings.stored)
  tab.settings.value.sensorAlignment.align_mag = 6
  board.faults.cliError = {}
  expect(await settled(tab.save())).toBe(false)
  board.faults.cliError = undefined
  await settled(tab.reload())
  // The board would accept the offsets again by now, but the save still has to fail and leave the
  // stored calibration alone.
  expect(await settled(tab.save())).toBe(false)
  expect(calibrationOf(board.settings.stored)).toEqual(before)
})
