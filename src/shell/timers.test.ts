/*
 * Checks the named timers on a fake clock, which moves only when a test advances it, so that the
 * number of calls shows which timers still run. The lists of jobs and timeouts belong to the
 * module and outlive a test; both are therefore emptied after each one.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import {
  addInterval,
  addTimeout,
  pauseInterval,
  removeAllIntervals,
  removeAllTimeouts,
  removeTimeout,
  resumeInterval,
  useIntervals,
} from './timers'

beforeEach(() => vi.useFakeTimers())
// The timers go first, while the fake clock that made them is still there to clear them.
afterEach(() => {
  removeAllIntervals()
  removeAllTimeouts()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('replaces a job of the same name, and runs first only when asked', () => {
  const [first, second] = [vi.fn(), vi.fn()]
  addInterval('poll', first, 100, true)
  expect(first).toHaveBeenCalledTimes(1)
  addInterval('poll', second, 100)
  vi.advanceTimersByTime(250)
  expect(first).toHaveBeenCalledTimes(1)
  expect(second).toHaveBeenCalledTimes(2)
})

it('pauses and resumes without a run in between, and never starts a second timer', () => {
  const code = vi.fn()
  const job = addInterval('poll', code, 100)
  vi.advanceTimersByTime(100)
  expect(pauseInterval('poll')).toBe(true)
  vi.advanceTimersByTime(500)
  expect(resumeInterval('poll')).toBe(true)
  // The first resume took the paused mark away. A second timer would bring the count below to 3.
  expect(resumeInterval('poll')).toBe(false)
  vi.advanceTimersByTime(100)
  expect(code).toHaveBeenCalledTimes(2)
  expect(job.fired).toBe(2)
})

it('keeps the pace of a steady job, but does not make up for what was held up', () => {
  vi.stubGlobal(
    'Worker',
    class {
      postMessage() {}
    },
  )
  let heldUp = 0
  vi.spyOn(performance, 'now').mockImplementation(() => Date.now() + heldUp)
  const code = vi.fn()
  const runsIn = (time: number) => {
    code.mockClear()
    vi.advanceTimersByTime(time)
    return code.mock.calls.length
  }
  addInterval('log', code, 100, false, 'steady')
  expect(runsIn(1000)).toBe(10)
  // The page's clock jumps ahead, the timers do not. The run at 1100 reads 2050, finds its next
  // slot of 1200 past and takes 2150 instead, so 200 ms bring two runs and no burst.
  heldUp = 950
  expect(runsIn(200)).toBe(2)
  pauseInterval('log')
  expect(runsIn(200)).toBe(0)
})

it('keeps the named jobs when all others end', () => {
  const kept = vi.fn()
  addInterval('status', kept, 100)
  addInterval('a', () => {}, 100)
  addInterval('b', () => {}, 100)
  expect(removeAllIntervals(['status'])).toBe(2)
  vi.advanceTimersByTime(100)
  expect(kept).toHaveBeenCalledTimes(1)
})

it('lets two timeouts share a name, and forgets one that threw', () => {
  const ran: string[] = []
  addTimeout('x', () => ran.push('first'), 10)
  addTimeout('x', () => ran.push('second'), 10)
  expect(removeTimeout('x')).toBe(true)
  addTimeout(
    'bad',
    () => {
      throw new Error('no')
    },
    20,
  )
  vi.advanceTimersByTime(10)
  expect(ran).toEqual(['second'])
  // The error gets through to the caller, but the record is removed on the way, so nothing is left
  // to find under that name.
  expect(() => vi.advanceTimersByTime(10)).toThrow('no')
  expect(removeTimeout('bad')).toBe(false)
  expect(removeAllTimeouts()).toBe(0)
})

it('ends the jobs of a component with it, and no others', () => {
  const [own, other] = [vi.fn(), vi.fn()]
  addInterval('other', other, 100)
  const scope = effectScope()
  scope.run(() => useIntervals().addInterval('own', own, 100))
  scope.stop()
  vi.advanceTimersByTime(100)
  expect(own).not.toHaveBeenCalled()
  expect(other).toHaveBeenCalledTimes(1)
})
