// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { connectMsp } from '../../../../test/board/connectMsp'
import { useServoSettings } from './useServoSettings'

vi.useFakeTimers()

it('sends nothing more once the pilot has left', async () => {
  const board = await connectMsp()
  await MSP.promise(MspCode.MSP_SERVO_CONFIGURATIONS)
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const tab = scope.run(useServoSettings)
  if (!tab) throw new Error('The tab does not start')
  tab.isLive.value = true
  // Drops the requests made while connecting and loading, so the count at the end covers live
  // changes alone.
  board.requests.length = 0

  // The first change hangs on its unanswered request while the other two queue behind it.
  board.faults.silent = { codes: [MspCode.MSP_SET_SERVO_CONFIGURATION] }
  const changes = [tab.sendLive(), tab.sendLive(), tab.sendLive()]
  await vi.advanceTimersByTimeAsync(100)
  MSP.callbacks_cleanup()
  await Promise.all(changes)
  // Leaves time for a repeated request or a queued change to show up; both queued ones must stop
  // at the stored cancellation.
  await vi.advanceTimersByTimeAsync(5000)
  expect(board.requests).toHaveLength(1)
})
