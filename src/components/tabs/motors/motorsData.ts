import type { FlightController } from '@/msp/board/flightController'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { MspCode } from '@/msp/protocol/codes'
import { useBoardProfiles } from '../shared/boardProfiles'
import { read, send, sendFeatures } from '../shared/saveRoad'

/** How the motors tab and the board exchange settings. */

export async function loadMotorsData(): Promise<void> {
  const board = useFlightControllerStore()
  await read([
    MspCode.MSP_PID_ADVANCED,
    MspCode.MSP_FEATURE_CONFIG,
    MspCode.MSP_MIXER_CONFIG,
    MspCode.MSP_MOTOR_CONFIG,
  ])
  const { use_dshot_telemetry, use_esc_sensor } = board.motorConfig
  if (use_dshot_telemetry || use_esc_sensor) await read([MspCode.MSP_MOTOR_TELEMETRY])
  await read([
    MspCode.MSP_MOTOR_3D_CONFIG,
    MspCode.MSP2_MOTOR_OUTPUT_REORDERING,
    MspCode.MSP_ADVANCED_CONFIG,
    MspCode.MSP_FILTER_CONFIG,
    MspCode.MSP_ARMING_CONFIG,
  ])
}

export interface DynamicNotch {
  dyn_notch_count: number
  dyn_notch_q: number
}

/** The tab's working copy. */
export const readSettings = (board: FlightController) => ({
  features: board.features.features?.copy(),
  mixer: { ...board.mixerConfig },
  motor: { ...board.motorConfig },
  motor3d: { ...board.motor3dConfig },
  output: {
    fast_pwm_protocol: board.pidAdvancedConfig.fast_pwm_protocol,
    use_unsyncedPwm: board.pidAdvancedConfig.use_unsyncedPwm,
    motor_pwm_rate: board.pidAdvancedConfig.motor_pwm_rate,
    motorIdle: board.pidAdvancedConfig.motorIdle,
  },
  /** Only when the pilot wants it to follow the new telemetry. */
  dynamicNotch: undefined as DynamicNotch | undefined,
})
export type MotorSettings = ReturnType<typeof readSettings>

export async function sendMotorsData(settings: MotorSettings): Promise<void> {
  const board = useFlightControllerStore()
  Object.assign(board.mixerConfig, settings.mixer)
  Object.assign(board.motorConfig, settings.motor)
  Object.assign(board.motor3dConfig, settings.motor3d)
  Object.assign(board.pidAdvancedConfig, settings.output)
  if (settings.features) await sendFeatures(settings.features)
  await send(
    MspCode.MSP_SET_MIXER_CONFIG,
    MspCode.MSP_SET_MOTOR_CONFIG,
    MspCode.MSP_SET_MOTOR_3D_CONFIG,
    MspCode.MSP_SET_ADVANCED_CONFIG,
    MspCode.MSP_SET_ARMING_CONFIG,
  )
  // They go with those of the PID profile in use, which may be another one by now.
  const profiles = useBoardProfiles('pid')
  await profiles.loadWhole(() => read([MspCode.MSP_FILTER_CONFIG]))
  profiles.show()
  Object.assign(board.filterConfig, settings.dynamicNotch)
  await profiles.write(() => send(MspCode.MSP_SET_FILTER_CONFIG))
}

/** With the speed of the motors known, one narrow dynamic notch does; without it, it takes more. */
export function dynamicNotchFor(board: FlightController, knowsSpeed: boolean): DynamicNotch {
  const defaults = board.getFilterDefaults()
  return knowsSpeed
    ? { dyn_notch_count: defaults.dyn_notch_count_rpm, dyn_notch_q: defaults.dyn_notch_q_rpm }
    : { dyn_notch_count: defaults.dyn_notch_count, dyn_notch_q: defaults.dyn_notch_q }
}
