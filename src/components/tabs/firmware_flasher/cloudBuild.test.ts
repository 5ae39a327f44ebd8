// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { buildApi } from '@/account/buildApi'
import type { BuildStatus, TargetRecord } from '@/account/buildApi'
import { DeviceHandler } from '@/connection/deviceHandler'
import { dfuProtocol } from '@/connection/dfuProtocol'
import { dfuFlasher } from '@/flasher/dfu/dfuFlasher'
import { fileAccess } from '@/shell/files'
import { setConfig } from '@/shell/settings'
import { hexFile } from '../../../../test/board/chip/hexFile'
import { abandonBuild, commitDateText } from './cloudBuild'
import { createFlasherState } from './flasherState'
import type { FlasherState } from './flasherState'
import { handleExitDfu, onDeviceRemoved } from './flashing'
import { handleLoadFile, handleLoadRemoteFile, processFile, setBoardConfig } from './loadFirmware'

/**
 * Runs cloud builds against a scripted build service, from the pilot's request until the firmware
 * is loaded or a reason is shown. The setup before the tests fakes the clock and the request and
 * download calls, `script` decides what the status question is answered, and `load` drives the
 * clock until nobody waits for the build any more. A test therefore calls `script` before `load`,
 * and then reads the outcome from the shared `state`. Messages are compared as bare keys, since
 * `t` hands back its key here.
 */
const build = { key: 'k', url: '/api/builds/k/hex', file: 'wren.hex' }
const firmware = hexFile([{ address: 0x08000000, data: new Uint8Array(16) }])
/**
 * Its configuration says `a = 1` while the answer `success` says `a = 2`, so a test can tell
 * whether the loaded defaults came from the chosen board or from the finished build. `cloudBuild`
 * has to be true, as the request would otherwise go straight to the download without asking for a
 * status.
 */
const target = {
  target: 'WREN7',
  release: '4.6.0',
  releaseType: 'Stable',
  cloudBuild: true,
  configuration: ['set a = 1'],
  date: 'long ago',
} as TargetRecord

let state: FlasherState
let asked: number
let requests: object[]

// The fake clock must be in place before a build starts, because the waits between two questions
// are timers. Replacing the mocks here also sets their call counts back to zero, which the checks
// on the number of downloads rely on.
beforeEach(() => {
  vi.restoreAllMocks()
  vi.useFakeTimers()
  setActivePinia(createPinia())
  DeviceHandler.devicePicker.selectedDevice = 'usb_A'
  state = createFlasherState()
  state.targetDetail = target
  state.build.lists = 'loaded'
  state.build.selectedProtocols.osd = 'USE_OSD_SD'
  requests = []
  vi.spyOn(buildApi, 'requestBuild').mockImplementation(async (request) => {
    requests.push(request)
    return build
  })
  vi.spyOn(buildApi, 'loadTargetFirmware').mockImplementation(async () =>
    new TextEncoder().encode(firmware),
  )
})
afterEach(() => vi.useRealTimers())

type Answer = BuildStatus | null | Promise<BuildStatus | null>
const queued = { status: 'queued' }
const success = { status: 'success', configuration: ['set a = 2'], commitHash: '9f3c1ab' }
/**
 * Never settles, so a question answered with it stays open until the next tick wins the race
 * against it.
 */
const silence = new Promise<null>(() => {})
const late = (seconds: number, answer: BuildStatus) =>
  new Promise<BuildStatus>((resolve) => setTimeout(() => resolve(answer), seconds * 1000))

/** What the service says when it is asked for the nth time. */
function script(answer: (time: number) => Answer) {
  // Counting starts anew with each script, so a second `load` in the same test meets the first
  // answer again. The first question has the number 1, not 0.
  asked = 0
  vi.spyOn(buildApi, 'requestBuildStatus').mockImplementation(async () => answer(++asked))
}

/** Loads online; gives after how many seconds that was over. */
async function load(meanwhile = () => {}) {
  const loading = handleLoadRemoteFile(state)
  let seconds = 0
  // Advancing by 0 ms lets the promises that are already settled run through. A build that the
  // service had ready is over by then and counts as 0 seconds. `meanwhile` runs before each
  // further second, so it sees the states in between but not the final one.
  for (await vi.advanceTimersByTimeAsync(0); state.cloudBuild.isAwaited; seconds++) {
    meanwhile()
    await vi.advanceTimersByTimeAsync(1000)
  }
  await loading
  return seconds
}

