// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import { expectErrors } from '../../../../test/console'
import { MspCode } from '@/msp/protocol/codes'
import { useReceiverSettings } from './useReceiverSettings'

vi.useFakeTimers()

it('still wants a restart for another receiver after a save of which the board has taken nothing', async () => {
  expectErrors(/^Save failed/)
  const board = await connectMsp({ api: '1.47' })
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const tab = scope.run(useReceiverSettings)
  if (!tab) throw new Error('The tab does not start')
  void tab.reload()
  await vi.advanceTimersByTimeAsync(5000)
  expect(tab.frame).toMatchObject({ dirty: false, saveLabel: 'save' })

  tab.settings.value.rx.serialrx_provider = 3
  expect(tab.frame.saveLabel).toBe('saveAndReboot')
  board.faults.unsupported = { codes: [MspCode.MSP_SET_RX_MAP] }
  void tab.save()
  await vi.advanceTimersByTimeAsync(5000)
  expect(tab.frame).toMatchObject({ dirty: true, saving: false, saveLabel: 'saveAndReboot' })
})
