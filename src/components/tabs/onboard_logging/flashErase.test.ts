// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { effectScope } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { useConnectionStore } from '@/shell/connection'
import { dataflashEraseTimeoutMs, useDataflashErase } from './flashErase'

const outcome = { onComplete: vi.fn(), onError: vi.fn(), onFinish: vi.fn() }
/** What the board does with each request; none means that it says nothing. */
let answer: Partial<Record<number, () => Promise<unknown>>> = {}
/**
 * A promise that never settles, so a request without an answer leaves the erase to its own timers.
 */
const silence = () => new Promise<never>(() => {})

beforeEach(() => {
  vi.useFakeTimers()
  // The three callbacks are shared by the whole file; without the reset, calls of an earlier test
  // would count in the next one.
  vi.resetAllMocks()
  setActivePinia(createPinia())
  useFlightControllerStore().dataflash.ready = false
  answer = {}
  // The answer is looked up at each call, so a test may set its answers after this has run.
  vi.spyOn(MSP, 'promise').mockImplementation((code) => (answer[code] ?? silence)() as never)
})
afterEach(() => vi.useRealTimers())

const start = () => {
  // The scope takes the place of the tab's component: useDataflashErase registers its
  // onScopeDispose here, and scope.stop() fires it.
  const scope = effectScope()
  const erase = scope.run(() => useDataflashErase(outcome))
  void erase?.start({ clearQueue: false })
  return { scope, erase }
}
const done = async () => undefined

test.each([
  [0, 300_000],
  [8, 300_000],
  [20, 500_000],
  [64, 900_000],
  [128, 900_000],
])('a chip of %i MiB may take %i ms', (size, time) => {
  // Sizes are held between 16 and 64 MiB, and each 16 MiB begun adds 200 s to a base of 100 s. So
  // 20 MiB counts as two steps, 2 * 200 + 100 = 500 s.
  expect(dataflashEraseTimeoutMs(size * 2 ** 20)).toBe(time)
})

test('ends when the board says that it is ready, and not before', async () => {
  answer = { [MspCode.MSP_DATAFLASH_ERASE]: done, [MspCode.MSP_DATAFLASH_SUMMARY]: done }
  start()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(outcome.onFinish).not.toHaveBeenCalled()
  expect(useConnectionStore().liveDataPaused).toBe(true)
  useFlightControllerStore().dataflash.ready = true
  // One poll interval, enough for the next summary request to find the flag set.
  await vi.advanceTimersByTimeAsync(500)
  expect(outcome.onComplete).toHaveBeenCalledOnce()
  expect(useConnectionStore().liveDataPaused).toBe(false)
})

test('a refusal is no success, though the flash is ready', async () => {
  // With the flag set from the start, the first poll would report success, so the error has to
  // come from the erase command itself.
  useFlightControllerStore().dataflash.ready = true
  answer = {
    [MspCode.MSP_DATAFLASH_ERASE]: async () => ({ unsupported: 1 }),
    [MspCode.MSP_DATAFLASH_SUMMARY]: done,
  }
  start()
  await vi.advanceTimersByTimeAsync(1000)
  expect(outcome.onError).toHaveBeenCalledOnce()
  expect(outcome.onComplete).not.toHaveBeenCalled()
})

test('the first answer behind the deadline decides', async () => {
  answer = { [MspCode.MSP_DATAFLASH_SUMMARY]: done }
  start()
  // The erase command stays unanswered, so the first summary request goes out only when the 300 s
  // have run out. It is answered but the flash is not ready, and that makes the error.
  await vi.advanceTimersByTimeAsync(299_999)
  expect(outcome.onFinish).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(outcome.onError.mock.calls[0]?.[0]).toMatchObject({
    message: 'Dataflash erase did not complete within the allowed time',
  })
})

test('a tab that is left ends it without a word', async () => {
  answer = { [MspCode.MSP_DATAFLASH_ERASE]: done, [MspCode.MSP_DATAFLASH_SUMMARY]: done }
  const { scope } = start()
  await vi.advanceTimersByTimeAsync(1000)
  scope.stop()
  // Set only after the stop, to show that the ended run no longer reacts to it.
  useFlightControllerStore().dataflash.ready = true
  await vi.advanceTimersByTimeAsync(5000)
  expect(outcome.onFinish).toHaveBeenCalledOnce()
  expect(outcome.onComplete).not.toHaveBeenCalled()
  expect(useConnectionStore().liveDataPaused).toBe(false)
})
