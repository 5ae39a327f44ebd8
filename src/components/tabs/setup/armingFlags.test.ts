/*
 * Checks how the bits a board reports become flags with a name, a tooltip and a visible mark. The
 * first table looks at the end of the list, where API versions differ and the last place belongs
 * to the switch. The second test sets two bits and follows them through to the text.
 */
import { expect, it } from 'vitest'
import { i18n } from '@/shell/i18n'
import { createArmingFlags } from './armingFlags'

i18n.addResources({
  initialSetupArmingDisableFlagsTooltip: 'Look it up',
  initialSetupArmingDisableFlagsTooltipRX_FAILSAFE: 'No signal',
})

it.each([
  [
    '1.45.0',
    26,
    'RPMFILTER REBOOT_REQUIRED DSHOT_BITBANG ACC_CALIBRATION MOTOR_PROTOCOL ARM_SWITCH',
  ],
  ['1.46.0', 22, 'DSHOT_TELEM ARM_SWITCH'],
  ['1.47.0', 30, 'MOTOR_PROTOCOL CRASHFLIP ALTHOLD POSHOLD 29 ARM_SWITCH'],
  ['1.48.0', 30, 'MOTOR_PROTOCOL CRASHFLIP ALTHOLD POSHOLD AUTOPILOT ARM_SWITCH'],
  ['1.48.0', 0, ''],
])('names what API %s with %i reasons reports last', (apiVersion, armingDisableCount, last) => {
  // With API 1.46 and 22 reasons, bit 21 would be REBOOT_REQUIRED by its place, but as the last
  // one it must read ARM_SWITCH.
  const flags = createArmingFlags({ apiVersion, armingDisableCount, armingDisableFlags: 0 })
  expect(flags).toHaveLength(armingDisableCount)
  // An empty string still splits into one empty name, so the row without flags slices an empty
  // list and joins to an empty string again.
  const names = last.split(' ')
  expect(
    flags
      .slice(-names.length)
      .map(({ name }) => name)
      .join(' '),
  ).toBe(last)
})

it('shows those that hold, and explains them', () => {
  // The mask sets bits 2 and 30. Bit 30 lies past the named reasons, so it shows its number
  // counted from one, 31, and the general tooltip.
  const flags = createArmingFlags({
    apiVersion: '1.47.0',
    armingDisableCount: 32,
    armingDisableFlags: 0x40000004,
  })
  expect(flags.filter(({ visible }) => visible)).toEqual([
    {
      id: 'initialSetupArmingDisableFlags2',
      name: 'RXLOSS',
      tooltip: 'No signal',
      visible: true,
    },
    { id: 'initialSetupArmingDisableFlags30', name: '31', tooltip: 'Look it up', visible: true },
  ])
})
