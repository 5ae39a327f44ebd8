// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import { MspCode } from '@/msp/protocol/codes'
import { i18n } from '@/shell/i18n'
import { useLogStore } from '@/shell/log/store'
import { useVtxConfig } from './useVtxConfig'
import { bandOptions, channelOptions, fillTable, powerOptions } from './vtxTable'

vi.useFakeTimers()
for (const level of ['log', 'info', 'error'] as const) vi.spyOn(console, level).mockReturnValue()
i18n.addResources({
  configurationEepromSaved: 'saved',
  configurationSaveFailed: 'not saved',
  vtxBand_0: 'none',
  vtxBand_X: 'band {{bandName}}',
  vtxChannel_0: 'none',
  vtxChannel_X: '{{channelName}}',
  vtxPower_0: 'none',
  vtxPower_X: 'level {{powerLevel}}',
})

async function openTab() {
  const board = await connectMsp({ api: '1.47' })
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const tab = scope.run(useVtxConfig)
  if (!tab) throw new Error('The tab does not start')
  useLogStore().clear()
  return {
    board,
    tab,
    async open() {
      void tab.frame.onLoad()
      await vi.advanceTimersByTimeAsync(5000)
    },
    async save() {
      void tab.frame.onSave()
      await vi.advanceTimersByTimeAsync(5000)
    },
    told: () => useLogStore().entries.map(({ message }) => message),
  }
}

it('saves no table of which a row did not come', async () => {
  const { board, tab, open } = await openTab()
  board.faults.unsupported = { codes: [MspCode.MSP_VTXTABLE_BAND], after: 2 }
  await open()
  expect(tab.frame).toMatchObject({ hasFailed: true, dirty: false })
  delete board.faults.unsupported
  await open()
  expect(tab.frame.hasFailed).toBe(false)
  expect(tab.settings.value.bandList).toHaveLength(5)
})

it('tells the board its counts first, then all levels and bands', async () => {
  const { board, tab, open, save, told } = await openTab()
  await open()
  const { vtxConfig, bandList } = tab.settings.value
  vtxConfig.vtx_table_bands = 6
  vtxConfig.vtx_table_channels = 5
  fillTable(tab.settings.value)
  board.requests.length = 0
  await save()
  const sent = board.requests
    .map(({ code }) => code)
    .filter((code) => [89, 227, 228].includes(code))
  expect(sent).toEqual([89, ...Array(4).fill(228), ...Array(6).fill(227)])
  // Hidden channels go along.
  expect([...board.settings.read('137/1')]).toEqual([...board.settings.asNew('137/1')])
  expect(bandList[5]?.vtxtable_band_frequencies).toHaveLength(5)
  expect([...(board.settings.stored['137/6'] ?? [])].slice(0, 3)).toEqual([6, 0, 32])
  expect([told().at(-1), tab.frame.dirty]).toEqual(['saved', false])
})

it('says so when the board refuses a row, and keeps the edits', async () => {
  const { board, tab, open, save, told } = await openTab()
  await open()
  tab.settings.value.vtxConfig.vtx_power = 1
  board.faults.unsupported = { codes: [MspCode.MSP_SET_VTXTABLE_BAND] }
  await save()
  expect([told(), tab.frame.dirty]).toEqual([['not saved'], true])
  expect(board.requests.map(({ code }) => code)).not.toContain(MspCode.MSP_EEPROM_WRITE)
})

it('offers what the table has, or else what transmitters of the kind have', async () => {
  const { tab, open } = await openTab()
  await open()
  const { value: settings } = tab.settings
  const labels = (options: { label: string }[]) => options.map(({ label }) => label).join()
  const [first] = settings.bandList
  if (first) {
    first.vtxtable_band_name = ' '
    first.vtxtable_band_frequencies[1] = 0
  }
  settings.vtxConfig.vtx_band = 1
  expect(labels(bandOptions(settings))).toBe('none,band 1,BAND_B,BAND_E,BAND_F,RACE')
  expect(labels(channelOptions(settings))).toBe('none,1,3,4,5,6,7,8')
  expect(labels(powerOptions(settings))).toBe('none,25,200,500,800')

  settings.vtxConfig.vtx_table_available = false
  const range = (type: number) => {
    settings.vtxConfig.vtx_type = type
    return powerOptions(settings).map(({ value }) => value)
  }
  expect([range(0), range(1), range(255)]).toEqual([[], [1, 2, 3], [0, 1, 2, 3, 4, 5, 6, 7]])
  expect(channelOptions(settings)).toHaveLength(9)
})
