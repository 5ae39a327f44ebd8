// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, vi } from 'vitest'
import { effectScope, ref } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import { MSP } from '@/msp/protocol/MSP'
import { useConnectionStore } from '@/shell/connection'
import { usePolling } from './usePolling'

// Checks the pace of `usePolling` on a simulated board by counting, for a stretch of fake time,
// the rounds told and the requests sent.
vi.useFakeTimers()

it('asks once at a time, and tells of each round once, until its owner ends', async () => {
  const board = await connectMsp()
  const tab = effectScope()
  const onRead = vi.fn()
  const onTimeout = vi.fn()
  MSP.onTimeout = onTimeout
  const every = ref(33)
  tab.run(() => usePolling({ name: 'test', codes: () => [108, 130], every, onRead }))
  const rounds = async (milliseconds: number) => {
    onRead.mockClear()
    board.requests.length = 0
    await vi.advanceTimersByTimeAsync(milliseconds)
    return [onRead.mock.calls.length, board.requests.length]
  }
  expect(await rounds(32)).toEqual([1, 2])
  // The clock goes from 32 to 362 ms, which holds the ticks at 33, 66 and so on to 330: ten rounds
  // of two codes.
  expect(await rounds(330)).toEqual([10, 20])

  board.faults.silent = {}
  // Some sixty ticks pass, but a round still waiting for its answer holds the others back.
  expect(await rounds(2000)).toEqual([0, 2])
  expect(await rounds(2000)).toEqual([0, 2])
  board.faults.silent = undefined
  // No more than one for each 33 ms.
  expect((await rounds(1000))[0]).toBeLessThan(32)

  useConnectionStore().pauseLiveData()
  expect(await rounds(1000)).toEqual([0, 0])
  useConnectionStore().resumeLiveData()
  expect((await rounds(100))[0]).toBe(3)

  every.value = 0
  expect(await rounds(1000)).toEqual([0, 0])
  every.value = 100
  expect((await rounds(990))[0]).toBe(10)

  board.faults.delay = { ms: 50, times: 1 }
  // The next tick comes after 10 ms, so its delayed answer is still under way when the owner ends.
  // It must not be told any more.
  await rounds(40)
  tab.stop()
  expect((await rounds(1000))[0]).toBe(0)
  expect(onTimeout).not.toHaveBeenCalled()
})
