// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { expectErrors } from '../../../../test/console'
import { buildApi } from '@/account/buildApi'
import type { TargetRecord, TargetReleases } from '@/account/buildApi'
import type { Firmware } from '@/flasher/firmwareFile'
import { addresses } from '@/shell/addresses'
import { setConfig } from '@/shell/settings'
import {
  loadTargets,
  onBoardChange,
  onBuildTypeChange,
  onFirmwareVersionChange,
  tryAgain,
} from './chooseBoard'
import { createFlasherState } from './flasherState'
import type { FlasherState } from './flasherState'

/**
 * Repeats the board and release that were asked for, so that `chosen` reveals which request an
 * answer belongs to.
 */
const recordOf = (target: string, release: string) =>
  ({ target, release, configuration: [`# ${target}`] }) as TargetRecord
/**
 * The newest stable release is not the first entry, and the newest of all is a development build,
 * which a fresh state does not offer.
 */
const releases = [
  { release: '4.5.2', type: 'Stable' },
  { release: '4.5.10', type: 'Stable' },
  { release: '2026.6.0', type: 'Unstable' },
]
/**
 * The spies are made once for the whole file, so each test resets them. That also clears the
 * counted calls and answers left over from `mockResolvedValueOnce` and the like.
 */
const answers = {
  targets: vi.spyOn(buildApi, 'loadTargets'),
  releases: vi.spyOn(buildApi, 'loadTargetReleases'),
  record: vi.spyOn(buildApi, 'loadTarget'),
}
let state: FlasherState

beforeEach(() => {
  setActivePinia(createPinia())
  localStorage.clear()
  // This object is shared by all tests, and one of them empties the address.
  addresses.build = 'https://build'
  answers.targets.mockReset().mockResolvedValue([{ target: 'WREN', group: 'supported' }])
  answers.releases.mockReset().mockResolvedValue({ releases } as TargetReleases)
  answers.record.mockReset().mockImplementation(async (...choice) => recordOf(...choice))
  state = createFlasherState()
})

/** What is chosen, and what would be flashed. */
const chosen = () => [
  state.boards.selectedBoard,
  state.boards.selectedFirmwareVersion,
  state.targetDetail && `${state.targetDetail.target} ${state.targetDetail.release}`,
  state.config,
]

/** An answer that comes when the test wants it to. */
function late<T>(answer: T) {
  // The promise runs its function at once, so `come` is already the real one when it is returned.
  let come = () => {}
  const promise = new Promise<T>((resolve) => (come = () => resolve(answer)))
  return { promise, come }
}

it('chooses the newest release of a board, with its defaults', async () => {
  await onBoardChange(state, 'WREN')
  expect(chosen()).toEqual(['WREN', '4.5.10', 'WREN 4.5.10', '# WREN'])
  // The board and release stay chosen without a record, but nothing of the former release may
  // remain: neither its details nor its defaults.
  answers.record.mockResolvedValue(null)
  await onFirmwareVersionChange(state, '4.5.2')
  expect(chosen()).toEqual(['WREN', '4.5.2', null, null])
  expect(state.boards.lists).toBe('missing')
})

it('drops the answers for a board and a release that are not chosen any more', async () => {
  const ofRobin = late({ releases: [{ release: '1.0.0', type: 'Stable' }] } as TargetReleases)
  // Only the first request, for ROBIN, waits. The one for WREN is answered at once and so
  // overtakes it.
  answers.releases.mockReturnValueOnce(ofRobin.promise)
  const robin = onBoardChange(state, 'ROBIN')
  await onBoardChange(state, 'WREN')
  const ofOld = late(recordOf('WREN', '4.5.2'))
  answers.record.mockReturnValueOnce(ofOld.promise)
  const old = onFirmwareVersionChange(state, '4.5.2')
  await onFirmwareVersionChange(state, '4.5.10')
  // Both outdated answers arrive after the newer choices are complete, when they could do the most
  // harm: release 1.0.0 for the board, and the record of 4.5.2.
  ofRobin.come()
  ofOld.come()
  await Promise.all([robin, old])
  expect(chosen()).toEqual(['WREN', '4.5.10', 'WREN 4.5.10', '# WREN'])
})

// Firmware that was built carries the record of its board in `target`, and firmware from a file
// has none. Only the former is bound to a board and goes when another is chosen.
it.each([
  { what: 'built for the board before', target: recordOf('ROBIN', '1.0.0'), kept: false },
  { what: 'from a file', target: undefined, kept: true },
])('keeps firmware $what: $kept', async ({ target, kept }) => {
  state.firmware = { type: 'BIN', name: 'a.bin', size: 1, bytes: new Uint8Array(1), target }
  await onBoardChange(state, 'WREN')
  expect(state.firmware !== null).toBe(kept)
})

it('leaves firmware and its defaults alone that came after the choice', async () => {
  const ofWren = late({ releases } as TargetReleases)
  answers.releases.mockReturnValueOnce(ofWren.promise)
  const choosing = onBoardChange(state, 'WREN')
  const target = recordOf('ROBIN', '1.0.0')
  // Set while the releases of WREN are still awaited. When they come, the firmware has to stay,
  // and `config` has to be the defaults of its own board, '# ROBIN', not those of WREN.
  state.firmware = { type: 'BIN', target } as Firmware
  ofWren.come()
  await choosing
  expect(state.firmware?.target).toEqual(target)
  expect(state.config).toBe('# ROBIN')
})

it('shows development releases only as long as they are wanted', async () => {
  await onBoardChange(state, 'WREN')
  // Build type 2 moves the choice to 2026.6.0. Back at 0 that release is no longer offered, so the
  // choice falls to 4.5.10.
  await onBuildTypeChange(state, 2)
  expect(chosen()[1]).toBe('2026.6.0')
  await onBuildTypeChange(state, 0)
  expect(chosen()[1]).toBe('4.5.10')
})

// `asked` counts the requests before the second try. Without an address or on a metered connection
// the service must not be asked at all.
it.each([
  { what: 'no address', prepare: () => (addresses.build = ''), asked: 0 },
  { what: 'a metered connection', prepare: () => setConfig({ meteredConnection: true }), asked: 0 },
  {
    what: 'a dead service',
    prepare: () => {
      expectErrors(/The build service has not answered: Error: gone/)
      answers.targets.mockRejectedValueOnce(new Error('gone'))
    },
    asked: 1,
  },
  {
    what: 'an answer of another shape',
    // An object where a list is expected must count as no answer, leaving `targets` an empty list.
    prepare: () => answers.targets.mockResolvedValueOnce({ targets: [] } as never),
    asked: 1,
  },
])('has no boards with $what, and gets them by trying again', async ({ prepare, asked }) => {
  prepare()
  await loadTargets(state)
  expect([state.boards.lists, state.boards.targets]).toEqual(['missing', []])
  expect(answers.targets).toHaveBeenCalledTimes(asked)
  // These two lines remove the first two causes, the address and the stored setting. The other two
  // end by themselves, as their answers hold for one call.
  addresses.build = 'https://build'
  localStorage.clear()
  await tryAgain(state)
  expect(state.boards.targets).toHaveLength(1)
})
