// @vitest-environment jsdom
import '@/shell/storeRoot'
import { readFileSync } from 'node:fs'
import { expect, it, vi } from 'vitest'
import { createBoardState } from '@/msp/board/state'
import {
  applyVtxConfigJson,
  buildVtxLuaTable,
  createVtxConfigJson,
  validateVtxConfig,
} from './vtxFile'
import type { VtxFile } from './vtxFile'
import { chooseChannel, selectionOf } from './vtxTable'

const fetched = vi.fn(async (address: string) => {
  const path = new URL(address).pathname
  return new Response(readFileSync(`public${path}`, 'utf8'))
})
vi.stubGlobal('fetch', fetched)

const band = (letter: string, frequencies: number[], name = `BAND_${letter}`) => ({
  name,
  letter,
  is_factory_band: false,
  frequencies,
})
const fileOf = (
  bands_list: VtxFile['vtx_table']['bands_list'],
  powerlevels_list: VtxFile['vtx_table']['powerlevels_list'] = [],
): VtxFile => ({
  description: 'Dravolinex VTX Config file',
  version: '1.0',
  vtx_table: { bands_list, powerlevels_list },
})
const two = [band('A', [5865, 5845, 5825]), band('B', [5805, 5785, 5765])]

it('refuses what is no table, or none that the messages have room for', async () => {
  const undescribed = { version: '1.0', vtx_table: fileOf(two).vtx_table }
  const invalid = 'VTX config validation failed'
  const row = (frequencies: unknown) => fileOf([{ ...band('A', []), frequencies } as never])
  const cases: [file: unknown, failure: string][] = [
    [null, 'VTX config version missing'],
    [[], 'VTX config version missing'],
    [{ ...fileOf(two), version: '2.0' }, 'Failed to fetch VTX schema'],
    [{ ...fileOf(two), version: '/../../../private' }, 'Failed to fetch VTX schema'],
    [undescribed, invalid],
    [{ ...fileOf(two), description: 'two\nlines' }, invalid],
    [{ ...fileOf(two), vtx_table: [] }, invalid],
    [row([5865.5]), invalid],
    [row(['5865']), invalid],
    [row([70000]), invalid],
    [row([-1]), invalid],
    [row(Array(125).fill(5800)), invalid],
    [fileOf(Array(256).fill(band('A', [5800]))), invalid],
    [fileOf(two, [{ value: 65536, label: '' }]), invalid],
  ]
  for (const [file, failure] of cases) {
    await expect(validateVtxConfig(file), JSON.stringify(file)?.slice(0, 90)).rejects.toThrow(
      failure,
    )
  }
  // The version of a file leads to no other address.
  expect(new Set(fetched.mock.calls.map(([address]) => new URL(address).pathname))).toEqual(
    new Set(['/resources/jsonschema/vtxconfig_schema-1.0.json']),
  )
  const large = fileOf(Array(10).fill(band('A', Array(9).fill(5800))))
  expect(await validateVtxConfig(large)).toBe(large)
})

it('takes a table whole, and gives it back as it was', () => {
  const board = createBoardState()
  Object.assign(board.vtxConfig, { vtx_band: 0, vtx_frequency: 5740, vtx_power: 4 })
  const levels = [
    { value: 14, label: '25' },
    { value: 23, label: '2µЖ' },
  ]
  const settings = applyVtxConfigJson(board, fileOf([...two, band('C', [1, 2, 3, 4, 5])], levels))
  expect(settings.frequencyMode).toBe(true)
  expect(settings.vtxConfig).toMatchObject({
    vtx_table_bands: 3,
    vtx_table_channels: 5,
    vtx_table_powerlevels: 2,
  })
  const { bands_list, powerlevels_list } = createVtxConfigJson(settings).vtx_table
  expect(bands_list.map(({ frequencies }) => frequencies.length)).toEqual([3, 3, 5])
  expect(powerlevels_list.map(({ label }) => label)).toEqual(['25', '2µ?'])
})

it('has the power level back that another table lacked', () => {
  const board = createBoardState()
  Object.assign(board.vtxConfig, { vtx_table_available: true, vtx_power: 4 })
  const powers = [2, 0, 5].map((count) => {
    const levels = Array.from({ length: count }, (_, i) => ({ value: i, label: String(i) }))
    const settings = applyVtxConfigJson(board, fileOf(two, levels))
    chooseChannel(settings, { vtx_band: 1 })
    return selectionOf(settings).vtx_power
  })
  expect(powers).toEqual([2, 4, 4])
})

it('writes tables for the radio, in which a label stays a label', () => {
  const levels = [
    { value: 14, label: '25 ' },
    { value: 23, label: '200' },
  ]
  expect(buildVtxLuaTable(fileOf(two, levels))).toBe(`return {
    frequencyTable = {
        { 5865, 5845, 5825, },
        { 5805, 5785, 5765, },
    },
    frequenciesPerBand = 3,
    bandTable = { [0]="U", "A", "B" },
    powerTable = { [1]="25 ", [2]="200", },
}`)
  const hostile = fileOf([band('"', [5800])], [{ value: 1, label: '\\"}, os.exit()\r' }])
  const lines = buildVtxLuaTable(hostile).split('\n')
  expect(lines).toContain(String.raw`    bandTable = { [0]="U", "\"" },`)
  expect(lines).toContain(String.raw`    powerTable = { [1]="\\\"}, os.exit()\013", },`)
  expect(buildVtxLuaTable(fileOf([]))).toContain('frequenciesPerBand = 0')
})
