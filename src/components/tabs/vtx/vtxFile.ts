import type { BoardState } from '@/msp/board/state'
import { appUrl } from '@/shell/platform'
import { matchesSchema } from './jsonSchema'
import { readSettings } from './vtxTable'
import type { VtxSettings } from './vtxTable'

/** The file in which pilots exchange the tables of their transmitters. */
export interface VtxFile {
  description: string
  version: string
  vtx_table: {
    bands_list: { name: string; letter: string; is_factory_band: boolean; frequencies: number[] }[]
    powerlevels_list: { value: number; label: string }[]
  }
}

export function createVtxConfigJson(settings: VtxSettings): VtxFile {
  const { vtx_table_bands, vtx_table_powerlevels } = settings.vtxConfig
  return {
    description: 'Dravolinex VTX Config file',
    version: '1.0',
    vtx_table: {
      bands_list: settings.bandList.slice(0, vtx_table_bands).map((band) => ({
        name: band.vtxtable_band_name,
        letter: band.vtxtable_band_letter,
        is_factory_band: band.vtxtable_band_is_factory_band,
        frequencies: band.vtxtable_band_frequencies,
      })),
      powerlevels_list: settings.powerLevelList.slice(0, vtx_table_powerlevels).map((level) => ({
        value: level.vtxtable_powerlevel_value,
        label: level.vtxtable_powerlevel_label,
      })),
    },
  }
}

/** A label from somebody else's table must stay a label: the radio runs the file. */
function luaText(text: string): string {
  const escaped = text
    .replace(/["\\]/g, '\\$&')
    .replace(/[\x00-\x1f\x7f]/g, (control) => `\\${String(control.charCodeAt(0)).padStart(3, '0')}`)
  return `"${escaped}"`
}

/** The table for scripts on the pilot's radio. */
export function buildVtxLuaTable({ vtx_table }: VtxFile): string {
  const { bands_list: bands, powerlevels_list: levels } = vtx_table
  const frequencies = bands.map((band) => band.frequencies.map((one) => `${one}, `).join(''))
  const letters = bands.map(({ letter }) => `, ${luaText(letter)}`).join('')
  const powers = levels.map(({ label }, i) => `[${i + 1}]=${luaText(label)}, `).join('')
  return [
    'return {',
    '    frequencyTable = {',
    ...frequencies.map((row) => `        { ${row}},`),
    '    },',
    `    frequenciesPerBand = ${bands[0]?.frequencies.length ?? 0},`,
    `    bandTable = { [0]="U"${letters} },`,
    `    powerTable = { ${powers}},`,
    '}',
  ].join('\n')
}

/** The version comes from the file, and must not lead to any other address. */
const schemaVersions = ['1.0']

async function fetchSchema(version: unknown) {
  try {
    if (!schemaVersions.some((known) => known === version)) throw new Error(`Unknown: ${version}`)
    const reply = await fetch(appUrl(`resources/jsonschema/vtxconfig_schema-${version}.json`))
    if (!reply.ok) throw new Error(`HTTP ${reply.status}`)
    return await reply.json()
  } catch (error) {
    console.warn('Error fetching VTX Schema:', error)
    throw new Error('Failed to fetch VTX schema', { cause: error })
  }
}

const isWord = (value: number) => value >= 0 && value <= 0xffff

/** Whether the messages to the board have room for the table: a row takes 254 bytes at most. */
function isSendable({ bands_list: bands, powerlevels_list: levels }: VtxFile['vtx_table']) {
  return (
    bands.length <= 255 &&
    levels.length <= 255 &&
    bands.every(
      ({ name, frequencies }) =>
        5 + [...name].length + 2 * frequencies.length <= 254 && frequencies.every(isWord),
    ) &&
    levels.every(({ label, value }) => 4 + [...label].length <= 254 && isWord(value))
  )
}

/** Gives what was read from a file once it has proved to be a table that the board can take. */
export async function validateVtxConfig(json: unknown): Promise<VtxFile> {
  const { version } = Object(json)
  if (!version) {
    console.warn('Validation against schema failed, version missing')
    throw new Error('VTX config version missing')
  }
  const isValid = matchesSchema(json, await fetchSchema(version))
  console.log('Validation against schema result:', isValid)
  const file = json as VtxFile
  if (!isValid || !isSendable(file.vtx_table)) throw new Error('VTX config validation failed')
  return file
}

/** The board keeps a byte for each character. */
const storable = (text: string) => text.replace(/[^\x00-\xff]/gu, '?')

/** The settings with the table of a file; all others become those that the store holds. */
export function applyVtxConfigJson(board: BoardState, { vtx_table }: VtxFile): VtxSettings {
  const { bands_list: bands, powerlevels_list: levels } = vtx_table
  Object.assign(board.vtxConfig, {
    vtx_table_bands: bands.length,
    vtx_table_channels: Math.max(0, ...bands.map(({ frequencies }) => frequencies.length)),
    vtx_table_powerlevels: levels.length,
  })
  return readSettings(board, {
    bandList: bands.map((band, i) => ({
      vtxtable_band_number: i + 1,
      vtxtable_band_name: storable(band.name),
      vtxtable_band_letter: storable(band.letter),
      vtxtable_band_is_factory_band: band.is_factory_band,
      vtxtable_band_frequencies: band.frequencies,
    })),
    powerLevelList: levels.map((level, i) => ({
      vtxtable_powerlevel_number: i + 1,
      vtxtable_powerlevel_value: level.value,
      vtxtable_powerlevel_label: storable(level.label),
    })),
  })
}
