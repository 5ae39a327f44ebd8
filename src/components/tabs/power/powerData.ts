/*
 * Loads the meters and the battery's settings into the store, hands out copies for editing, and
 * writes them back to be sent. A save has an order: `changedScales` compares with the store, so it
 * must run before `writeSettings`, and `sendPowerData` takes no settings, so it must run after.
 */
import { MspCode } from '@/msp/protocol/codes'
import type { FlightController } from '@/msp/board/flightController'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { MspTextType } from '@/msp/protocol/textField'
import { API_VERSION_1_48 } from '@/msp/board/versions'
import { read, send } from '../shared/saveRoad'

/** How the power tab and the board exchange settings. */

export const hasBatteryProfiles = (board: FlightController) =>
  board.isApiVersionSupported(API_VERSION_1_48) && board.config.numberOfBatteryProfiles > 0

/** How the board measures now. The store may have something else, after a save that failed. */
export const readMeters = () =>
  read([
    MspCode.MSP_CURRENT_METER_CONFIG,
    MspCode.MSP_VOLTAGE_METER_CONFIG,
    MspCode.MSP_BATTERY_STATE,
    MspCode.MSP_BATTERY_CONFIG,
  ])

export async function loadPowerData(): Promise<void> {
  await read([MspCode.MSP_VOLTAGE_METERS, MspCode.MSP_CURRENT_METERS])
  await readMeters()
  // Only boards with battery profiles are asked for a profile's name; the answer depends on what
  // the store already knows of the board.
  if (hasBatteryProfiles(useFlightControllerStore())) {
    await read([[MspCode.MSP2_GET_TEXT, MspTextType.BATTERY_PROFILE_NAME]])
  }
}

const profileName = [MspCode.MSP2_SET_TEXT, MspTextType.BATTERY_PROFILE_NAME] as const

export const sendPowerData = () =>
  send(
    MspCode.MSP_SET_BATTERY_CONFIG,
    ...(hasBatteryProfiles(useFlightControllerStore()) ? [profileName] : []),
    MspCode.MSP_SET_VOLTAGE_METER_CONFIG,
    MspCode.MSP_SET_CURRENT_METER_CONFIG,
  )

/**
 * One level deep, which is enough for meters that hold plain values. Without it, typing in the tab
 * would change the store at once.
 */
const copies = <T extends object>(list: readonly T[]): T[] => list.map((entry) => ({ ...entry }))

/** The tab's working copy. */
export const readSettings = (board: FlightController) => ({
  profileName: board.config.batteryProfileNames[board.config.batteryProfile] ?? '',
  battery: { ...board.batteryConfig },
  voltageMeters: copies(board.voltageMeterConfigs),
  currentMeters: copies(board.currentMeterConfigs),
})
export type PowerSettings = ReturnType<typeof readSettings>

export function writeSettings(board: FlightController, settings: PowerSettings): void {
  board.config.batteryProfileNames[board.config.batteryProfile] = settings.profileName
  Object.assign(board.batteryConfig, settings.battery)
  // Copied again, so that later edits in the tab stay out of the store until the next save.
  board.voltageMeterConfigs = copies(settings.voltageMeters)
  board.currentMeterConfigs = copies(settings.currentMeters)
}

/**
 * Gives the new value, not the old one: 110 changed to 111 yields 111. Meters are compared by
 * position, one without a counterpart counts as changed, and without a change the result is
 * undefined.
 */
const firstChange = <Field extends string>(
  field: Field,
  before: Record<Field, number>[],
  after: Record<Field, number>[],
) => after.find((meter, i) => meter[field] !== before[i]?.[field])?.[field]

/** What the usage statistics want to know of a save. */
export const changedScales = (board: FlightController, settings: PowerSettings) => ({
  PowerVBatUpdated: firstChange('vbatscale', board.voltageMeterConfigs, settings.voltageMeters),
  PowerAmperageUpdated: firstChange('scale', board.currentMeterConfigs, settings.currentMeters),
})
