// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { ShapeUtils } from 'three'
import { beforeEach, describe, expect, it } from 'vitest'
import { getDefaultMix, mixerList } from '@/logviewer/fields/crafts'
import { FlightLog } from '@/logviewer/model/flightLog'
import { useSettingsStore } from '@/logviewer/stores/settings'
import { recordingCanvas } from '../../../test/recordingCanvas'
import { frame, smallLog } from '../../../test/logs/smallLog'
import { Craft2DRenderer } from './craft2DRenderer'
import { sectorShape } from './craft3DRenderer'
import { getCraftLayout, motorShare } from './craftLayout'
import { LapTimerOverlay } from './lapTimerOverlay'
import { sizeSticks, SticksRenderer } from './sticksRenderer'

// Settings saved by one test must not reach the next, so both the storage and the stores start
// afresh.
beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
})

function openLog(names: string[], values: number[], settings = {}) {
  const fields = { I: ['loopIteration', 'time', ...names] }
  const log = new FlightLog(smallLog(fields, [frame('I', 0, 0, ...values)], settings))
  log.openLog(0)
  const [first = new Float64Array()] = log.getChunksInTimeRange(0, 0)[0]?.frames ?? []
  return { log, frame: first }
}

describe('sticks', () => {
  const rcCommands = [0, 1, 2, 3].map((axis) => `rcCommand[${axis}]`)

  function openSticks(values: number[], settings = {}) {
    // Fewer values make a log that lacks the last channels, while the renderer is still asked for
    // all four.
    const { log, frame } = openLog(rcCommands.slice(0, values.length), values, settings)
    const fields = rcCommands.map((name) => log.getMainFieldIndexByName(name))
    const recorded = recordingCanvas(400, 100)
    return { sticks: new SticksRenderer(log, fields, recorded.canvas), frame, ...recorded }
  }
  // Holds no frames, so rendering gets only the current one.
  const stretch = { chunks: [], firstFrame: 0 }

  // Roll and pitch are bent, so that small deflections show.
  const half = (5 / 9) ** 0.7
  // The values are roll, pitch, yaw and throttle; the results are x and y of the left stick, then
  // of the right, with up negative. Roll is full at 450, so 250 is 5/9 before it is bent, about
  // 0.66. Yaw is straight and full at 500: -250 gives 0.5. Throttle runs from 1000 at the bottom,
  // 1, to 2000 at the top, -1.
  it.each([
    [2, [0, 0, 500, 1000], [-1, 1, 0, 0]],
    [2, [250, 0, 0, 2000], [0, -1, half, 0]],
    [1, [450, 450, -250, 1500], [0.5, -1, 1, 0]],
    [3, [450, 450, -250, 1500], [1, -1, 0.5, 0]],
    [4, [450, 450, -250, 1500], [1, 0, 0.5, -1]],
    [5, [900, 0, 0, 1500], [0, 0, 1, 0]],
  ])('shows them by mode %i', (stickMode, values, deflections) => {
    useSettingsStore().saveAll({ stickMode })
    const { sticks, frame } = openSticks(values)
    const found = sticks.getStickValues(frame) ?? []
    found.forEach((value, i) => expect(value).toBeCloseTo(deflections[i] ?? NaN, 9))
    // The loop above would pass on an empty list, so the length is checked as well.
    expect(found).toHaveLength(4)
  })

  it('turns yaw round when the pilot wants it, and knows tenths', () => {
    useSettingsStore().saveAll({ stickInvertYaw: true })
    // With this header the commands are in tenths: 5000 counts as 500 and 15000 as 1500, the
    // middle of the throttle.
    const fine = { blackbox_high_resolution: '1' }
    const { sticks, frame, given } = openSticks([0, 0, 5000, 15000], fine)
    expect(sticks.getStickValues(frame)?.slice(0, 2)).toEqual([1, 0])
    sticks.render(frame, stretch, 0)
    expect(given('fillText').map(([text]) => text)).toEqual(['-500', '1500', 'Mode 2', '0', '0'])
  })

  it('draws empty boxes when the log lacks a stick', () => {
    const { sticks, frame, given } = openSticks([0, 0, 0])
    sticks.render(frame, stretch, 0)
    // Both boxes are there, but no stick is drawn in them.
    expect([given('roundRect').length, given('arc').length]).toEqual([2, 0])
  })

  it('leaves the labels out where they have no room', () => {
    const small = { fontSize: 8, spacing: 6, radius: 16, hasLabels: false }
    expect(sizeSticks(100, 60, false)).toEqual(small)
    expect(sizeSticks(300, 90, false).hasLabels).toBe(true)
    // Width alone does not help: 120 by 40 is still too low for labels.
    expect(sizeSticks(120, 40, false)).toMatchObject({ radius: 16, hasLabels: false })
  })
})

