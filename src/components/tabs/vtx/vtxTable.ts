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
  /** It began with the usual frequency, as the transmitter had none. */
  hadNoFrequency?: boolean
}

/** The middle of the usual band. */
const usualFrequency = 5800

// What the firmware has room for.
export const MAX_BAND_VALUES = 8
export const MAX_BAND_CHANNELS_VALUES = 8
export const MAX_POWERLEVEL_VALUES = 8

/** The working copy: the table does not fit into the store, which holds one row at a time. */
export function readSettings(board: BoardState, table: VtxTable): VtxSettings {
  const vtxConfig = { ...board.vtxConfig }
  const frequencyMode = vtxConfig.vtx_band === 0 && vtxConfig.vtx_frequency > 0
  // The table tells that of the chosen channel, also after the pilot has edited it.
  if (!frequencyMode && vtxConfig.vtx_table_available) vtxConfig.vtx_frequency = 0
  return { vtxConfig, frequencyMode, ...structuredClone(table) }
}

interface Channel {
  vtx_band: number
  vtx_channel: number
}

/** Every channel that the table has a frequency for. */
const tableChannels = ({ vtxConfig, bandList }: VtxSettings) =>
  bandList.slice(0, vtxConfig.vtx_table_bands).flatMap((row, band) =>
    row.vtxtable_band_frequencies
      .slice(0, vtxConfig.vtx_table_channels)
      .map((frequency, channel) => ({ band: band + 1, channel: channel + 1, frequency }))
      .filter(({ frequency }) => frequency > 0),
  )
type TableChannel = ReturnType<typeof tableChannels>[number]

function nearest(channels: TableChannel[], by: keyof TableChannel, wanted: number) {
  const distance = (one: TableChannel) => Math.abs(one[by] - wanted)
  return channels.toSorted((a, b) => distance(a) - distance(b))[0]
}

/**
 * Band, channel and power level as they are shown and sent. What the table lacks, or lacks for now,
 * gives way to what comes nearest: the transmitter would be left without a channel. While the table is
 * empty, all stays for the one that comes.
 */
export function selectionOf(settings: VtxSettings): Channel & { vtx_power: number } {
  const { vtx_band, vtx_channel, vtx_power, ...table } = settings.vtxConfig
  if (!table.vtx_table_available) return { vtx_band, vtx_channel, vtx_power }
  const levels = table.vtx_table_powerlevels || vtx_power
  const selection = { vtx_band, vtx_channel, vtx_power: Math.min(vtx_power, levels) }
  const channels = tableChannels(settings)
  const band = nearest(channels, 'band', vtx_band)?.band
  if (vtx_band === 0 || band === undefined) return selection
  const ofBand = channels.filter((one) => one.band === band)
  const channel = nearest(ofBand, 'channel', vtx_channel)?.channel ?? 0
  return { ...selection, vtx_band: band, vtx_channel: vtx_channel && channel }
}

/** What the transmitter sends on; 0 when there is no channel, or nobody knows its frequency. */
export function frequencyOf(settings: VtxSettings): number {
  const { vtx_frequency, vtx_table_available } = settings.vtxConfig
  const { vtx_band, vtx_channel } = selectionOf(settings)
  if (settings.frequencyMode || (!vtx_table_available && vtx_band > 0)) return vtx_frequency
  const isChosen = (one: TableChannel) => one.band === vtx_band && one.channel === vtx_channel
  return tableChannels(settings).find(isChosen)?.frequency ?? 0
}

/** Another band or channel, for which the frequency before does not hold. */
export function chooseChannel(settings: VtxSettings, choice: Partial<Channel>): void {
  const { vtxConfig } = settings
  const { vtx_band, vtx_channel } = selectionOf(settings)
  Object.assign(vtxConfig, { vtx_band, vtx_channel, vtx_frequency: 0 }, choice)
  // Who chooses a band wants to see something.
  if (choice.vtx_band) vtxConfig.vtx_channel ||= 1
}

