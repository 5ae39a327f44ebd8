/*
 * Carries the configuration settings from the board to the tab and back, with the flight
 * controller store in between. Loading asks the board for its messages, readSettings then takes a
 * copy out of the store for the tab to edit, and sending writes that copy into the store before
 * the messages go out. Loading has to be finished before the copy is taken. Reading, copying and
 * writing all choose the craft's name by hasPilotName, so the three must stay in step.
 */
import { MspCode } from '@/msp/protocol/codes'
import type { FlightController } from '@/msp/board/flightController'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { MspTextType } from '@/msp/protocol/textField'
import { API_VERSION_1_45 } from '@/msp/board/versions'
import { read, send, sendFeatures } from '../shared/saveRoad'

/** How the configuration tab and the board exchange settings. */

const { CRAFT_NAME, PILOT_NAME } = MspTextType

/** From then on the board knows its pilot, and keeps all names the same way. */
export const hasPilotName = (board: FlightController) =>
  board.isApiVersionSupported(API_VERSION_1_45)

/** The names that the board keeps. */
export const keptNames = (board: FlightController) => ({
  craft: hasPilotName(board)
    ? board.tells(MspCode.MSP2_GET_TEXT, CRAFT_NAME)
    : board.tells(MspCode.MSP_NAME),
  pilot: hasPilotName(board) && board.tells(MspCode.MSP2_GET_TEXT, PILOT_NAME),
})

export async function loadConfigurationData(): Promise<void> {
  // Asked once, so that both names are read in the same way.
  const withPilot = hasPilotName(useFlightControllerStore())
  await read([
    MspCode.MSP_FEATURE_CONFIG,
    MspCode.MSP_BEEPER_CONFIG,
    MspCode.MSP_ARMING_CONFIG,
    MspCode.MSP_SENSOR_CONFIG,
  ])
  // A message that needs an argument is a pair within the list. The choice gives either such a
  // pair or a bare code, whereas the pilot's name below needs both brackets written out.
  await read([withPilot ? [MspCode.MSP2_GET_TEXT, CRAFT_NAME] : MspCode.MSP_NAME])
  await read([MspCode.MSP_RX_CONFIG])
  if (withPilot) await read([[MspCode.MSP2_GET_TEXT, PILOT_NAME]])
  await read([MspCode.MSP_ADVANCED_CONFIG])
}

/** The tab's working copy. */
export const readSettings = (board: FlightController) => ({
  features: board.features.features?.copy(),
  beepers: board.beepers.beepers?.copy(),
  dshotBeaconConditions: board.beepers.dshotBeaconConditions?.copy(),
  pidProcessDenom: board.pidAdvancedConfig.pid_process_denom,
  fpvCamAngleDegrees: board.rxConfig.fpvCamAngleDegrees,
  craftName: hasPilotName(board) ? board.config.craftName : board.config.name,
  pilotName: board.config.pilotName,
  smallAngle: board.armingConfig.small_angle,
  gyroCalOnFirstArm: board.armingConfig.gyro_cal_on_first_arm,
  autoDisarmDelay: board.armingConfig.auto_disarm_delay,
  dshotBeaconTone: board.beepers.dshotBeaconTone,
})
/**
 * Follows readSettings by itself, but writeSettings does not: a new field must be added there by
 * hand, or the edit never reaches the store.
 */
export type ConfigurationSettings = ReturnType<typeof readSettings>

/**
 * Leaves out the features, which sendConfigurationData hands over separately.
 */
function writeSettings(board: FlightController, settings: ConfigurationSettings): void {
  // Copied again, so that later edits in the tab do not change the store. A set that the board
  // never gave is undefined in the copy and goes back as null.
  board.beepers.beepers = settings.beepers?.copy() ?? null
  board.beepers.dshotBeaconConditions = settings.dshotBeaconConditions?.copy() ?? null
  board.pidAdvancedConfig.pid_process_denom = settings.pidProcessDenom
  board.rxConfig.fpvCamAngleDegrees = settings.fpvCamAngleDegrees
  // The same choice as in readSettings; the other of the two fields keeps what it had.
  board.config[hasPilotName(board) ? 'craftName' : 'name'] = settings.craftName
  // Written for an older board too, though no message below then carries it.
  board.config.pilotName = settings.pilotName
  board.armingConfig.small_angle = settings.smallAngle
  board.armingConfig.gyro_cal_on_first_arm = settings.gyroCalOnFirstArm
  board.armingConfig.auto_disarm_delay = settings.autoDisarmDelay
  board.beepers.dshotBeaconTone = settings.dshotBeaconTone
}

/**
 * If a step fails, the later ones are not sent and the caller gets the error, while the store
 * already holds the new settings.
 */
export async function sendConfigurationData(settings: ConfigurationSettings): Promise<void> {
  const board = useFlightControllerStore()
  // Must come first: the calls to send name only message codes, not values.
  writeSettings(board, settings)
  if (settings.features) await sendFeatures(settings.features)
  // From API 1.45 on, the names go as two text messages that differ only in their type; before
  // that, a single message takes the craft's name.
  await send(
    MspCode.MSP_SET_BEEPER_CONFIG,
    MspCode.MSP_SET_ARMING_CONFIG,
    ...(hasPilotName(board)
      ? ([
          [MspCode.MSP2_SET_TEXT, CRAFT_NAME],
          [MspCode.MSP2_SET_TEXT, PILOT_NAME],
        ] as const)
      : [MspCode.MSP_SET_NAME]),
    MspCode.MSP_SET_RX_CONFIG,
    MspCode.MSP_SET_ADVANCED_CONFIG,
  )
}