describe('laps', () => {
  // Two hours after the recorder was switched on.
  const powerUp = 7200e6
  // Unsorted and with unset entries on purpose: the gates are 10, 40 and 65 s after `powerUp`.
  const bookmarks = [null, powerUp + 65e6, powerUp + 10e6, undefined, powerUp + 40e6]

  // At 5 s no gate is passed. At 20 s the first lap has run for 10 s but none is complete. At 70 s
  // there are two laps, and the shorter, later one is both last and best.
  it.each([
    [5, { current: 0, last: 0, best: 7, laps: [] }],
    [20, { current: 10_000, last: 0, best: 0, laps: [] }],
    [50, { current: 10_000, last: 30_000, best: 30_000, laps: [30_000] }],
    [70, { current: 5000, last: 25_000, best: 25_000, laps: [30_000, 25_000] }],
  ])('are timed between the bookmarks: after %i s', (seconds, state) => {
    const timer = new LapTimerOverlay()
    // A mark left from before: it must survive at 5 s, ahead of the start, and give way to 0 at 20
    // s.
    timer.best = 7
    timer.refresh(powerUp + seconds * 1e6, bookmarks)
    expect(timer).toMatchObject(state)
  })

  it('are written with their numbers', () => {
    const timer = new LapTimerOverlay()
    const { canvas, given } = recordingCanvas()
    timer.refresh(powerUp + 70e6, bookmarks)
    timer.drawCanvas(canvas, { left: '5%', top: '50%', transparency: '40%' })
    // 5% of a width of 1000 and 50% of a height of 600.
    expect(given('translate')).toEqual([[50, 300]])
    expect(given('fillText').map(([text]) => text)).toEqual(
      ['Lap Timer', 'Current', '00:05.000', 'Last', '00:25.000', 'Best', '00:25.000'].concat([
        'Laps',
        'Lap 1',
        '00:30.000',
        'Lap 2',
        '00:25.000',
      ]),
    )
  })
})

describe('the craft', () => {
  const motors = ['motor[0]', 'motor[1]', 'motor[2]', 'motor[3]']

  // Shares are of the output range: 1500 within 1000 to 2000 is 0.5. Below the range they stop at
  // 0, but above it they run on, 2100 giving 1.1, or 600 / 500 = 1.2 in the second case. The
  // fourth motor is not in the log and has 0.
  it.each([
    [{ motorOutput: '1000,2000' }, [0, 0.5, 1.1, 0]],
    // A log that names no output has that of its throttle.
    [{ minthrottle: '1500', maxthrottle: '2000' }, [0, 0, 1.2, 0]],
  ])('knows how hard its motors work from %o', (settings, shares) => {
    const { log, frame } = openLog(motors.slice(0, 3), [900, 1500, 2100], settings)
    const fields = log.getMainFieldIndexes()
    const found = shares.map((_, motor) => motorShare(log, frame, fields, motor))
    found.forEach((share, i) => expect(share).toBeCloseTo(shares[i] ?? NaN, 9))
  })

  it('fills each propeller clockwise from the top', () => {
    const { log, frame } = openLog(motors, [1000, 1500, 2500, 1250], { motorOutput: '1000,2000' })
    const { canvas, given } = recordingCanvas(100, 100)
    const craft = new Craft2DRenderer(log, canvas, ['#100', '#200', '#300', '#400'])
    craft.render(frame, log.getMainFieldIndexes())
    // The fifth argument of `arc` is the end angle, here in units of pi. A share s ends at 2s -
    // 0.5, so 0 gives -0.5, 0.5 gives 0.5 and 0.25 gives 0. The third motor, at 2500, stops at the
    // full 1.5.
    const ends = given('arc').map(([, , , , end]) => Number(end) / Math.PI)
    // The hub, then each propeller after its full disc.
    expect(ends).toEqual([2, 1.5, -0.5, 1.5, 0.5, 1.5, 1.5, 1.5, 0])
    // Only the last four fills are the motors' own colours, as other fills are set before them.
    expect(given('set fillStyle').flat().slice(-4)).toEqual(['#100', '#200', '#300', '#400'])
  })

  it.each([0, 1, 50, 98, 99])('fills %i of 99 parts of a propeller in 3D', (step) => {
    // The radius is 1, so a full circle has the area pi. The outline is a polygon a little smaller
    // than the sector, hence the coarse precision.
    const area = ShapeUtils.area(sectorShape(1, step).getPoints(32))
    expect(area).toBeCloseTo((Math.PI * step) / 99, 1)
  })

  it.each([
    ['Bicopter', 2, -90],
    ['Y6', 6, 180],
    ['Hex +', 6, 120],
    ['Hex X', 6, 150],
    ['Octo X8', 8, 135],
    ['Octo Flat +', 8, -45],
    ['A-tail Quad', 4, -135],
  ])('draws the first motor of a %s, which has %i, at %i degrees', (name, motorCount, degrees) => {
    // The setting counts mixers from 1, the list from 0.
    const mixerConfiguration = mixerList.findIndex((craft) => craft.name === name) + 1
    useSettingsStore().saveAll({ mixerConfiguration, customMix: getDefaultMix(mixerConfiguration) })
    const { motorOrder, shape } = getCraftLayout(motorCount)
    // Places are listed by position, so the first motor's is found through `motorOrder`. A missing
    // one gives NaN, which fails the test.
    const { x = NaN, y = NaN } = shape?.places[motorOrder.indexOf(0)] ?? {}
    // With x as the first argument the angle is measured from the y axis towards x. The remainder
    // lets -90 and 270 count as the same direction.
    expect(Math.abs((Math.atan2(x, y) * 180) / Math.PI - degrees) % 360).toBeCloseTo(0, 9)
  })

  it('has the layout of the pilot, else that of the usual type', () => {
    expect(getCraftLayout(4).shape?.places[0]).toMatchObject({ x: expect.closeTo(0.707, 1) })
    // Five motors have no usual type here: they keep their order and get no shape.
    expect(getCraftLayout(5)).toEqual({ motorOrder: [0, 1, 2, 3, 4], yawOffset: 0 })
    const customMix = { motorOrder: [1, 0], yawOffset: 1 }
    useSettingsStore().saveAll({ customMix })
    // The pilot's mix is given as it is, though it orders two motors and six were asked for.
    expect(getCraftLayout(6)).toEqual(customMix)
  })
})