/** The transmitter stays on its frequency, or as near to it as a channel is. */
export function setFrequencyMode(settings: VtxSettings, isDirect: boolean): void {
  const { vtxConfig } = settings
  if (isDirect) {
    // One that was entered before comes back.
    const frequency = vtxConfig.vtx_frequency || frequencyOf(settings)
    settings.hadNoFrequency = frequency === 0
    vtxConfig.vtx_frequency = frequency || usualFrequency
  } else if (settings.hadNoFrequency && vtxConfig.vtx_frequency === usualFrequency) {
    // Nobody has chosen it.
    vtxConfig.vtx_frequency = 0
  }
  settings.frequencyMode = isDirect
  // Several bands may have the same frequency: the one that was chosen before stays.
  if (isDirect || frequencyOf(settings) === vtxConfig.vtx_frequency) return
  const same = nearest(tableChannels(settings), 'frequency', vtxConfig.vtx_frequency)
  if (same) Object.assign(vtxConfig, { vtx_band: same.band, vtx_channel: same.channel })
}

/** The board goes by the frequency when there is one, and else by band and channel. */
const sentConfig = (settings: VtxSettings): VtxSettings['vtxConfig'] => ({
  ...settings.vtxConfig,
  ...selectionOf(settings),
  ...(settings.frequencyMode ? { vtx_band: 0, vtx_channel: 0 } : { vtx_frequency: 0 }),
})

/** What pilots also switch from their radio. The first three go together. */
const switched = [
  ['vtx_band', 'vtx_channel', 'vtx_frequency'],
  ['vtx_power'],
  ['vtx_pit_mode'],
] as const

/** Takes over what has been switched on the board since it was loaded, unless the pilot has edited it. */
export function followRadio(settings: VtxSettings, loaded: VtxSettings, now: VtxSettings): void {
  const [edited, before] = [sentConfig(settings), sentConfig(loaded)]
  for (const fields of switched) {
    if (fields.some((field) => edited[field] !== before[field])) continue
    for (const field of fields) Object.assign(settings.vtxConfig, { [field]: now.vtxConfig[field] })
    if (fields.length > 1) settings.frequencyMode = now.frequencyMode
  }
}

export function writeSettings(board: BoardState, settings: VtxSettings): void {
  board.vtxConfig = { ...sentConfig(settings), vtx_table_clear: true }
}

/** What would be sent and can be seen, and so counts as an edit. */
export function shownSettings(settings: VtxSettings) {
  const { bandList, powerLevelList } = settings
  const { vtx_table_bands, vtx_table_channels, vtx_table_powerlevels } = settings.vtxConfig
  return {
    vtxConfig: sentConfig(settings),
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

/** A band without frequencies can only be filled in. */
export function bandOptions(settings: VtxSettings) {
  const { vtxConfig, bandList } = settings
  const channels = tableChannels(settings)
  const names = vtxConfig.vtx_table_available
    ? bandList.slice(0, vtxConfig.vtx_table_bands).map((band) => band.vtxtable_band_name)
    : Array<string>(MAX_BAND_VALUES).fill('')
  const bands = names.map((name, i) => ({
    value: i + 1,
    label: name.trim() ? name : t('vtxBand_X', { bandName: i + 1 }),
    disabled: vtxConfig.vtx_table_available && !channels.some(({ band }) => band === i + 1),
  }))
  bands.sort((a, b) => a.label.localeCompare(b.label))
  return [{ value: 0, label: t('vtxBand_0') }, ...bands]
}

export function channelOptions(settings: VtxSettings) {
  const { vtx_band } = selectionOf(settings)
  const channels = settings.vtxConfig.vtx_table_available
    ? tableChannels(settings).flatMap(({ band, channel }) => (band === vtx_band ? channel : []))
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

export function bandDescription(settings: VtxSettings): string {
  const { vtx_band } = selectionOf(settings)
  if (vtx_band === 0) return t('vtxBand_0')
  const isNamed = settings.vtxConfig.vtx_table_available
  const name = isNamed && settings.bandList[vtx_band - 1]?.vtxtable_band_name.trim()
  return name || String(vtx_band)
}

export function powerDescription(settings: VtxSettings): string {
  const { vtx_power } = selectionOf(settings)
  if (vtx_power === 0) return t('vtxPower_0')
  const level = settings.vtxConfig.vtx_table_available && settings.powerLevelList[vtx_power - 1]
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
