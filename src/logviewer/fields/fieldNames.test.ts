/*
 * Checks the display names of plain, grouped and debug fields, including the fallbacks for fields
 * and modes that have no label.
 */
import { expect, it } from 'vitest'
import type { DebugContext } from './debugFields'
import { fieldNameToFriendly } from './fieldNames'

/**
 * A defined `modeIndex` is what switches the debug labels on. The case that sets it to undefined
 * therefore keeps "debug[2]", although it names the mode BATTERY.
 */
const mode = (context: Partial<DebugContext>): DebugContext => ({
  modeIndex: 2,
  modeNameSource: 'table',
  ...context,
})

it.each<[string, string, DebugContext?]>([
  ['axisP[0]', 'PID P [roll]'],
  ['rcCommands[all]', 'Setpoints'],
  ['setpoint[1]', 'Logged Setpoint [pitch]'],
  ['motor[3]', 'Motor [4]'],
  ['GPS_velned[2]', 'Down velocity'],
  ['servo[5]', 'Servo Tail'],
  ['servo[4]', 'servo[4]'],
  ['constructor', 'constructor'],
  ['debug[2]', 'debug[2]'],
  ['debug[2]', 'debug[2]', mode({ modeIndex: undefined, modeName: 'BATTERY' })],
  ['debug[1]', 'Battery Volt', mode({ modeName: 'BATTERY' })],
  ['debug[7]', 'debug[7]', mode({ modeName: 'BATTERY' })],
  ['debug[all]', 'Debug Battery', mode({ modeName: 'BATTERY' })],
  ['debug[all]', 'Debug (BRAND_NEW)', mode({ modeName: 'BRAND_NEW' })],
  ['debug[all]', 'Debug (250)', mode({ modeIndex: 250 })],
  ['debug[1]', 'Debug [1]', mode({ modeName: 'BRAND_NEW' })],
  [
    'debug[1]',
    'Own label',
    mode({
      modeName: 'BATTERY',
      headerFields: { 1: { label: 'Own label', unit: null, scale: 1 } },
    }),
  ],
])('%s is called %s', (name, friendly, context) => {
  // Fields without a friendly name come back unchanged, even "constructor", which a lookup in a
  // plain object would have found on its prototype.
  expect(fieldNameToFriendly(name, context)).toBe(friendly)
})
