import type { BoardState } from '@/msp/board/state'
import { VtxDeviceType } from '@/msp/messages/vtxDeviceStatus'
import { i18n, t } from '@/shell/i18n'

/** The settings of the video transmitter as the tab edits them, and what the pilot reads of them. */

export type VtxBand = BoardState['vtxTableBand']
export type VtxPowerLevel = BoardState['vtxTablePowerLevel']

/** The rows beyond the counts of `vtxConfig` are hidden, and come back when a count is raised. */
export interface VtxTable {
  bandList: VtxBand[]
  powerLevelList: VtxPowerLevel[]
}
export interface VtxSettings extends VtxTable {
  vtxConfig: BoardState['vtxConfig']
  /** The pilot enters a frequency instead of choosing a band and a channel. */
  frequencyMode: boolean
}

// What the firmware has room for.
export const MAX_BAND_VALUES = 8
export const MAX_BAND_CHANNELS_VALUES = 8
export const MAX_POWERLEVEL_VALUES = 8

/** The working copy: the table does not fit into the store, which holds one row at a time. */
export function readSettings(board: BoardState, table: VtxTable): VtxSettings {
  const vtxConfig = { ...board.vtxConfig }
  const frequencyMode = vtxConfig.vtx_band === 0 && vtxConfig.vtx_frequency > 0
  return { vtxConfig, frequencyMode, ...structuredClone(table) }
}

/** The board goes by the frequency when there is one, and else by band and channel. */
export function writeSettings(board: BoardState, { vtxConfig, frequencyMode }: VtxSettings): void {
  const unused = frequencyMode ? { vtx_band: 0, vtx_channel: 0 } : { vtx_frequency: 0 }
  board.vtxConfig = { ...vtxConfig, ...unused, vtx_table_clear: true }
}

/** What can be seen of the settings, and so counts as an edit. */
export function shownSettings({ vtxConfig, frequencyMode, bandList, powerLevelList }: VtxSettings) {
  const { vtx_table_bands, vtx_table_channels, vtx_table_powerlevels } = vtxConfig
  return {
    vtxConfig,
    frequencyMode,
    bandList: bandList.slice(0, vtx_table_bands).map((band) => ({
      ...band,
      vtxtable_band_frequencies: band.vtxtable_band_frequencies.slice(0, vtx_table_channels),
    })),
    powerLevelList: powerLevelList.slice(0, vtx_table_powerlevels),
  }
}

/** Gives every row and channel within the counts its place, after a count has changed. */
export function fillTable({ vtxConfig, bandList, powerLevelList }: VtxSettings): void {
  while (bandList.length < vtxConfig.vtx_table_bands) {
    bandList.push({
      vtxtable_band_number: bandList.length + 1,
      vtxtable_band_name: '',
      vtxtable_band_letter: '',
      vtxtable_band_is_factory_band: false,
      vtxtable_band_frequencies: [],
    })
  }
  for (const band of bandList.slice(0, vtxConfig.vtx_table_bands)) {
    padFrequencies(band, vtxConfig.vtx_table_channels)
  }
  while (powerLevelList.length < vtxConfig.vtx_table_powerlevels) {
    powerLevelList.push({
      vtxtable_powerlevel_number: powerLevelList.length + 1,
      vtxtable_powerlevel_value: 0,
      vtxtable_powerlevel_label: '',
    })
  }
}

function padFrequencies({ vtxtable_band_frequencies: frequencies }: VtxBand, channels: number) {
  while (frequencies.length < channels) frequencies.push(0)
}

/** Bands from a file may have fewer frequencies than the table has channels. */
export function setFrequency(band: VtxBand, channel: number, frequency: number): void {
  padFrequencies(band, channel)
  band.vtxtable_band_frequencies[channel] = frequency
}

/** As the firmware shows names. The few letters whose capital takes more than a byte stay small. */
export const upperCase = (text: string): string =>
  [...text]
    .map((character) => {
      const capital = character.toUpperCase()
      return capital.length === 1 && capital <= 'ÿ' ? capital : character
    })
    .join('')

export const isVtxSupported = ({ vtx_type }: VtxSettings['vtxConfig']) =>
  vtx_type !== VtxDeviceType.VTXDEV_UNSUPPORTED && vtx_type !== VtxDeviceType.VTXDEV_UNKNOWN

