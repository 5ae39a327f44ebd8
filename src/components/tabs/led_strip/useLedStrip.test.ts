// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import type { Faults } from '../../../../test/board/faults'
import { MspCode } from '@/msp/protocol/codes'
import { useLedStrip } from './useLedStrip'

// The clock stands still until a test moves it.
vi.useFakeTimers()

const { MSP_SET_LED_STRIP_CONFIG, MSP2_GET_LED_STRIP_CONFIG_VALUES } = MspCode

it.each<{ what: string; faults: Faults; hasValues: boolean }>([
  {
    what: 'one answer is damaged',
    faults: { badChecksum: { codes: [MSP_SET_LED_STRIP_CONFIG], after: 9, times: 1 } },
    hasValues: true,
  },
  {
    what: 'the board has no brightness',
    faults: { unsupported: { codes: [MSP2_GET_LED_STRIP_CONFIG_VALUES] } },
    hasValues: false,
  },
])('lights are stored, though $what', async ({ faults, hasValues }) => {
  const board = await connectMsp({ faults })
  // Gives the composable's effects an owner outside a component, so that they can be stopped after
  // the test.
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const strip = scope.run(useLedStrip)
  await strip?.frame.onLoad()
  // In the second case loading must get through although the board does not know the request.
  expect(strip?.hasConfigValues.value).toBe(hasValues)
  const [first] = strip?.settings.value.grid.filter(({ wireNumber }) => wireNumber === 0) ?? []
  if (first) first.directions = ['w']
  // Not awaited, so that the clock can be moved while the save is under way.
  void strip?.frame.onSave()
  await vi.advanceTimersByTimeAsync(1000)
  expect(strip?.frame.dirty).toBe(false)
  // Looks at what the board stored, not at the page's copy. If nothing was stored, the empty list
  // fails the comparison.
  expect([...(board.settings.stored[48] ?? [])].slice(0, 4)).toEqual([0x23, 0x10, 0x80, 0x20])
})