const stage = () => state.cloudBuild.cloudTargetStatusText.replace('firmwareFlasherCloudBuild', '')

it.each<{ what: string; answer: (time: number) => Answer; seconds: number; ends: string }>([
  { what: 'was built before', answer: () => success, seconds: 0, ends: 'SuccessCached' },
  {
    what: 'is built',
    // Questions go out at 0, 5, 10 and 15 seconds, and the fourth one brings the success.
    answer: (time) => [queued, queued, { ...queued, timeOut: 60 }, success][time - 1] ?? null,
    seconds: 15,
    ends: 'Success',
  },
  {
    what: 'is built while every answer takes its time',
    // Each answer takes 12 seconds, longer than a tick of 5. The first is in at 12, the second is
    // asked at 17 and in at 29, the third is asked at the next tick at 32 and in at 44. A question
    // that is still open is not asked again, otherwise its late answer would be lost.
    answer: (time) => (time < 3 ? late(12, queued) : late(12, success)),
    seconds: 44,
    ends: 'Success',
  },
  {
    what: 'cannot be built',
    answer: (time) => (time < 3 ? queued : { status: 'error' }),
    seconds: 10,
    ends: 'Fail',
  },
  { what: 'stays in the queue', answer: () => queued, seconds: 120, ends: 'FailTimeOut' },
  {
    what: 'takes longer than the service had said',
    // The third question, at 10 seconds, brings the time limit and sets the tick count back to 1.
    // With 300 seconds the limit is 60 ticks, passed 60 intervals later: 10 + 300 = 310.
    answer: (time) => (time < 3 ? queued : { ...queued, timeOut: 300 }),
    seconds: 310,
    ends: 'FailTimeOut',
  },
  {
    what: 'is with a service that has died',
    // A rejected question counts as no answer and leaves the waiting going. The count starts at 1
    // and has to exceed 120 / 5 = 24, which happens at the 24th tick, after 120 seconds.
    answer: (time) => (time === 1 ? queued : Promise.reject(new TypeError('Failed to fetch'))),
    seconds: 120,
    ends: 'FailTimeOut',
  },
  {
    what: 'is with a service that falls silent',
    // Takes one tick longer than a rejection, since the last question at 120 seconds is only given
    // up when the next tick comes at 125.
    answer: (time) => (time === 1 ? queued : silence),
    seconds: 125,
    ends: 'FailTimeOut',
  },
  {
    what: 'is with a service that talks of other things',
    // A string has no `status` text, so it is treated like silence and not like a failed build.
    answer: () => 'Welcome!' as unknown as null,
    seconds: 120,
    ends: 'FailTimeOut',
  },
])('ends for firmware that $what', async ({ answer, seconds, ends }) => {
  script(answer)
  expect(await load()).toBe(seconds)
  const isBuilt = ends.startsWith('Success')
  expect([stage(), state.cloudBuild.cloudBuildProgress]).toEqual([ends, isBuilt ? 100 : 0])
  expect(buildApi.loadTargetFirmware).toHaveBeenCalledTimes(Number(isBuilt))
  expect(state.firmware?.target?.commitHash).toBe(isBuilt ? '9f3c1ab' : undefined)
  expect(state.message?.type).toBe(isBuilt ? 'NEUTRAL' : 'INVALID')

  // Whatever it was, it can be tried again.
  script(() => success)
  // This time the first answer is a success, so the earlier failure must not have left anything
  // behind that blocks a new request.
  await load()
  expect(state.firmware?.name).toBe('wren.hex')
})

it('shows how far the build is', async () => {
  const seen = new Set<string>()
  // The questions 2 to 7 show 5 percent a tick, held at 20. Question 8 brings a time limit and
  // sets the ticks back to 1, which gives 100 / 6, rounded to 17. From the sixth tick on the value
  // is held at 90, so that 100 is left for the success.
  script((time) => (time < 8 ? queued : time < 16 ? { ...queued, timeOut: 60 } : success))
  await load(() => seen.add(`${stage()} ${Math.round(state.cloudBuild.cloudBuildProgress)}`))
  expect([...seen]).toEqual([
    ...['Queued 0', 'Queued 10', 'Queued 15', 'Queued 20', 'Processing 17', 'Processing 33'],
    ...['Processing 50', 'Processing 67', 'Processing 83', 'Processing 90'],
  ])
})

