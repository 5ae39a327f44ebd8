// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { expectErrors } from '../../../../test/console'
import { buildApi } from '@/account/buildApi'
import type { BuildOptions, TargetRecord } from '@/account/buildApi'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { setExpertMode } from '@/shell/expertMode'
import { buildRequest, loadBuildOptions, onCommitCreate, selectProtocol } from './buildOptions'
import { createFlasherState } from './flasherState'
import type { FlasherState } from './flasherState'

/**
 * CRSF brings its own telemetry although SMARTPORT is the default there, so the two rules meet.
 * OSD_HD is a default as well, but defaults are not carried over to the OSD choices, so it is
 * chosen only if the board had it.
 */
const options: BuildOptions = {
  radioProtocols: [
    { name: 'CRSF', value: 'CRSF', default: true, includesTelemetry: true },
    { name: 'SBUS', value: 'SBUS' },
  ],
  telemetryProtocols: [
    { name: 'Hub', value: 'HUB' },
    { name: 'SmartPort', value: 'SMARTPORT', default: true },
  ],
  motorProtocols: [{ name: 'DSHOT', value: 'DSHOT', default: true }],
  generalOptions: [
    { name: 'OSD HD', value: 'OSD_HD', default: true, group: 'OSD', groupedName: 'Digital' },
    { name: 'GPS', value: 'GPS', default: true },
    { name: 'Wing', value: 'WING' },
  ],
}
/**
 * Both `Unstable` and `cloudBuild` are needed for a development build, the only kind for which
 * commits are loaded and requested.
 */
const target = {
  target: 'WREN7',
  release: '4.6.0',
  releaseType: 'Unstable',
  cloudBuild: true,
} as TargetRecord
let state: FlasherState

beforeEach(() => {
  vi.restoreAllMocks()
  localStorage.clear()
  setActivePinia(createPinia())
  setExpertMode(true)
  state = createFlasherState()
  // A fresh copy for each test, because a late answer is recognised by the identity of
  // `targetDetail`, not by its content.
  state.targetDetail = { ...target }
  vi.spyOn(buildApi, 'loadOptions').mockResolvedValue(options)
  // Only the first line of the message becomes the label, here 'Fly'.
  vi.spyOn(buildApi, 'loadCommits').mockResolvedValue([{ sha: 'a1', message: 'Fly\n\nHigher' }])
})

const load = () => loadBuildOptions(state, '4.6.0')
/**
 * Joined in the order of the request: the fixed word, radio, telemetry, OSD, motor, then the
 * general options. Protocols with an empty value, such as no OSD, leave no gap.
 */
const requested = () => buildRequest(state.build, target).options.join(' ')

// What the board has goes before the defaults, and a saved radio protocol before both if the
// release offers it; 'GONE' is not offered, so CRSF stays. In the last row the board names its
// options, so WING replaces the default GPS, while the motor protocol, which it does not name,
// falls back to DSHOT.
it.each([
  { ofBoard: [], saved: undefined, request: 'CLOUD_BUILD CRSF -1 DSHOT GPS' },
  { ofBoard: [], saved: 'SBUS', request: 'CLOUD_BUILD SBUS SMARTPORT DSHOT GPS' },
  { ofBoard: [], saved: 'GONE', request: 'CLOUD_BUILD CRSF -1 DSHOT GPS' },
  {
    ofBoard: ['SBUS', 'HUB', 'OSD_HD', 'WING'],
    saved: undefined,
    request: 'CLOUD_BUILD SBUS HUB OSD_HD DSHOT WING',
  },
])('chooses what the board $ofBoard and the pilot $saved had', async (given) => {
  // Both sources are read while the options load, so they have to be in place before.
  useFlightControllerStore().config.buildOptions = given.ofBoard
  if (given.saved) localStorage.setItem('ffRadioProtocol', JSON.stringify(given.saved))
  await load()
  expect(requested()).toBe(given.request)
})

