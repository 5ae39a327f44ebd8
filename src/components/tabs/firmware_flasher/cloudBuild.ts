import { buildApi } from '@/account/buildApi'
import type { Build, BuildStatus } from '@/account/buildApi'
import type { BuiltTarget } from '@/flasher/firmwareFile'
import { addresses } from '@/shell/addresses'
import { t } from '@/shell/i18n'
import { pause } from '@/shell/pause'
import { isOnlineAndUnmetered } from '@/shell/settings'
import type { FlashMessage } from './flasherState'

/** The firmware that the build service makes, from the request until it is here. */

const logHead = '[CLOUD_BUILD]'

/** Between two questions after a build, in milliseconds. */
const interval = 5000

export interface CloudBuild {
  /** What is being built, or was last. */
  target: BuiltTarget | null
  cloudTargetStatusText: string
  /** In percent. */
  cloudBuildProgress: number
  cloudTargetLogUrl: string
  /** Gives up the build, while the service works on it. */
  handleCancelBuild: (() => void) | null
  /** Somebody waits for the firmware. */
  isAwaited: boolean
}

export const createCloudBuild = (target: BuiltTarget | null = null): CloudBuild => ({
  target,
  cloudTargetStatusText: t('firmwareFlasherCloudBuildPending'),
  cloudBuildProgress: 0,
  cloudTargetLogUrl: '',
  handleCancelBuild: null,
  isAwaited: target !== null,
})

/** Nobody wants the firmware any more. */
export function abandonBuild(cloudBuild: CloudBuild): void {
  cloudBuild.isAwaited = false
  cloudBuild.handleCancelBuild?.()
}

/** A dead line, and an answer without the texts that it must have, are no answer. */
async function answerOf<T extends object>(
  asked: Promise<T | null>,
  texts: (keyof T)[] = [],
): Promise<T | null> {
  try {
    const answer = await asked
    return texts.every((text) => typeof answer?.[text] === 'string') ? answer : null
  } catch (error) {
    console.warn(logHead, 'No answer:', error)
    return null
  }
}

type Failure = 'Fail' | 'FailCancel' | 'FailOffline' | 'FailTimeOut'
type Stage = 'Queued' | 'Processing' | 'Success' | 'SuccessCached' | Failure

function show(cloudBuild: CloudBuild, stage: Stage, percent: number) {
  cloudBuild.cloudTargetStatusText = t(`firmwareFlasherCloudBuild${stage}`)
  cloudBuild.cloudBuildProgress = percent
}

/** Waits for a build that the service does not have yet. */
async function waitForBuild(cloudBuild: CloudBuild, key: string): Promise<BuildStatus | Failure> {
  let isCancelled = false
  let goOn: () => void
  const tick = () =>
    new Promise<null>((resolve) => {
      goOn = () => resolve(null)
      setTimeout(goOn, interval)
    })
  let nextTick = tick()
  cloudBuild.handleCancelBuild = () => {
    cloudBuild.handleCancelBuild = null
    isCancelled = true
    goOn()
  }
  show(cloudBuild, 'Queued', 0)
  let ticks = 1
  let timeOut = 120
  let hasStarted = false
  /** On a slow line an answer takes longer than a tick, and counts all the same. */
  let asked: Promise<BuildStatus | null> | undefined
  for (;;) {
    await nextTick
    if (!cloudBuild.isAwaited) return 'FailCancel'
    nextTick = tick()
    ticks++
    asked ??= answerOf(buildApi.requestBuildStatus(key), ['status']).finally(
      () => (asked = undefined),
    )
    const status = await Promise.race([asked, nextTick])
    if (!status) console.warn(logHead, 'No status response received')
    if (status?.timeOut) {
      if (!hasStarted) ticks = 1
      hasStarted = true
      timeOut = status.timeOut
    }
    if (status?.status === 'success') return status
    if (isCancelled) return 'FailCancel'
    if (ticks > (timeOut * 1000) / interval) {
      return isOnlineAndUnmetered() ? 'FailTimeOut' : 'FailOffline'
    }
    if (status && status.status !== 'queued') return 'Fail'
    if (hasStarted) show(cloudBuild, 'Processing', Math.min(90, (ticks * 100) / 6))
    else show(cloudBuild, 'Queued', Math.min(20, ticks * 5))
  }
}

/** Gives what the service says of a build that it has made. */
async function followBuild(cloudBuild: CloudBuild, key: string): Promise<BuildStatus | Failure> {
  const first = await answerOf(buildApi.requestBuildStatus(key), ['status'])
  const isCached = first?.status === 'success'
  const outcome = isCached ? first : await waitForBuild(cloudBuild, key)
  cloudBuild.handleCancelBuild = null
  cloudBuild.cloudTargetLogUrl = `${addresses.build}/api/builds/${encodeURIComponent(key)}/log`
  if (typeof outcome === 'string') show(cloudBuild, outcome, 0)
  else show(cloudBuild, isCached ? 'SuccessCached' : 'Success', 100)
  return outcome
}

async function download({ url, file }: Build): Promise<Uint8Array | null> {
  const load = () => answerOf(buildApi.loadTargetFirmware(url))
  const data = await load()
  if (data) return data
  console.warn(logHead, `Firmware download failed for ${file}, retrying in 4s`)
  await pause(4000)
  return load()
}

/** "07-Mar-2025 14:05", in the time of the pilot. */
export function commitDateText(date = ''): string {
  const [, month, day, year, time] = new Date(date).toString().split(' ')
  return time ? `${day}-${month}-${year} ${time.slice(0, 5)}` : ''
}

/** Has the service build a firmware, and loads it. Gives what to tell the pilot when there is none. */
export async function requestCloudBuild(
  cloudBuild: CloudBuild,
  { ...target }: BuiltTarget,
  request: object,
): Promise<{ data: Uint8Array; file: string; target: BuiltTarget } | FlashMessage> {
  console.log(logHead, 'Build request:', request)
  const build = await answerOf(buildApi.requestBuild(request), ['key', 'url', 'file'])
  if (!build) {
    const reason = isOnlineAndUnmetered() ? 'RequestFailed' : 'FailOffline'
    return { text: t(`firmwareFlasherCloudBuild${reason}`), type: 'INVALID' }
  }
  console.log(logHead, 'Build response:', build)
  if (target.cloudBuild) {
    const status = await followBuild(cloudBuild, build.key)
    if (typeof status === 'string') {
      const type = status === 'FailCancel' ? 'NEUTRAL' : 'INVALID'
      return { text: cloudBuild.cloudTargetStatusText, type }
    }
    target.configuration = status.configuration ?? target.configuration
    target.date = commitDateText(status.commitDate) || target.date
    target.commitHash = status.commitHash
  }
  const data = await download(build)
  if (data) return { data, file: build.file, target }
  return { text: t('firmwareFlasherFailedToLoadOnlineFirmware'), type: 'INVALID' }
}