export const hasFactoryBandSupport = ({ vtx_type }: VtxSettings['vtxConfig']) =>
  vtx_type === VtxDeviceType.VTXDEV_SMARTAUDIO

export const isTableIncomplete = (config: VtxSettings['vtxConfig']) =>
  config.vtx_table_available &&
  !(config.vtx_table_bands && config.vtx_table_channels && config.vtx_table_powerlevels)

const numbersTo = (last: number) => Array.from({ length: last }, (_, i) => i + 1)

export function bandOptions({ vtxConfig, bandList }: VtxSettings) {
  const names = vtxConfig.vtx_table_available
    ? bandList.slice(0, vtxConfig.vtx_table_bands).map((band) => band.vtxtable_band_name)
    : Array<string>(MAX_BAND_VALUES).fill('')
  const bands = names.map((name, i) => ({
    value: i + 1,
    label: name.trim() ? name : t('vtxBand_X', { bandName: i + 1 }),
  }))
  bands.sort((a, b) => a.label.localeCompare(b.label))
  return [{ value: 0, label: t('vtxBand_0') }, ...bands]
}

export function channelOptions({ vtxConfig, bandList }: VtxSettings) {
  const frequencies = bandList[vtxConfig.vtx_band - 1]?.vtxtable_band_frequencies ?? []
  const channels = vtxConfig.vtx_table_available
    ? numbersTo(frequencies.length).filter((channel) => Number(frequencies[channel - 1]) > 0)
    : numbersTo(MAX_BAND_CHANNELS_VALUES)
  return [
    { value: 0, label: t('vtxChannel_0') },
    ...channels.map((value) => ({ value, label: t('vtxChannel_X', { channelName: value }) })),
  ]
}

/** The levels that transmitters have when there is no table to tell. */
const levelsByType: Record<number, number[]> = {
  [VtxDeviceType.VTXDEV_UNSUPPORTED]: [],
  [VtxDeviceType.VTXDEV_RTC6705]: numbersTo(3),
  [VtxDeviceType.VTXDEV_SMARTAUDIO]: numbersTo(4),
  [VtxDeviceType.VTXDEV_TRAMP]: numbersTo(5),
  [VtxDeviceType.VTXDEV_MSP]: numbersTo(5),
}

export function powerOptions({ vtxConfig, powerLevelList }: VtxSettings) {
  const option = (value: number, name = '') => {
    if (value === 0) return { value, label: t('vtxPower_0') }
    return { value, label: name.trim() ? name : t('vtxPower_X', { powerLevel: value }) }
  }
  if (!vtxConfig.vtx_table_available) {
    const levels = levelsByType[vtxConfig.vtx_type] ?? [0, ...numbersTo(7)]
    return levels.map((value) => option(value))
  }
  const levels = powerLevelList.slice(0, vtxConfig.vtx_table_powerlevels)
  return [option(0), ...levels.map((level, i) => option(i + 1, level.vtxtable_powerlevel_label))]
}

export const lowPowerOptions = () => [
  { value: 0, label: t('vtxLowPowerDisarmOption_0') },
  { value: 1, label: t('vtxLowPowerDisarmOption_1') },
  { value: 2, label: t('vtxLowPowerDisarmOption_2') },
]

export function bandDescription({ vtxConfig, bandList }: VtxSettings): string {
  const { vtx_band, vtx_table_available } = vtxConfig
  if (vtx_band === 0) return t('vtxBand_0')
  const name = vtx_table_available && bandList[vtx_band - 1]?.vtxtable_band_name.trim()
  return name || String(vtx_band)
}

export function powerDescription({ vtxConfig, powerLevelList }: VtxSettings): string {
  const { vtx_power, vtx_table_available } = vtxConfig
  if (vtx_power === 0) return t('vtxPower_0')
  const level = vtx_table_available && powerLevelList[vtx_power - 1]
  if (!level) return t('vtxPower_X', { powerLevel: vtx_power })
  return level.vtxtable_powerlevel_label.trim() || String(vtx_power)
}

/** What the transmitter is, and for SmartAudio of which version. */
export function vtxTypeString({ vtxConfig, vtxDeviceStatus }: BoardState): string {
  const key = `vtxType_${vtxConfig.vtx_type}`
  const type = i18n.existsMessage(key) ? t(key) : t('vtxType_255')
  const version = hasFactoryBandSupport(vtxConfig) && vtxDeviceStatus?.smartAudioVersion
  return version ? `${type} ${version}` : type
}
