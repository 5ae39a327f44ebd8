/*
 * Describes the number fields of the motor settings as plain data: which setting each one holds,
 * its label and its range, with unit, step or help where one is given. What suits any board is a
 * constant; what depends on the firmware comes from a function that takes the API version or the
 * board's config and leaves out fields that do not apply. No value is read, checked or sent here.
 */
import { hasBuildOption } from '@/msp/board/boardParts'
import type { BoardConfig } from '@/msp/board/state'
import { API_VERSION_1_47, API_VERSION_1_49 } from '@/msp/board/versions'
import { isAtLeast } from '@/shell/versions'
import type { NumberSetting } from '../shared/numberSetting'

/** The numbers of the motors tab. */

export const pwmRate: NumberSetting<'motor_pwm_rate'> = {
  field: 'motor_pwm_rate',
  label: 'configurationUnsyncedPWMFreq',
  unit: 'Hz',
  step: 100,
  range: [200, 32000],
}

export const motorPoles: NumberSetting<'motor_poles'> = {
  field: 'motor_poles',
  label: 'configurationMotorPolesLong',
  help: 'configurationMotorPolesHelp',
  range: [4, 255],
}

export const idle: NumberSetting<'motorIdle'> = {
  field: 'motorIdle',
  label: 'configurationMotorIdle',
  help: 'configurationMotorIdleHelp',
  unit: '%',
  step: 0.1,
  range: [0, 20],
}

type ThrottleEnd = 'mincommand' | 'minthrottle' | 'maxthrottle'

export function throttleEnds(apiVersion: string): NumberSetting<ThrottleEnd>[] {
  const all: NumberSetting<ThrottleEnd>[] = [
    {
      field: 'mincommand',
      label: 'configurationThrottleMinimumCommand',
      help: 'configurationThrottleMinimumCommandHelp',
      range: [0, 2000],
    },
    {
      field: 'minthrottle',
      label: 'configurationThrottleMinimum',
      help: 'configurationThrottleMinimumHelp',
      range: [0, 2000],
    },
    { field: 'maxthrottle', label: 'configurationThrottleMaximum', range: [0, 2000] },
  ]
  // Newer boards work it out from the idle.
  const isKept = !isAtLeast(apiVersion, API_VERSION_1_47)
  // On API 1.46 all three are returned; from 1.47 on, only `mincommand` and `maxthrottle`, still
  // in that order.
  return all.filter(({ field }) => isKept || field !== 'minthrottle')
}

/** Only aeroplanes are set up by it. */
export function motorSpeedConstant(config: BoardConfig): NumberSetting<'motor_kv'>[] {
  // Both must hold: the version alone does not tell whether the firmware was built with
  // `USE_WING`.
  const isKnown =
    isAtLeast(config.apiVersion, API_VERSION_1_49) && hasBuildOption(config, 'USE_WING')
  // An empty list stands for a board without the setting, so the result can be looped over without
  // a check.
  return isKnown ? [{ field: 'motor_kv', label: 'configurationMotorKv', range: [1, 40000] }] : []
}

export const reversible: NumberSetting<'deadband3d_low' | 'deadband3d_high' | 'neutral'>[] = [
  { field: 'deadband3d_low', label: 'configuration3dDeadbandLow', range: [1250, 1600] },
  { field: 'deadband3d_high', label: 'configuration3dDeadbandHigh', range: [1400, 1750] },
  { field: 'neutral', label: 'configuration3dNeutral', range: [1400, 1600] },
]
