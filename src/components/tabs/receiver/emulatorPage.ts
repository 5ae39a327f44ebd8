import type { i18n } from '@/shell/i18n'

/** The window of the Radio Emulator, with what the main window hands to it. */
export interface EmulatorPage extends Window {
  /** Gives false when there is no board to send to any more. */
  setRawRx?: (channels: readonly number[]) => boolean
  i18n?: typeof i18n.translations
}

export const emulatedSticks = {
  Roll: 1500,
  Pitch: 1500,
  Throttle: 1000,
  Yaw: 1500,
  Aux1: 1000,
  Aux2: 1000,
  Aux3: 1000,
  Aux4: 1000,
}
export type EmulatedChannel = keyof typeof emulatedSticks

/** The order in which the board takes them. */
export const channelOrder = Object.keys(emulatedSticks) as EmulatedChannel[]

/** From a place between 0 and 1 to microseconds, and back. */
export const channelAt = (place: number) =>
  Math.round(Math.min(Math.max(place, 0), 1) * 1000 + 1000)
export const placeOf = (channel: number) => (channel - 1000) / 1000