it.each([
  { last: queued, ends: 'FailCancel' },
  { last: silence, ends: 'FailCancel' },
  { last: success, ends: 'Success' },
])('gives up at once when the pilot cancels, unless it is done: $ends', async ({ last, ends }) => {
  script((time) => (time === 1 ? queued : last))
  // The cancel comes before the first second has passed and ends the running tick early. One more
  // question is still asked: a success counts even now, and an open question is dropped with the
  // next tick, hence at most 5 seconds.
  const seconds = await load(() => state.cloudBuild.handleCancelBuild?.())
  expect([seconds <= 5, stage()]).toEqual([true, ends])
  expect(state.cloudBuild.handleCancelBuild).toBeNull()
  expect(state.message?.type).toBe('NEUTRAL')
})

it('ends with the tab', async () => {
  script((time) => (time < 3 ? queued : success))
  void handleLoadRemoteFile(state)
  await vi.advanceTimersByTimeAsync(5000)
  // Two questions have been asked by now, at 0 and 5 seconds. Abandoning wakes the waiting loop,
  // which leaves before it asks a third time, so the count stays at 2.
  abandonBuild(state.cloudBuild)
  await vi.advanceTimersByTimeAsync(60_000)
  expect([asked, state.firmware]).toEqual([2, null])
})

it.each([
  { file: undefined, firmware: 'wren.hex', config: 'set a = 2' },
  { file: 'mine.hex', firmware: 'mine.hex', config: 'set a = 1' },
  { file: 'mine.txt', firmware: 'wren.hex', config: 'set mine = 1' },
])('goes on when the pilot chooses a file meanwhile, unless it is firmware: $file', async (end) => {
  const { file } = end
  // The build ends at 15 seconds, well after the pilot has chosen his file at 5.
  script((time) => (time < 4 ? queued : success))
  const loading = handleLoadRemoteFile(state)
  const chosen = file ? { name: file, _blob: undefined as never } : undefined
  vi.spyOn(fileAccess, 'pickOpenFile').mockResolvedValue(chosen)
  vi.spyOn(fileAccess, 'readFile').mockResolvedValue(
    file === 'mine.hex' ? firmware : 'set mine = 1',
  )
  await vi.advanceTimersByTimeAsync(5000)
  await handleLoadFile(state)
  await vi.advanceTimersByTimeAsync(60_000)
  await loading
  expect([state.firmware?.name, state.config]).toEqual([end.firmware, end.config])
  expect(state.message?.text).toContain('Loaded')
})

it('has the defaults of its board, whatever was chosen when it ended', async () => {
  script((time) => (time < 3 ? queued : success))
  const loading = handleLoadRemoteFile(state)
  vi.spyOn(fileAccess, 'pickOpenFile').mockImplementation(async () => {
    // Holds the file dialog open until the build is done, so the damaged file is read when the new
    // firmware and its defaults are already in place.
    await loading
    return { name: 'damaged.txt', _blob: undefined as never }
  })
  vi.spyOn(fileAccess, 'readFile').mockResolvedValue('set mine = \u{1f985}')
  await vi.advanceTimersByTimeAsync(5000)
  const choosing = handleLoadFile(state)
  await vi.advanceTimersByTimeAsync(20_000)
  await choosing
  expect([state.firmware?.name, state.config]).toEqual(['wren.hex', 'set a = 2'])
  expect(state.message?.text).toBe('firmwareFlasherConfigCorrupted')
})

