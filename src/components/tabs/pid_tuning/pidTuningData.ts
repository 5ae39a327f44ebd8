/*
 * Moves the settings of the tab between the board and the flight controller store. Loading reads
 * messages in groups, one after the other; saving encodes what the store holds and sends it. The
 * parts that only some firmware has, profile names and wing settings, depend on the same two
 * checks in both directions, so a message is written only where its counterpart is read.
 */
import type { FlightController } from '@/msp/board/flightController'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { API_VERSION_1_45, API_VERSION_1_49 } from '@/msp/board/versions'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import { MspTextType } from '@/msp/protocol/textField'
import { encode, read, sendAll } from '../shared/saveRoad'
import type { Message } from '../shared/saveRoad'

/** How the PID tuning tab and the board exchange settings. */

const { PID_PROFILE_NAME, RATE_PROFILE_NAME } = MspTextType

/** What MSP_COPY_PROFILE is to copy. */
export const CopyProfileType = { PID: 0, RATE: 1 } as const
export type CopyProfileType = (typeof CopyProfileType)[keyof typeof CopyProfileType]

export const hasProfileNames = (board: FlightController) =>
  board.isApiVersionSupported(API_VERSION_1_45)

/**
 * The version alone is not enough, as wing support is a build option. Both must be known before
 * loading starts.
 */
export const hasWingSupport = (board: FlightController) =>
  board.isApiVersionSupported(API_VERSION_1_49) && board.config.buildOptions.includes('USE_WING')

/** Firmware can be built without. */
export const hasSliders = (board: FlightController) =>
  [MspCode.MSP_SIMPLIFIED_TUNING, MspCode.MSP_VALIDATE_SIMPLIFIED_TUNING].every((code) =>
    board.tells(code),
  )

export async function loadPidTuningData(): Promise<void> {
  const board = useFlightControllerStore()
  await read([
    MspCode.MSP_PIDNAMES,
    MspCode.MSP_PID,
    MspCode.MSP_PID_ADVANCED,
    MspCode.MSP_RC_TUNING,
    MspCode.MSP_FILTER_CONFIG,
    MspCode.MSP_RC_DEADBAND,
    MspCode.MSP_MOTOR_CONFIG,
  ])
  if (hasProfileNames(board)) {
    await read([
      [MspCode.MSP2_GET_TEXT, PID_PROFILE_NAME],
      [MspCode.MSP2_GET_TEXT, RATE_PROFILE_NAME],
    ])
  }
  await read([MspCode.MSP_SIMPLIFIED_TUNING, MspCode.MSP_ADVANCED_CONFIG, MspCode.MSP_MIXER_CONFIG])
  if (hasWingSupport(board)) await read([MspCode.MSP_WING])
}

/** What tells the board the settings that are on the screen now. */
export function encodePidTuning(): Message[] {
  const board = useFlightControllerStore()
  // Some of what is loaded is never sent back from here, such as the motor, mixer and deadband
  // settings.
  return encode(
    MspCode.MSP_SET_PID,
    MspCode.MSP_SET_PID_ADVANCED,
    MspCode.MSP_SET_RC_TUNING,
    MspCode.MSP_SET_FILTER_CONFIG,
    MspCode.MSP_SET_SIMPLIFIED_TUNING,
    ...(hasProfileNames(board)
      ? ([
          [MspCode.MSP2_SET_TEXT, PID_PROFILE_NAME],
          [MspCode.MSP2_SET_TEXT, RATE_PROFILE_NAME],
        ] as const)
      : []),
    ...(hasWingSupport(board) ? [MspCode.MSP_SET_WING] : []),
  )
}

/**
 * The default is evaluated at each call, so it encodes the store as it is then. Pass messages to
 * send what was encoded earlier, whatever has been edited since.
 */
export const writePidTuningConfig = (messages = encodePidTuning()) => sendAll(messages)

export async function copyProfile(
  type: CopyProfileType,
  srcProfile: number,
  dstProfile: number,
): Promise<void> {
  // The command gets nothing but its code, so the store must hold the type and both profile
  // numbers before it is sent. Two copies at once would share this one object.
  Object.assign(useFlightControllerStore().copyProfile, { type, srcProfile, dstProfile })
  await mspHelper.command(MspCode.MSP_COPY_PROFILE)
}

/** Takes the profile that the board uses back to its defaults. */
export const resetPidProfile = () => mspHelper.command(MspCode.MSP_SET_RESET_CURR_PID)
