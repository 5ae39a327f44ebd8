/*
 * Feeds a paced display with percentages on a fake clock and checks which of them get through.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { paced } from './progress'

afterEach(() => vi.useRealTimers())

test('progress that is told with every message shows now and then, and its start and end always', () => {
  vi.useFakeTimers()
  const shown: number[] = []
  const tell = paced((percent) => shown.push(percent))
  for (let percent = 0; percent <= 100; percent++) {
    tell(percent)
    vi.advanceTimersByTime(5)
  }
  // The next part begins.
  tell(0)
  // At 5 ms a step, 200 ms have passed after every 40 percent; 100 and 0 don't wait for that.
  expect(shown).toEqual([0, 40, 80, 100, 0])
})
