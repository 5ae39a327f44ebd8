// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import { expectErrors } from '../../../../test/console'
import { isSaveBlocked } from '@/msp/board/memory'
import { MspCode } from '@/msp/protocol/codes'
import { useConnectionStore } from '@/shell/connection'
import { i18n } from '@/shell/i18n'
import { useLogStore } from '@/shell/log/store'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { useVtxConfig } from './useVtxConfig'
import {
  bandOptions,
  channelOptions,
  chooseChannel,
  fillTable,
  powerOptions,
  setFrequencyMode,
} from './vtxTable'
import type { VtxSettings } from './vtxTable'

vi.useFakeTimers()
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

const numbers = (code: number, count: number) =>
  Array.from({ length: count }, (_, i) => `${code}/${i + 1}`)

async function openTab(api = '1.47') {
  const board = await connectMsp({ api })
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
  expectErrors(/^Failed to load .* refused/)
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

it('the demo board keeps its own table, not that of the last board', async () => {
  const last = await openTab()
  await last.open()
  expect(last.tab.settings.value.bandList).toHaveLength(5)
  const { tab, open, save } = await openTab()
  useConnectionStore().link = { is: 'CONNECTED', path: 'virtual' }
  onTestFinished(() => void (useConnectionStore().link = { is: 'IDLE' }))
  await open()
  expect(tab.settings.value).toMatchObject({ bandList: [], powerLevelList: [] })

  tab.settings.value.vtxConfig.vtx_table_bands = 2
  fillTable(tab.settings.value)
  await save()
  await open()
  expect(tab.settings.value.bandList).toHaveLength(2)
})

it('changes nothing but what the pilot has changed', async () => {
  const { board, tab, open, save } = await openTab()
  const { live } = board.settings
  // Names in any bytes, a band without a letter, and one channel that is not in use.
  live['137/2'] = Uint8Array.of(2, 3, 255, 0, 97, 0, 1, 8, ...Array<number>(14).fill(23), 0, 0)
  live['138/4'] = Uint8Array.of(4, 255, 255, 4, 32, 128, 32, 32)
  live[88]?.set([2, 7, 4, 1, 0, 0], 1)
  const rows = () =>
    [88, ...numbers(137, 5), ...numbers(138, 4)].map((code) => [...(live[code] ?? [])])
  const before = rows()
  await open()
  expect(tab.frame.dirty).toBe(false)
  tab.settings.value.vtxConfig.vtx_low_power_disarm = 1
  await save()
  before[0]?.splice(8, 1, 1)
  expect(rows()).toEqual(before)
})

it('keeps all rows when one is answered twice', async () => {
  const { board, tab, open } = await openTab()
  board.faults.delay = { codes: [137, 138], after: 1, every: 3, ms: 1200 }
  await open()
  await vi.advanceTimersByTimeAsync(20_000)
  const { bandList, powerLevelList } = tab.settings.value
  expect(bandList.map((band) => band.vtxtable_band_letter).join('')).toBe('ABEFR')
  expect(powerLevelList.map((level) => level.vtxtable_powerlevel_label)).toEqual([
    '25',
    '200',
    '500',
    '800',
  ])
})

// The board has five bands of eight channels and four levels, and transmits on the sixth of RACE.
it.each<{ what: string; edit: (settings: VtxSettings) => void; sent: number[] }>([
  { what: 'nothing', edit: () => {}, sent: [5, 6, 2, 0] },
  {
    what: 'a frequency in place of the channel',
    edit: (settings) => setFrequencyMode(settings, true),
    sent: [0, 0, 2, 5843],
  },
  {
    what: 'a frequency in place of no channel',
    edit(settings) {
      chooseChannel(settings, { vtx_band: 0 })
      setFrequencyMode(settings, true)
    },
    sent: [0, 0, 2, 5800],
  },
  {
    what: 'a channel in place of the frequency',
    edit(settings) {
      Object.assign(settings.vtxConfig, { vtx_band: 0, vtx_channel: 0, vtx_frequency: 5741 })
      setFrequencyMode(settings, false)
    },
    sent: [4, 1, 2, 0],
  },
  {
    what: 'a look at the channels',
    edit(settings) {
      Object.assign(settings.vtxConfig, { vtx_band: 0, vtx_channel: 0, vtx_frequency: 5741 })
      setFrequencyMode(settings, false)
      setFrequencyMode(settings, true)
    },
    sent: [0, 0, 2, 5741],
  },
  {
    what: 'a look at frequencies while there is no channel',
    edit(settings) {
      chooseChannel(settings, { vtx_channel: 0 })
      setFrequencyMode(settings, true)
      setFrequencyMode(settings, false)
    },
    sent: [5, 0, 2, 0],
  },
  {
    what: 'a channel in place of another frequency',
    edit(settings) {
      setFrequencyMode(settings, true)
      settings.vtxConfig.vtx_frequency = 5741
      setFrequencyMode(settings, false)
    },
    sent: [4, 1, 2, 0],
  },
  {
    what: 'a band in place of no channel',
    edit(settings) {
      Object.assign(settings.vtxConfig, { vtx_band: 0, vtx_channel: 0, vtx_frequency: 0 })
      chooseChannel(settings, { vtx_band: 2 })
    },
    sent: [2, 1, 2, 0],
  },
  {
    what: 'a band without that channel',
    edit(settings) {
      settings.bandList[1]?.vtxtable_band_frequencies.fill(0, 4)
      chooseChannel(settings, { vtx_band: 2 })
    },
    sent: [2, 4, 2, 0],
  },
  {
    what: 'a smaller table',
    edit: ({ vtxConfig }) =>
      Object.assign(vtxConfig, {
        vtx_table_bands: 3,
        vtx_table_channels: 5,
        vtx_table_powerlevels: 1,
      }),
    sent: [3, 5, 1, 0],
  },
  {
    what: 'an empty table',
    edit: ({ vtxConfig }) =>
      Object.assign(vtxConfig, { vtx_table_bands: 0, vtx_table_powerlevels: 0 }),
    sent: [5, 6, 2, 0],
  },
  {
    what: 'no channel',
    edit: (settings) => chooseChannel(settings, { vtx_channel: 0 }),
    sent: [5, 0, 2, 0],
  },
])('after $what, the transmitter has what the table has', async ({ edit, sent }) => {
  const { board, tab, open, save } = await openTab()
  await open()
  edit(tab.settings.value)
  await save()
  const [, band, channel, power, , low = 0, high = 0] = board.settings.stored[88] ?? []
  expect([band, channel, power, low + high * 256]).toEqual(sent)
})

it.each<{ edit: (settings: VtxSettings) => void; sent: number[] }>([
  { edit: ({ vtxConfig }) => (vtxConfig.vtx_low_power_disarm = 1), sent: [2, 3, 1, 0] },
  { edit: (settings) => chooseChannel(settings, { vtx_channel: 1 }), sent: [5, 1, 1, 0] },
  { edit: ({ vtxConfig }) => (vtxConfig.vtx_power = 4), sent: [2, 3, 4, 0] },
])('leaves what the radio has switched, and the pilot has not: $sent', async ({ edit, sent }) => {
  const { board, tab, open, save } = await openTab()
  await open()
  edit(tab.settings.value)
  // Band, channel, power, pit mode and frequency.
  board.settings.read(88).set([2, 3, 1, 0, 5771 & 255, 5771 >> 8], 1)
  await save()
  const { [88]: stored = [] } = board.settings.stored
  expect([...stored.slice(1, 4), stored[4]]).toEqual(sent)
  expect(tab.frame.dirty).toBe(false)
})

it('stores each setting as the pilot has set it', async () => {
  const { board, tab, open, save } = await openTab()
  await open()
  chooseChannel(tab.settings.value, { vtx_band: 2, vtx_channel: 4 })
  Object.assign(tab.settings.value.vtxConfig, {
    vtx_power: 3,
    vtx_pit_mode: false,
    vtx_low_power_disarm: 1,
    vtx_pit_mode_frequency: 5600,
  })
  await save()
  const stored = Buffer.from(board.settings.stored[88] ?? [])
  expect([...stored.subarray(1, 5), stored[8], stored.readUInt16LE(9)]).toEqual([
    2, 4, 3, 0, 1, 5600,
  ])
})

it('gives the board its channel back when the pilot does, after half a save', async () => {
  expectErrors(/^Save failed: .* refused/)
  const { board, tab, open, save } = await openTab()
  await open()
  chooseChannel(tab.settings.value, { vtx_channel: 1 })
  board.faults.unsupported = { codes: [MspCode.MSP_SET_VTXTABLE_BAND] }
  await save()
  delete board.faults.unsupported
  chooseChannel(tab.settings.value, { vtx_channel: 6 })
  tab.settings.value.vtxConfig.vtx_low_power_disarm = 1
  await save()
  expect([...(board.settings.stored[88] ?? [])].slice(1, 3)).toEqual([5, 6])
})

it('says so when the board refuses a row, and keeps the edits', async () => {
  expectErrors(/^Save failed: .* refused/)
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

it('never stores the table that half a save has left, once the rest of it is gone', async () => {
  expectErrors(/^Save failed/)
  useNavigationStore().activeTab = 'vtx'
  const { board, tab, open, save } = await openTab()
  board.store.config.deviceIdentifier = 'one'
  await open()
  tab.settings.value.vtxConfig.vtx_power = 1
  board.faults.unsupported = { codes: [MspCode.MSP_SET_VTXTABLE_BAND], after: 2 }
  await save()
  delete board.faults.unsupported
  expect(isSaveBlocked('vtx')).toBe(false)

  // The pilot comes back to the tab.
  await open()
  expect(tab.frame.hasFailed).toBe(false)
  expect(tab.settings.value.bandList[4]?.vtxtable_band_name).toBe('')
  expect(isSaveBlocked('vtx')).toBe(true)
  await save()
  expect([...(board.settings.stored['137/5'] ?? [])]).toEqual([...board.settings.asNew('137/5')])
})

it('restarts the board for a new port, and only then', async () => {
  const { board, tab, open, save } = await openTab('1.49')
  await open()
  tab.settings.value.vtxConfig.vtx_low_power_disarm = 1
  await save()
  const codes = () => board.requests.map(({ code }) => code)
  expect(codes()).not.toContain(MspCode.MSP_REBOOT)

  tab.port.selectedIdentifier = 53
  expect(tab.frame.saveLabel).toBe('saveAndReboot')
  await save()
  // It starts, and cannot be read.
  expect(codes().at(-1)).toBe(MspCode.MSP_REBOOT)
})
