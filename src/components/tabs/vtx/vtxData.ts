import { useFlightControllerStore } from '@/msp/board/flightController'
import { MspCode } from '@/msp/protocol/codes'
import { command, read } from '../shared/saveRoad'
import { writeSettings } from './vtxTable'
import type { VtxSettings, VtxTable } from './vtxTable'

/** How the transmitter's settings and its table reach the tab and the board. */

/** The rows come one by one. One that is refused fails the whole: half a table must never be saved. */
export async function loadVtxConfig(): Promise<VtxTable> {
  const board = useFlightControllerStore()
  // Refused by a board that controls no transmitter; the store then says that there is none.
  await read([MspCode.MSP_VTX_CONFIG])
  const { vtx_table_bands, vtx_table_powerlevels } = board.vtxConfig
  const table: VtxTable = { bandList: [], powerLevelList: [] }
  for (let number = 1; number <= vtx_table_bands; number++) {
    await command(MspCode.MSP_VTXTABLE_BAND, [number])
    const { vtxtable_band_frequencies: frequencies, ...band } = board.vtxTableBand
    table.bandList.push({ ...band, vtxtable_band_frequencies: [...frequencies] })
  }
  for (let number = 1; number <= vtx_table_powerlevels; number++) {
    await command(MspCode.MSP_VTXTABLE_POWERLEVEL, [number])
    table.powerLevelList.push({ ...board.vtxTablePowerLevel })
  }
  return table
}

/** The counts go first, as the board empties its table with them. */
export async function sendVtxConfig(settings: VtxSettings): Promise<void> {
  const board = useFlightControllerStore()
  writeSettings(board, settings)
  const { vtx_table_bands, vtx_table_powerlevels } = board.vtxConfig
  await command(MspCode.MSP_SET_VTX_CONFIG)
  for (const level of settings.powerLevelList.slice(0, vtx_table_powerlevels)) {
    board.vtxTablePowerLevel = { ...level }
    await command(MspCode.MSP_SET_VTXTABLE_POWERLEVEL)
  }
  for (const band of settings.bandList.slice(0, vtx_table_bands)) {
    board.vtxTableBand = { ...band }
    await command(MspCode.MSP_SET_VTXTABLE_BAND)
  }
}
