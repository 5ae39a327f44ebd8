import { MspCode } from '@/msp/protocol/codes'
import type { FlightController } from '@/msp/board/flightController'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { MSP } from '@/msp/protocol/MSP'
import { MspTextType } from '@/msp/protocol/textField'
import { API_VERSION_1_45 } from '@/msp/board/versions'
import { send } from '../shared/saveRoad'

/** How the configuration tab and the board exchange settings. */

const { CRAFT_NAME, PILOT_NAME } = MspTextType

/** From then on the board knows its pilot, and keeps all names the same way. */
export const hasPilotName = (board: FlightController) =>
  board.isApiVersionSupported(API_VERSION_1_45)

export async function loadConfigurationData(): Promise<void> {
  const withPilot = hasPilotName(useFlightControllerStore())
  await MSP.promise(MspCode.MSP_FEATURE_CONFIG)
  await MSP.promise(MspCode.MSP_BEEPER_CONFIG)
  await MSP.promise(MspCode.MSP_ARMING_CONFIG)
  await MSP.promise(MspCode.MSP_SENSOR_CONFIG)
  if (withPilot) await send(MspCode.MSP2_GET_TEXT, CRAFT_NAME)
  else await MSP.promise(MspCode.MSP_NAME)
  await MSP.promise(MspCode.MSP_RX_CONFIG)
  if (withPilot) await send(MspCode.MSP2_GET_TEXT, PILOT_NAME)
  await MSP.promise(MspCode.MSP_ADVANCED_CONFIG)
}

export async function sendConfigurationData(): Promise<void> {
  await send(MspCode.MSP_SET_FEATURE_CONFIG)
  await send(MspCode.MSP_SET_BEEPER_CONFIG)
  await send(MspCode.MSP_SET_ARMING_CONFIG)
  if (hasPilotName(useFlightControllerStore())) {
    await send(MspCode.MSP2_SET_TEXT, CRAFT_NAME)
    await send(MspCode.MSP2_SET_TEXT, PILOT_NAME)
  } else {
    await send(MspCode.MSP_SET_NAME)
  }
  await send(MspCode.MSP_SET_RX_CONFIG)
  await send(MspCode.MSP_SET_ADVANCED_CONFIG)
}

/** The tab's working copy. Switches work on the board's own sets of features and beepers. */
export const readSettings = (board: FlightController) => ({
  pidProcessDenom: board.pidAdvancedConfig.pid_process_denom,
  fpvCamAngleDegrees: board.rxConfig.fpvCamAngleDegrees,
  craftName: hasPilotName(board) ? board.config.craftName : board.config.name,
  pilotName: board.config.pilotName,
  smallAngle: board.armingConfig.small_angle,
  gyroCalOnFirstArm: board.armingConfig.gyro_cal_on_first_arm === 1,
  autoDisarmDelay: board.armingConfig.auto_disarm_delay,
  dshotBeaconTone: board.beepers.dshotBeaconTone,
})
export type ConfigurationSettings = ReturnType<typeof readSettings>

export function writeSettings(board: FlightController, settings: ConfigurationSettings): void {
  board.pidAdvancedConfig.pid_process_denom = settings.pidProcessDenom
  board.rxConfig.fpvCamAngleDegrees = settings.fpvCamAngleDegrees
  board.config[hasPilotName(board) ? 'craftName' : 'name'] = settings.craftName
  board.config.pilotName = settings.pilotName
  board.armingConfig.small_angle = settings.smallAngle
  board.armingConfig.gyro_cal_on_first_arm = settings.gyroCalOnFirstArm ? 1 : 0
  board.armingConfig.auto_disarm_delay = settings.autoDisarmDelay
  board.beepers.dshotBeaconTone = settings.dshotBeaconTone
}
