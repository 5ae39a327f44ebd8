import { MspCode } from '@/msp/protocol/codes'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { read, sendFeatures } from '../shared/saveRoad'
import { followPorts, writeRow } from './portRows'
import type { PortRow } from './portRows'

/** How the ports table and the board exchange settings. */

export async function loadPorts(): Promise<void> {
  await read([MspCode.MSP_VTX_CONFIG])
  // Saving the ports writes all features anew, also those that have nothing to do with ports.
  await mspHelper.command(MspCode.MSP_FEATURE_CONFIG)
  await mspHelper.loadSerialConfig()
}

export async function sendPorts(rows: readonly PortRow[]): Promise<void> {
  const board = useFlightControllerStore()
  const wanted = board.features.features?.copy()
  if (!wanted) throw new Error('Feature config is not loaded')
  board.serialConfig.ports = rows.map(writeRow)
  followPorts(wanted, board.serialConfig.ports)
  await mspHelper.command(MspCode.MSP2_COMMON_SET_SERIAL_CONFIG)
  await sendFeatures(wanted)
}
