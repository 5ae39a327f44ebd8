/*
 * Checks the suggested file name against a fixed clock and a fresh store. The rows cover missing
 * parts, the craft name's source by API version, and characters that must not reach a file system.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defaultFileName } from './defaultFileName'
import { useFlightControllerStore } from './flightController'

beforeEach(() => {
  setActivePinia(createPinia())
  // Months count from 0, so this is 1 February; its single digits show the padding in
  // 20260201_090507.
  vi.useFakeTimers({ now: new Date(2026, 1, 1, 9, 5, 7) })
})
afterEach(() => vi.useRealTimers())

const drvl = { flightControllerIdentifier: 'DRVL', apiVersion: '1.46.0' }

test.each([
  [{}, 'UNKNOWN_log_20260201_090507.BBL'],
  [
    { ...drvl, craftName: ' my  quad 5 ', boardName: 'STM32F405' },
    'DRVL_log_MY_QUAD_5_20260201_090507_STM32F405.BBL',
  ],
  [
    { ...drvl, apiVersion: '1.44.0', name: 'old', craftName: 'new' },
    'DRVL_log_OLD_20260201_090507.BBL',
  ],
  [{ ...drvl, craftName: '  ' }, 'DRVL_log__20260201_090507.BBL'],
  // Names that would leave the folder, or that a file system refuses.
  [
    {
      flightControllerIdentifier: 'D/VL',
      craftName: '../a:b',
      name: '..\\x?|',
      boardName: '<"F4*\0>',
    },
    'D_VL_log_.._X___20260201_090507___F4___.BBL',
  ],
])('%o', (config, name) => {
  // Fields that a row leaves out keep the defaults of the new store. A craft name of blanks still
  // counts as given, hence the double underscore.
  Object.assign(useFlightControllerStore().config, config)
  expect(defaultFileName('log', 'BBL')).toBe(name)
})
