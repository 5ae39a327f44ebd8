import { useFlightControllerStore } from '@/msp/board/flightController'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import { useConnectionStore } from '@/shell/connection'
import { read } from '../shared/saveRoad'
import { writeSettings } from './vtxTable'
import type { VtxSettings, VtxTable } from './vtxTable'

/** How the transmitter's settings and its table reach the tab and the board. */

/**
 * Asks for a row until that very row has come. One that took too long was asked for twice, and is then
 * answered twice: the second answer comes in place of the next row.
 */
async function readRow(code: number, number: number, cameLast: () => number): Promise<void> {
  for (let tries = 0; tries < 5; tries++) {
    await mspHelper.command(code, [number])
    if (cameLast() === number) return
  }
  throw new Error(`Row ${number} of the VTX table does not come`)
}

/** One row that is refused fails the whole: half a table must never be saved. */
export async function loadVtxConfig(before: VtxTable): Promise<VtxTable> {
  const board = useFlightControllerStore()
  if (useConnectionStore().virtualMode) {
    // It keeps one row, and the counts: 0 at first, whatever table the last board had.
    const { vtx_table_bands, vtx_table_powerlevels } = board.vtxConfig
    return {
      bandList: before.bandList.slice(0, vtx_table_bands),
      powerLevelList: before.powerLevelList.slice(0, vtx_table_powerlevels),
    }
  }
  // Refused by a board that controls no transmitter; the store then says that there is none.
  await read([MspCode.MSP_VTX_CONFIG])
  const { vtx_table_bands, vtx_table_powerlevels } = board.vtxConfig
  const table: VtxTable = { bandList: [], powerLevelList: [] }
  for (let number = 1; number <= vtx_table_bands; number++) {
    await readRow(MspCode.MSP_VTXTABLE_BAND, number, () => board.vtxTableBand.vtxtable_band_number)
    const { vtxtable_band_frequencies: frequencies, ...band } = board.vtxTableBand
    table.bandList.push({ ...band, vtxtable_band_frequencies: [...frequencies] })
  }
  for (let number = 1; number <= vtx_table_powerlevels; number++) {
    await readRow(
      MspCode.MSP_VTXTABLE_POWERLEVEL,
      number,
      () => board.vtxTablePowerLevel.vtxtable_powerlevel_number,
    )
    table.powerLevelList.push({ ...board.vtxTablePowerLevel })
  }
  return table
}

/** The counts go first, as the board empties its table with them. */
export async function sendVtxConfig(settings: VtxSettings): Promise<void> {
  const board = useFlightControllerStore()
  writeSettings(board, settings)
  const { vtx_table_bands, vtx_table_powerlevels } = board.vtxConfig
  await mspHelper.command(MspCode.MSP_SET_VTX_CONFIG)
  for (const level of settings.powerLevelList.slice(0, vtx_table_powerlevels)) {
    board.vtxTablePowerLevel = { ...level }
    await mspHelper.command(MspCode.MSP_SET_VTXTABLE_POWERLEVEL)
  }
  for (const band of settings.bandList.slice(0, vtx_table_bands)) {
    board.vtxTableBand = { ...band }
    await mspHelper.command(MspCode.MSP_SET_VTXTABLE_BAND)
  }
}
