import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { send } from '../shared/saveRoad'

/** What the failsafe tab asks of the board, and what it tells it. */

export async function loadFailsafeData(): Promise<void> {
  for (const code of [
    MspCode.MSP_RX_CONFIG,
    MspCode.MSP_FAILSAFE_CONFIG,
    MspCode.MSP_GPS_RESCUE,
    MspCode.MSP_RXFAIL_CONFIG,
    MspCode.MSP_FEATURE_CONFIG,
    MspCode.MSP_BOXNAMES,
    MspCode.MSP_BOXIDS,
    MspCode.MSP_RC,
    MspCode.MSP_RSSI_CONFIG,
    MspCode.MSP_MODE_RANGES,
  ]) {
    await MSP.promise(code)
  }
}

export async function sendFailsafeData(): Promise<void> {
  await send(MspCode.MSP_SET_RX_CONFIG)
  await send(MspCode.MSP_SET_FAILSAFE_CONFIG)
  await mspHelper.sendRxFailConfig()
  await send(MspCode.MSP_SET_FEATURE_CONFIG)
  await send(MspCode.MSP_SET_GPS_RESCUE)
}