it('is loaded all the same while a board leaves DFU mode', async () => {
  script((time) => (time < 3 ? queued : success))
  const loading = handleLoadRemoteFile(state)
  vi.spyOn(dfuProtocol, 'requestPermission').mockResolvedValue({ path: 'usb_A' })
  DeviceHandler.currentUsbPorts = [{ path: 'usb_A' }]
  vi.spyOn(dfuFlasher, 'exitDfu').mockImplementation(async () => {
    await loading
    // The port goes 300 ms after the board has left DFU mode, when the firmware has already
    // arrived. That removal must not take the firmware along.
    setTimeout(() => {
      DeviceHandler.currentUsbPorts = []
      onDeviceRemoved(state, 'usb_A')
    }, 300)
    return 'success'
  })
  await vi.advanceTimersByTimeAsync(5000)
  const leaving = handleExitDfu(state)
  await vi.advanceTimersByTimeAsync(20_000)
  await leaving
  expect(state.firmware?.name).toBe('wren.hex')
  expect(state.message?.text).toBe('firmwareFlasherFirmwareOnlineLoaded')
})

it('builds nothing from options that it does not know', async () => {
  script(() => success)
  state.build.lists = 'missing'
  await load()
  expect(requests).toEqual([])
  state.build.coreBuildMode = true
  await load()
  expect(requests).toMatchObject([{ options: ['CORE_BUILD'] }])
})

it('builds once, however often the pilot asks', async () => {
  script((time) => (time < 3 ? queued : success))
  // Asks again with every second that passes, while the first request is still on its way.
  await load(() => void handleLoadRemoteFile(state))
  expect([requests.length, asked]).toEqual([1, 3])
})

it.each([
  {
    what: 'request',
    method: 'requestBuild' as const,
    text: 'firmwareFlasherCloudBuildRequestFailed',
  },
  {
    what: 'download',
    method: 'loadTargetFirmware' as const,
    text: 'firmwareFlasherFailedToLoadOnlineFirmware',
  },
])('tells of a failed $what', async ({ method, text }) => {
  script(() => success)
  // Rejects every call, so the second attempt at a download fails as well.
  vi.spyOn(buildApi, method).mockRejectedValue(new TypeError('Failed to fetch'))
  await load()
  expect(state.message).toEqual({ text, type: 'INVALID' })
})

it('gives the reason when the pilot has switched the network off', async () => {
  script((time) => (time === 1 ? queued : null))
  const off = { text: 'firmwareFlasherCloudBuildFailOffline', type: 'INVALID' }
  // The status question gives nothing more, so the wait runs to its time limit. Only then is the
  // network looked at, and the reason becomes the switched-off network instead of the time-out.
  await load(() => setConfig({ meteredConnection: true }))
  expect(state.message).toEqual(off)
  vi.mocked(buildApi.requestBuild).mockResolvedValue(null)
  await load()
  expect(state.message).toEqual(off)
  // Put back for the tests that follow, which need the network to count as usable.
  setConfig({ meteredConnection: false })
})

it('loads again after a download that broke off', async () => {
  script(() => success)
  vi.mocked(buildApi.loadTargetFirmware).mockResolvedValueOnce(null)
  // The 4 seconds are the pause before the second attempt.
  expect(await load()).toBe(4)
  expect(state.firmware?.name).toBe('wren.hex')
})

it('gives a board its own defaults, and none of another', async () => {
  script(() => success)
  await load()
  expect(state.config).toBe('set a = 2')

  // Chosen while the first was being built.
  script((time) => (time < 3 ? queued : { status: 'success' }))
  const other = { ...target, target: 'LARK', configuration: ['set lark = 1'] }
  await load(() => (state.targetDetail = other))
  expect([state.firmware?.target?.target, state.config]).toEqual(['WREN7', 'set a = 1'])
  state.targetDetail = { ...other, configuration: [] }
  await load()
  expect(state.config).toBeNull()

  // From here on the configuration is the pilot's own file, which neither a build nor a local
  // firmware may replace.
  setBoardConfig(state, ['set mine = 1'], 'mine.txt')
  state.targetDetail = other
  await load()
  expect(state.config).toBe('set mine = 1')
  processFile(state, firmware, 'local.hex')
  expect(state.config).toBe('set mine = 1')
})

// The date has no offset and is thus read as local time, so the expected text holds in any time
// zone. An unreadable or absent date turns into "Invalid Date", which has no fifth word for the
// time and gives an empty text.
it.each([
  ['2025-03-07T14:05:00', '07-Mar-2025 14:05'],
  ['soon', ''],
  [undefined, ''],
])('writes the date of a commit: %s', (date, text) => {
  expect(commitDateText(date)).toBe(text)
})
