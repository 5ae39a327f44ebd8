import { bitCheck } from '@/msp/board/bits'
import type { ArmingFlag } from '@/msp/board/flightController'
import type { BoardConfig } from '@/msp/board/state'
import { API_VERSION_1_46, API_VERSION_1_47, API_VERSION_1_48 } from '@/msp/board/versions'
import { t } from '@/shell/i18n'
import { isAtLeast } from '@/shell/versions'

/** Why firmware refuses to arm. The place of each is its bit. */
// prettier-ignore
const reasonsOf = (apiVersion: string) =>
  [
    'NO_GYRO', 'FAILSAFE', 'RX_FAILSAFE', 'NOT_DISARMED', 'BOXFAILSAFE', 'RUNAWAY_TAKEOFF',
    'CRASH_DETECTED', 'THROTTLE', 'ANGLE', 'BOOT_GRACE_TIME', 'NOPREARM', 'LOAD', 'CALIBRATING', 'CLI',
    'CMS_MENU', 'BST', 'MSP', 'PARALYZE', 'GPS', 'RESC',
    isAtLeast(apiVersion, API_VERSION_1_46) ? 'DSHOT_TELEM' : 'RPMFILTER',
    'REBOOT_REQUIRED', 'DSHOT_BITBANG', 'ACC_CALIBRATION', 'MOTOR_PROTOCOL',
    ...(isAtLeast(apiVersion, API_VERSION_1_47) ? (['CRASHFLIP', 'ALTHOLD', 'POSHOLD'] as const) : []),
    ...(isAtLeast(apiVersion, API_VERSION_1_48) ? (['AUTOPILOT'] as const) : []),
  ] as const

/** Names by which pilots know a reason better. */
const familiar: Record<string, string> = {
  RX_FAILSAFE: 'RXLOSS',
  NOT_DISARMED: 'BAD_RX_RECOVERY',
}

/** One flag for each reason that the board reports, newer ones without a name among them. */
export function createArmingFlags({
  apiVersion,
  armingDisableCount,
  armingDisableFlags,
}: Pick<BoardConfig, 'apiVersion' | 'armingDisableCount' | 'armingDisableFlags'>): ArmingFlag[] {
  const reasons = reasonsOf(apiVersion)
  return Array.from({ length: armingDisableCount }, (_, bit) => {
    // In every version, the switch itself comes last.
    const reason = bit === armingDisableCount - 1 ? 'ARM_SWITCH' : reasons[bit]
    return {
      id: `initialSetupArmingDisableFlags${bit}`,
      name: reason ? (familiar[reason] ?? reason) : String(bit + 1),
      tooltip: t(`initialSetupArmingDisableFlagsTooltip${reason ?? ''}`),
      visible: bitCheck(armingDisableFlags, bit),
    }
  })
}
