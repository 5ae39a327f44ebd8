// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, vi } from 'vitest'
import { connectMsp } from '../../../../../test/board/connectMsp'
import { MspCode } from '@/msp/protocol/codes'
import { pollSteadily } from './alignmentPolling'

// The polling pauses between its requests, so the time is moved by hand and seconds of silence
// pass at once.
vi.useFakeTimers()

it('goes on when a silent board answers again, and ends when it is told to', async () => {
  const board = await connectMsp()
  const [onReply, onSilence] = [vi.fn(), vi.fn()]
  const stop = pollSteadily(MspCode.MSP_RAW_IMU, onReply, onSilence)
  board.faults.silent = {}
  await vi.advanceTimersByTimeAsync(4000)
  expect(onSilence).toHaveBeenCalledOnce()
  board.faults.silent = undefined
  onReply.mockClear()
  await vi.advanceTimersByTimeAsync(2000)
  // At one request each 50 ms, 2000 ms have room for about 40 replies. More than 10 means a steady
  // pace again, not one late answer.
  expect(onReply.mock.calls.length).toBeGreaterThan(10)

  stop()
  board.requests.length = 0
  await vi.advanceTimersByTimeAsync(1000)
  expect(board.requests).toEqual([])
})
