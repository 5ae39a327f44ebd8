/*
 * Checks how stored choices are read back, how they set the polling period, and which boxes remain
 * for a given board. The settings store is replaced by the variable `stored`, which each reading
 * test fills before it calls readLiveChoices.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { availableCheckboxes, readLiveChoices, type LiveKind } from './liveChoices'
import { livePolls, pollPeriod } from './liveSensors'

let stored: unknown
vi.mock('@/shell/settings', () => ({ getConfig: () => ({ sensors_tab: stored }) }))
beforeEach(() => (stored = undefined))

it('reads what older versions have stored', () => {
  // Six boxes get a false at index 5, which moves the last true to index 6. No globalRate is
  // stored, so it becomes the smaller of 40 and 20.
  stored = { checkboxes: [true, false, false, false, true, true], rates: { gyro: 40, mag: 20 } }
  expect(readLiveChoices()).toMatchObject({
    // There was no pitot tube then.
    checkboxes: [true, false, false, false, true, false, true],
    rates: { gyro: 40, accel: 50, mag: 20, debug: 500 },
    globalRate: 20,
  })
})

it.each([null, 'x', { checkboxes: 3, rates: { gyro: 0, accel: 'fast' }, debugScales: [null, 50] }])(
  'makes do with %j',
  (damaged) => {
    stored = damaged
    const choices = readLiveChoices()
    expect(choices.checkboxes).toHaveLength(7)
    expect(choices).toMatchObject({ globalRate: 50, rates: { gyro: 50, accel: 50 } })
    expect(choices.debugScales).toHaveLength(8)
  },
)

it('reads what comes in one message at the shortest of the rates, also of those not shown', () => {
  stored = { rates: { gyro: 50, accel: 10, mag: 1000 } }
  const [imu] = livePolls
  expect(imu && pollPeriod(readLiveChoices(), imu)).toBe(10)
})

it('shows what is there: what was chosen of it, or else all', () => {
  const there = (...kinds: LiveKind[]) =>
    Object.fromEntries(
      ['gyro', 'accel', 'mag', 'altitude', 'sonar', 'pitot', 'debug'].map((kind) => [
        kind,
        kinds.includes(kind as LiveKind),
      ]),
    ) as Record<LiveKind, boolean>
  const [yes, no] = [true, false]
  const board = there('gyro', 'accel')
  expect(availableCheckboxes([no, yes, yes, no, no, no, yes], board)).toEqual([
    no,
    yes,
    no,
    no,
    no,
    no,
    no,
  ])
  // Mag and debug were chosen, but this board has neither, so everything it does have is shown:
  // gyro and accel.
  expect(availableCheckboxes([no, no, yes, no, no, no, yes], board)).toEqual([
    yes,
    yes,
    no,
    no,
    no,
    no,
    no,
  ])
})
