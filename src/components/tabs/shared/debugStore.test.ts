// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { connectedBoard } from '../../../../test/payloads'
import { useDebugStore } from './debugStore'

it('follows the firmware of the board', () => {
  const board = connectedBoard('')
  const debug = useDebugStore()
  // Changing `apiVersion` makes the store's computed lists run anew, so one store serves all five
  // versions.
  const seen = ['', 'unknown', '1.46.0', '1.47.0', '1.50.0'].map((version) => {
    board.config.apiVersion = version
    const { modes, enableFields } = debug
    return [modes.length, enableFields.length, enableFields.indexOf('Accelerometer')]
  })
  const [none, unknown, ...versions] = seen
  expect(none).toEqual(unknown)
  // The base list has 14 groups, Accelerometer at 8. From 1.47, Attitude goes in after Gyro and
  // Servo at the end: 16 and 9. Pitot makes it 17.
  expect(versions.map(([, ...groups]) => groups)).toEqual([
    [14, 8],
    [16, 9],
    [17, 9],
  ])
  expect(new Set(seen.map(([modes]) => modes)).size).toBe(4)
  expect(debug.enableFields.slice(-2)).toEqual(['Servo', 'Pitot'])
  expect(debug.fieldNames.CYCLETIME).toHaveProperty(['debug[1]'])
})