it('leaves telemetry to a radio protocol that brings its own', async () => {
  await load()
  const { protocolOptions, selectedProtocols } = state.build
  const offered = () => protocolOptions.telemetry.map(({ value }) => value).join()
  // The entry '-1' exists only while the chosen radio protocol includes telemetry, and it is then
  // chosen in place of SMARTPORT.
  expect([selectedProtocols.telemetry, offered()]).toEqual(['-1', '-1,HUB,SMARTPORT'])
  selectProtocol(state.build, 'radio', 'SBUS')
  // With '-1' gone, the choice returns to the default SMARTPORT, not to HUB, which is merely first
  // in the list.
  expect([selectedProtocols.telemetry, offered()]).toEqual(['SMARTPORT', 'HUB,SMARTPORT'])
  expect(localStorage.getItem('ffRadioProtocol')).toBe('"SBUS"')
})

it.each([
  { what: 'a core build', core: true, cloudBuild: true },
  { what: 'a ready-made release', core: false, cloudBuild: false },
])('asks for no options with $what', async ({ core, cloudBuild }) => {
  await load()
  // Set after loading, which resets the core build and the commit. Either a core build or a
  // release without cloud build is enough to leave out words and commit.
  state.build.coreBuildMode = core
  state.build.customDefines = 'USE_X'
  state.build.selectedCommit = 'a1'
  expect(buildRequest(state.build, { ...target, cloudBuild })).toEqual({
    target: 'WREN7',
    release: '4.6.0',
    options: ['CORE_BUILD'],
  })
})

it('takes words and commits from experts only', async () => {
  await load()
  // Splitting at blanks gives empty words at both ends, which must not reach the request.
  state.build.customDefines = '  USE_X  USE_Y=2 '
  state.build.selectedCommit = 'a1'
  expect(requested()).toMatch(/GPS USE_X USE_Y=2$/)
  expect(buildRequest(state.build, target).commit).toBe('a1')
  // A stable release takes no commit, even from an expert.
  expect(buildRequest(state.build, { ...target, releaseType: 'Stable' }).commit).toBeUndefined()
  setExpertMode(false)
  expect(requested()).toMatch(/GPS$/)
  expect(buildRequest(state.build, target).commit).toBeUndefined()
})

// Digits, with or without '#', are the number of a pull request. 'a1' is already in the loaded
// list, so it keeps the label 'Fly' from there.
it.each([
  ['#123 ', 'PR #123', 'pull/123/head'],
  ['77', 'PR #77', 'pull/77/head'],
  ['a1', 'Fly', 'a1'],
  ['wind-hold', 'wind-hold', 'wind-hold'],
])('builds the commit that a pilot types: %s', async (typed, label, value) => {
  await load()
  onCommitCreate(state.build, typed)
  // Typed twice, it must still be listed once.
  onCommitCreate(state.build, typed)
  expect(state.build.selectedCommit).toBe(value)
  const { commitOptions } = state.build
  expect(commitOptions.filter((one) => one.value === value)).toEqual([{ label, value }])

  // The next release has other commits.
  await load()
  expect(state.build.selectedCommit).toBeUndefined()
})

// A missing answer and one with a null entry in a list are both turned into errors, so all three
// cases take the same path as a failed request.
it.each<[string, () => Promise<BuildOptions | null>]>([
  ['nothing', async () => null],
  ['an error', () => Promise.reject(new TypeError('Failed to fetch'))],
  [
    'another shape',
    async () => ({ ...options, motorProtocols: [null] }) as unknown as BuildOptions,
  ],
])('can be asked again after %s', async (_, answer) => {
  expectErrors(/^Failed to load build options/)
  // Holds for one call only. The second load gets the usual options from `beforeEach` again.
  vi.mocked(buildApi.loadOptions).mockImplementationOnce(answer)
  await load()
  expect(state.build.lists).toBe('missing')
  await load()
  expect(state.build.lists).toBe('loaded')
})

it('drops the options of a release that is no longer chosen', async () => {
  let answer: (options: BuildOptions) => void = () => {}
  // The first load waits on this promise until the test calls `answer`; the second one gets the
  // usual options at once.
  vi.mocked(buildApi.loadOptions).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  const first = load()
  // A new object in `targetDetail` is what makes the first load outdated.
  state.targetDetail = { ...target, release: '4.5.0' }
  await load()
  answer({ ...options, motorProtocols: [] })
  await first
  // The late answer has no motor protocols, so a length of 1 shows that it was not taken over.
  expect(state.build.protocolOptions.motor).toHaveLength(1)
})
