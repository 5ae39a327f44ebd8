// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { buildApi } from '@/account/buildApi'
import type { Target, TargetRecord } from '@/account/buildApi'
import {
  findTarget,
  getSelectMenuItems,
  groupTargets,
  offeredReleases,
  onBoardChange,
} from './boardSelection'
import type { Release } from './boardSelection'
import { createFlasherState } from './flasherState'

const targets = [
  { target: 'OLD', group: 'legacy' },
  { target: 'F7 b' },
  { target: 'NEW', group: 'beta' },
  { target: 'f7 a', group: 'unsupported' },
  { target: 'MADE', group: 'supported' },
] as Target[]

const release = (release: string, type = 'Stable', withdrawn = false) =>
  ({ release, type, withdrawn, label: '' }) as Release

beforeEach(() => {
  setActivePinia(createPinia())
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

it('lists the boards by group, and of these only what is looked for', () => {
  const grouped = groupTargets(targets)
  expect(grouped.map(({ boards }) => boards)).toEqual([
    ['MADE'],
    ['f7 a', 'F7 b'],
    ['OLD'],
    ['NEW'],
  ])
  expect(getSelectMenuItems(grouped, ' F7 ')).toEqual([
    { type: 'label', label: 'firmwareFlasherOptionLabelVendorCommunity' },
    { label: 'f7 a', value: 'f7 a' },
    { label: 'F7 b', value: 'F7 b' },
  ])
  const all = getSelectMenuItems(grouped, '')
  expect(all.filter(({ type }) => type === 'separator')).toHaveLength(3)
  expect(all[0]?.type).toBe('label')
})

it('offers the newest release first, and unfinished ones to who wants them', () => {
  const releases = [
    release('4.5.2'),
    release('4.6.0-RC1', 'ReleaseCandidate'),
    release('nightly', 'Unstable'),
    release('4.5.10'),
    release('4.5.11', 'Stable', true),
  ]
  const offered = [0, 1, 2].map((type) =>
    offeredReleases(releases, type).map(({ release }) => release),
  )
  expect(offered).toEqual([
    ['4.5.10', '4.5.2'],
    ['4.6.0-RC1', '4.5.10', '4.5.2'],
    ['4.6.0-RC1', '4.5.10', '4.5.2', 'nightly'],
  ])
})

it('knows a board by its name, however it is written', () => {
  const known = [{ target: 'wren 7' }, { target: 'Wren 7' }] as Target[]
  expect(findTarget(known, 'Wren 7')).toBe('Wren 7')
  expect(findTarget(known, ' WREN 7 ')).toBe('wren 7')
  expect(findTarget(known, 'Wren')).toBeUndefined()
})

it('never shows what belongs to a board that was chosen before', async () => {
  const state = createFlasherState()
  const { boards } = state
  vi.spyOn(buildApi, 'loadTargetReleases').mockResolvedValue({ releases: [release('4.5.2')] })
  vi.spyOn(buildApi, 'loadOptions').mockResolvedValue(null)
  const answers = new Map<string, (record: TargetRecord | null) => void>()
  vi.spyOn(buildApi, 'loadTarget').mockImplementation(
    (target) => new Promise((resolve) => answers.set(target, resolve)),
  )
  const record = (target: string) =>
    ({ target, release: '4.5.2', configuration: [`# ${target}`] }) as TargetRecord

  boards.selectedBoard = 'SLOW'
  const slow = onBoardChange(state)
  await vi.waitFor(() => expect(answers.has('SLOW')).toBe(true))
  boards.selectedBoard = 'FAST'
  const fast = onBoardChange(state)
  await vi.waitFor(() => expect(answers.has('FAST')).toBe(true))
  answers.get('FAST')?.(record('FAST'))
  await fast
  answers.get('SLOW')?.(record('SLOW'))
  await slow
  expect([state.targetDetail?.target, state.config]).toEqual(['FAST', '# FAST'])

  boards.selectedBoard = 'PLAIN'
  const plain = onBoardChange(state)
  expect([state.targetDetail, state.config, boards.selectedFirmwareVersion]).toEqual([
    null,
    null,
    undefined,
  ])
  await vi.waitFor(() => expect(answers.has('PLAIN')).toBe(true))
  answers.get('PLAIN')?.(null)
  await plain
  expect(state.targetDetail).toBeNull()
  expect(state.message).toMatchObject({ type: 'INVALID' })
})
