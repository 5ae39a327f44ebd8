// @vitest-environment jsdom
import '@/shell/storeRoot'
import { afterEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { u16 } from '../../../../../test/board/bytes'
import { connectMsp } from '../../../../../test/board/connectMsp'
import type { Options } from '../../../../../test/board/core'
import type { Attitude } from '../../../../../test/board/motion'
import { unsavedSettings } from '@/msp/board/memory'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { useSensorsData } from '../useSensorsData'
import type { LocalField } from './localField'
import { eulerToMatrix, times } from './matrix'
import { useGuidedCalibration } from './useGuidedCalibration'
import { useMagCalibration } from './useMagCalibration'

vi.mock('@/msp/session/reboot', () => ({ reinitializeConnection() {} }))
vi.useFakeTimers()
for (const level of ['log', 'info', 'warn', 'error'] as const) {
  vi.spyOn(console, level).mockReturnValue()
}

/** The craft is tumbled by hand, up to 60 degrees a second. */
const tumbling = (ms: number): Attitude => ({
  roll: ((ms / 23) % 360) - 180,
  pitch: 80 * Math.sin(ms / 2900),
  heading: (ms / 41) % 360,
})

const inclination = 64
const compass = {
  mounting: eulerToMatrix(180, 0, 90), // CW 90° flip
  hardIron: { x: 120, y: -60, z: 35 },
  softIron: { x: 1.1, y: 1, z: 0.95 },
  inclination,
  strength: 480,
}

const scopes: ReturnType<typeof effectScope>[] = []
afterEach(() => scopes.splice(0).forEach((scope) => scope.stop()))

async function settled<T>(work: Promise<T>): Promise<T> {
  let isDone = false
  void work.finally(() => (isDone = true))
  while (!isDone) await vi.advanceTimersByTimeAsync(50)
  return work
}

async function openSensors(options: Partial<Options> = {}, dip = inclination) {
  localStorage.clear()
  const board = await connectMsp({ api: '1.48', compass, attitude: tumbling, ...options })
  const begun = Date.now()
  vi.spyOn(board, 'now', 'get').mockImplementation(() => Date.now() - begun)
  board.store.config.deviceIdentifier = 'one'
  board.store.config.activeSensors = 0b100111
  useNavigationStore().activeTab = 'sensors'

  const field = { declination: 2.5, inclination: dip, fieldStrength: 48_000 }
  const forget = vi.fn()
  const local = { field, forget, findReference: async () => field } as unknown as LocalField
  const scope = effectScope()
  scopes.push(scope)
  const opened = scope.run(() => {
    const tab = useSensorsData()
    const calibration = useMagCalibration(tab.magOffsets, () => {})
    const save = tab.saveCalibration
    const guide = useGuidedCalibration({ calibration, local, loaded: () => tab.loaded.value, save })
    return { tab, calibration, guide }
  })
  if (!opened) throw new Error('The tab does not open')
  await settled(opened.tab.reload())
  return { ...opened, board, forget }
}

async function calibrate({ guide }: Awaited<ReturnType<typeof openSensors>>) {
  await settled(guide.start())
  await vi.advanceTimersByTimeAsync(40_000)
  await settled(guide.compute())
}

const calibrationOf = (settings: Record<number | string, Uint8Array | undefined>) =>
  [126, 133, 'mag_calibration'].map((name) => [...(settings[name] ?? [])])

it.each<[string, Partial<Options>]>([
  ['over a quick link', {}],
  ['over a slow link', { faults: { delay: { ms: 120 } } }],
  ['with firmware that turns custom angles the other way', { firmware: '4.6.0' }],
])('finds how the compass sits %s', async (_, { faults, ...options }) => {
  const sensors = await openSensors(options)
  Object.assign(sensors.board.faults, faults)
  // Others ask for the attitude, too.
  const { MSP } = await import('@/msp/protocol/MSP')
  const others = setInterval(() => MSP.send_message(108), 33)
  await calibrate(sensors)
  clearInterval(others)
  const { result } = sensors.guide
  expect(result).toMatchObject({ label: 'CW 90° flip' })
  expect(result?.quality.meanResidualDeg).toBeLessThan(0.5)
  const wanted = times(compass.mounting, compass.hardIron)
  for (const axis of ['x', 'y', 'z'] as const)
    expect(Math.abs((result?.offsets[axis] ?? 0) - wanted[axis])).toBeLessThan(5)
})

it('offers nothing that does not fit the field of the place', async () => {
  const sensors = await openSensors({}, -inclination)
  await calibrate(sensors)
  expect(sensors.guide).toMatchObject({ result: null, badError: expect.any(Number) })
  expect(sensors.calibration.phase).toBe('collecting')
  // Or the same wrong place would spoil the next attempt.
  expect(sensors.forget).toHaveBeenCalled()
})

it.each([
  ['the offsets', { cliError: {} }],
  ['the alignment', { unsupported: { codes: [220] } }],
  ['the declination', { unsupported: { codes: [224] } }],
  ['to store them', { unsupported: { codes: [250] } }],
])('leaves nothing of a calibration when the board refuses %s', async (_, faults) => {
  const { board, tab } = await openSensors()
  const before = calibrationOf(board.settings.stored)
  tab.settings.value.accelTrims.roll = 33
  const found = { alignment: { align_mag: 6 }, declination: 9, offsets: { x: 1, y: 2, z: 3 } }

  Object.assign(board.faults, faults)
  expect(await settled(tab.saveCalibration(found))).toBe(false)
  for (const name of Object.keys(faults)) Object.assign(board.faults, { [name]: undefined })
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
  tab.magOffsets.chosen.y = 77
  expect(tab.frame.dirty).toBe(true)
  expect(await settled(tab.save())).toBe(true)
  expect([...(board.settings.stored.mag_calibration ?? [])].slice(2, 4)).toEqual([77, 0])
})

it('turns the offsets with an alignment that the pilot enters', async () => {
  const { board, tab } = await openSensors()
  const offsets = () => [
    ...new Int16Array(Uint8Array.from(board.settings.live.mag_calibration ?? []).buffer),
  ]
  const chip = { x: 12, y: -40, z: 7 }
  board.settings.read(126)[2] = 1 // CW 0°
  await settled(tab.reload())
  tab.settings.value.sensorAlignment.align_mag = 6 // CW 90° flip
  // The first attempt gets as far as the offsets.
  board.faults.unsupported = { codes: [250] }
  expect(await settled(tab.save())).toBe(false)
  const { x, y, z } = times(compass.mounting, chip)
  expect(offsets()).toEqual([x, y, z].map(Math.round))
  tab.settings.value.sensorAlignment.align_mag = 3 // CW 180°
  board.faults.unsupported = undefined
  expect(await settled(tab.save())).toBe(true)
  expect(offsets()).toEqual([-12, 40, 7])
})
