import { buildApi } from '@/account/buildApi'
import type { Target, TargetRecord } from '@/account/buildApi'
import { DeviceHandler } from '@/connection/deviceHandler'
import { readBoardName } from '@/flasher/boardDetector'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { confirmDevice } from '@/msp/session/otherWindows'
import { addresses } from '@/shell/addresses'
import { useConnectionStore } from '@/shell/connection'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { isOnlineAndUnmetered, removeConfig, setConfig } from '@/shell/settings'
import { findTarget, offeredReleases } from './boardSelection'
import type { BoardSelection, Release } from './boardSelection'
import { loadBuildOptions } from './buildOptions'
import { createCloudBuild } from './cloudBuild'
import { isBusy } from './flasherState'
import type { FlasherState } from './flasherState'
import { isSerialPort } from './flashing'
import { setDefaultConfig } from './loadFirmware'

/** What follows when a pilot chooses a board or a release, or has his board detected. */

const logHead = '[FIRMWARE_FLASHER]'

/**
 * Asks the build service what follows from a choice. Gives null when it has no answer, and nothing
 * when the pilot has chosen anew meanwhile.
 */
async function ask<T>(boards: BoardSelection, question: () => Promise<T | null>) {
  const choice = Symbol()
  boards.choice = choice
  boards.lists = 'loading'
  let answer: T | null = null
  try {
    if (addresses.build && isOnlineAndUnmetered()) answer = await question()
  } catch (error) {
    console.error(logHead, 'The build service has not answered:', error)
  }
  if (boards.choice !== choice) return undefined
  boards.lists = answer ? 'loaded' : 'missing'
  return answer
}

/** The entries of a list that bear a name. A list of another shape, or of none, is no answer. */
function named<T>(list: unknown, name: keyof T): T[] | null {
  if (!Array.isArray(list)) return null
  const entries = list.filter((entry: T | null) => typeof entry?.[name] === 'string')
  return entries.length > 0 ? entries : null
}

export async function loadTargets({ boards }: FlasherState): Promise<void> {
  const targets = await ask(boards, async () =>
    named<Target>(await buildApi.loadTargets(), 'target'),
  )
  if (targets) boards.targets = targets
}

export async function onBoardChange(state: FlasherState, board: string): Promise<void> {
  state.boards.selectedBoard = board
  await loadReleases(state)
}

export async function onFirmwareVersionChange(state: FlasherState, release: string): Promise<void> {
  forgetRelease(state)
  await loadReleaseDetails(state, release)
}

/** Firmware that was built for the choice before goes with it; a file of the pilot's own stays. */
function forgetRelease(state: FlasherState) {
  state.boards.selectedFirmwareVersion = undefined
  state.targetDetail = null
  if (state.firmware?.target) state.firmware = null
  setDefaultConfig(state)
  // A build that is on its way goes on.
  if (state.cloudBuild.isAwaited) return
  state.cloudBuild = createCloudBuild()
  if (!state.firmware) state.message = null
}

/** Offers the releases of the chosen board, and chooses the newest. */
async function loadReleases(state: FlasherState): Promise<void> {
  const { boards } = state
  const { selectedBoard } = boards
  forgetRelease(state)
  boards.firmwareVersionOptions = []
  if (!selectedBoard) return
  const releases = await ask(boards, async () =>
    named<Release>((await buildApi.loadTargetReleases(selectedBoard))?.releases, 'release'),
  )
  if (!releases) return
  boards.firmwareVersionOptions = offeredReleases(releases, boards.selectedBuildType)
  const newest = boards.firmwareVersionOptions[0]
  if (newest) await loadReleaseDetails(state, newest.release)
}

async function loadReleaseDetails(state: FlasherState, release: string): Promise<void> {
  const { boards } = state
  const { selectedBoard = '' } = boards
  boards.selectedFirmwareVersion = release
  const records = await ask(boards, async () =>
    named<TargetRecord>([await buildApi.loadTarget(selectedBoard, release)], 'target'),
  )
  if (!records?.[0]) return
  state.targetDetail = records[0]
  setDefaultConfig(state)
  await loadBuildOptions(state, release)
}

/** Asks again for what the build service has not answered. */
export async function tryAgain(state: FlasherState): Promise<void> {
  const { targets, selectedFirmwareVersion } = state.boards
  if (targets.length === 0) await loadTargets(state)
  else if (selectedFirmwareVersion) await loadReleaseDetails(state, selectedFirmwareVersion)
  else await loadReleases(state)
}

export async function onBuildTypeChange(state: FlasherState, buildType: number): Promise<void> {
  state.boards.selectedBuildType = buildType
  setConfig({ selected_build_type: buildType })
  await loadReleases(state)
}

/** Has the attached board say what it is, and chooses it. */
async function detectBoard(state: FlasherState): Promise<void> {
  const { boards } = state
  const connection = useConnectionStore()
  const fail = (text: string) => writeAppLog(text, { failure: true })
  if (boards.targets.length === 0) await loadTargets(state)
  if (boards.targets.length === 0) return fail(i18n.getMessage('firmwareFlasherNoTargetsLoaded'))
  const { selectedDevice, selectedBauds } = DeviceHandler.devicePicker
  if (!isSerialPort(selectedDevice)) return fail(i18n.getMessage('firmwareFlasherNoValidPort'))
  if (!(await confirmDevice(selectedDevice))) return

  // The page shows both by itself.
  const note = (text: string) => writeAppLog(text, { quiet: true })
  note(i18n.getMessage('firmwareFlasherDetectBoardQuery'))
  state.isLoading = connection.connectLock = true
  const boardName = await readBoardName(selectedDevice, selectedBauds)
  state.isLoading = connection.connectLock = false
  if (!boardName) return fail(i18n.getMessage('firmwareFlasherBoardVerificationFail'))
  const found = findTarget(boards.targets, boardName)
  if (!found) {
    const text = 'firmwareFlasherBoardVerficationTargetNotAvailable'
    return fail(i18n.getMessage(text, { boardName }))
  }
  note(i18n.getMessage('firmwareFlasherBoardVerificationSuccess', { boardName }))
  // The last choice may have been for a craft with another receiver. This one says what it has.
  const { buildOptions } = useFlightControllerStore().config
  if (buildOptions.length > 0) removeConfig('ffRadioProtocol')
  await onBoardChange(state, found.target)
}

export async function handleDetectBoard(state: FlasherState): Promise<void> {
  const isLocked = isBusy(state) || useConnectionStore().connectLock
  const isDemo = DeviceHandler.devicePicker.selectedDevice === 'virtual'
  if (state.boards.detectingBoard || isLocked || isDemo) return
  state.boards.detectingBoard = true
  // Whoever clicks twice wants it once.
  await Promise.all([detectBoard(state), pause(2000)])
  state.boards.detectingBoard = false
}
