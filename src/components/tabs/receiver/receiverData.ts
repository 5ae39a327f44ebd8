/*
 * Loads the receiver settings from the board, gives the tab a working copy and sends that copy
 * back. Loading fills the board's store, readSettings copies from it, and saving writes the edited
 * copy into the store before the messages go out. The binding phrase is not among the board's
 * data: it is looked up by the UID that the board holds, so the phrases have to be read before the
 * copy is made.
 */
import type { FlightController } from '@/msp/board/flightController'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { API_VERSION_1_45, API_VERSION_1_47 } from '@/msp/board/versions'
import { MspCode } from '@/msp/protocol/codes'
import { read, send } from '../shared/saveRoad'
import { phraseOfUid, readPhrases, rememberPhrase, uidOfPhrase } from './bindingPhrase'
import { channelMapText, readChannelMap } from './channelMap'

/** How the receiver tab and the board exchange settings. */

export async function loadReceiverData(): Promise<void> {
  // Fixes the set of known phrases for this load, so that writeSettings later compares with the
  // same phrase that readSettings put into the copy.
  readPhrases()
  await read([
    MspCode.MSP_FEATURE_CONFIG,
    MspCode.MSP_RC,
    MspCode.MSP_MODE_RANGES,
    MspCode.MSP_MODE_RANGES_EXTRA,
    MspCode.MSP_RSSI_CONFIG,
    MspCode.MSP_RC_TUNING,
    MspCode.MSP_RX_MAP,
    MspCode.MSP_RC_DEADBAND,
    MspCode.MSP_RX_CONFIG,
    MspCode.MSP_MIXER_CONFIG,
    MspCode.MSP_MOTOR_CONFIG,
  ])
}

/** The throttle is smoothed by itself since then, and the feedforward no longer. */
export const smoothsThrottle = (board: FlightController) =>
  board.isApiVersionSupported(API_VERSION_1_47)

/** The tab's working copy. */
export const readSettings = ({
  features,
  rcMap,
  rssiConfig,
  rcDeadbandConfig,
  rxConfig,
}: FlightController) => ({
  features: features.features?.copy(),
  channelMap: channelMapText(rcMap),
  rssiChannel: rssiConfig.channel,
  deadbands: {
    deadband: rcDeadbandConfig.deadband,
    yaw_deadband: rcDeadbandConfig.yaw_deadband,
    deadband3d_throttle: rcDeadbandConfig.deadband3d_throttle,
  },
  rx: {
    serialrx_provider: rxConfig.serialrx_provider,
    rxSpiProtocol: rxConfig.rxSpiProtocol,
    elrsModelId: rxConfig.elrsModelId,
    stick_min: rxConfig.stick_min,
    stick_center: rxConfig.stick_center,
    stick_max: rxConfig.stick_max,
    rcSmoothing: rxConfig.rcSmoothing,
    rcSmoothingSetpointCutoff: rxConfig.rcSmoothingSetpointCutoff,
    rcSmoothingThrottleCutoff: rxConfig.rcSmoothingThrottleCutoff,
    rcSmoothingFeedforwardCutoff: rxConfig.rcSmoothingFeedforwardCutoff,
    rcSmoothingAutoFactor: rxConfig.rcSmoothingAutoFactor,
    rcSmoothingAutoFactorThrottle: rxConfig.rcSmoothingAutoFactorThrottle,
  },
  /** For which the pilot sets the cutoff himself. For the others the board holds a 0. */
  manual: {
    setpoint: rxConfig.rcSmoothingSetpointCutoff !== 0,
    throttle: rxConfig.rcSmoothingThrottleCutoff !== 0,
    feedforward: rxConfig.rcSmoothingFeedforwardCutoff !== 0,
  },
  /** Until the pilot types another one, the receiver stays bound to whatever it is. */
  phrase: phraseOfUid(rxConfig.elrsUid),
})
/**
 * Derived, so a field added to the copy is part of the type at once; within rx or deadbands it is
 * also written back.
 */
export type ReceiverSettings = ReturnType<typeof readSettings>

/**
 * The place of EXPRESSLRS in spiProtocols, counted from 0.
 */
const expressLrs = 19

/**
 * Judged by the working copy, so a protocol counts as soon as it is chosen, before any save.
 * Without features the answer is no.
 */
export const isExpressLrs = (board: FlightController, { features, rx }: ReceiverSettings) =>
  board.isApiVersionSupported(API_VERSION_1_45) &&
  rx.rxSpiProtocol === expressLrs &&
  (features?.isEnabled('RX_SPI') ?? false)

export function writeSettings(board: FlightController, settings: ReceiverSettings): void {
  const { rx, manual, phrase } = settings
  const map = readChannelMap(settings.channelMap)
  // An invalid text leaves the map alone. Entries after the eighth have no letter and keep their
  // channel. A channel of 0 is valid, hence ?? and not ||.
  if (map) board.rcMap = board.rcMap.map((channel, i) => map[i] ?? channel)
  board.rssiConfig.channel = settings.rssiChannel
  Object.assign(board.rcDeadbandConfig, settings.deadbands)
  // Copies all cutoffs as typed; the zeros must come after it, or the copy would bring the typed
  // numbers back.
  Object.assign(board.rxConfig, rx)
  if (!manual.setpoint) board.rxConfig.rcSmoothingSetpointCutoff = 0
  if (smoothsThrottle(board)) {
    if (!manual.throttle) board.rxConfig.rcSmoothingThrottleCutoff = 0
  } else if (!manual.feedforward) {
    board.rxConfig.rcSmoothingFeedforwardCutoff = 0
  }
  // If the board's UID has no known phrase, both sides are empty and an untouched field keeps the
  // receiver bound. If the phrase was known and is now cleared, they differ, and uidOfPhrase gives
  // six zeros.
  if (isExpressLrs(board, settings) && phrase !== phraseOfUid(board.rxConfig.elrsUid)) {
    board.rxConfig.elrsUid = uidOfPhrase(phrase)
    rememberPhrase(phrase)
  }
}

export async function sendReceiverSettings(settings: ReceiverSettings): Promise<void> {
  // Has to come first: send is given only the codes, so the values must already be in the store.
  writeSettings(useFlightControllerStore(), settings)
  await send(
    MspCode.MSP_SET_RX_MAP,
    MspCode.MSP_SET_RSSI_CONFIG,
    MspCode.MSP_SET_RC_DEADBAND,
    MspCode.MSP_SET_RX_CONFIG,
  )
}
