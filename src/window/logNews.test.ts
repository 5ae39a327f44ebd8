/*
 * Runs `useLogNews` on a fresh log under a fake clock: each test writes lines, moves the time and
 * compares what is shown or spoken. The waits mirror the display times, 4 seconds for an ordinary
 * line and 10 for a failure.
 */
import { createPinia, setActivePinia } from 'pinia'
import { effectScope, nextTick } from 'vue'
import { beforeEach, expect, it, vi } from 'vitest'
import { useLogStore, writeAppLog } from '@/shell/log/store'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { useLogNews } from './logNews'

vi.useFakeTimers()
beforeEach(() => setActivePinia(createPinia()))

/**
 * `useLogNews` listens to the log only from the next tick on. The version is written before that
 * and so must never show.
 */
async function start() {
  const news = effectScope().run(useLogNews)
  if (!news) throw new Error('There is no scope.')
  writeAppLog('The version')
  await nextTick()
  return { ...news, shown: () => news.lines.value.map(({ message }) => message) }
}
const fail = (message: string) => writeAppLog(message, { failure: true })

it('shows the last line for a moment, and a failure for longer, whatever follows', async () => {
  const { shown } = await start()
  expect(shown()).toEqual([])
  fail('Not saved')
  writeAppLog('One')
  writeAppLog('Two')
  writeAppLog('The port has closed', { quiet: true })
  // "Two" has taken the place of "One", the failure stays beside it, and the quiet line is left
  // out.
  expect(shown()).toEqual(['Not saved', 'Two'])
  vi.advanceTimersByTime(4000)
  expect(shown()).toEqual(['Not saved'])
  vi.advanceTimersByTime(5000)
  // The repeat replaces the first failure 9 seconds after it. The first one's timer still fires a
  // second later, but removes only its own line, so the repeat gets its full 10 seconds.
  fail('Not saved')
  vi.advanceTimersByTime(9000)
  expect(shown()).toEqual(['Not saved'])
  vi.advanceTimersByTime(1000)
  expect(shown()).toEqual([])
})

it('tells what a poll repeats once, and nothing beside the open log', async () => {
  const { shown, openLog } = await start()
  writeAppLog('No answer')
  vi.advanceTimersByTime(4000)
  // The first line has left the view, yet the same message is still no news.
  writeAppLog('No answer')
  expect(shown()).toEqual([])
  fail('Refused')
  openLog()
  // With the panel open the failure goes into the log alone.
  fail('Refused again')
  expect([shown(), useNavigationStore().logPanelOpen]).toEqual([[], true])
  expect(
    useLogStore()
      .entries.map(({ failure }) => failure)
      .slice(-2),
  ).toEqual([true, true])
})

it('reads out what answers the pilot, also what it does not show', async () => {
  const { spoken, openLog } = await start()
  openLog()
  for (const quiet of [true, false, false]) writeAppLog('Saved', { quiet, spoken: true })
  writeAppLog('A detail', { quiet: true })
  expect(spoken.value.map(({ message }) => message)).toEqual(['Saved', 'Saved', 'Saved'])
  vi.advanceTimersByTime(4000)
  expect(spoken.value).toEqual([])
})

// The minute on a hidden page does not count: the 10 seconds begin with `visibilitychange`.
it('keeps a failure in view until somebody has had time to read it', async () => {
  const page = Object.assign(new EventTarget(), { hidden: true })
  vi.stubGlobal('document', page)
  const { shown } = await start()
  fail('Not saved')
  vi.advanceTimersByTime(60_000)
  page.hidden = false
  page.dispatchEvent(new Event('visibilitychange'))
  vi.advanceTimersByTime(9000)
  expect(shown()).toEqual(['Not saved'])
  vi.advanceTimersByTime(1000)
  expect(shown()).toEqual([])
  vi.unstubAllGlobals()
})
