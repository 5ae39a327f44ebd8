import { compareBuild, valid } from 'semver'
import { buildApi } from '@/account/buildApi'
import type { Target, TargetRecord, TargetReleases } from '@/account/buildApi'
import { DeviceHandler } from '@/connection/deviceHandler'
import { detectBoard } from '@/flasher/detectBoard'
import { addresses } from '@/shell/addresses'
import { useConnectionStore } from '@/shell/connection'
import { isExpertMode, setExpertMode } from '@/shell/expertMode'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { getConfig, isOnlineAndUnmetered, setConfig } from '@/shell/settings'
import { loadBuildOptions } from './buildOptions'
import { flashingMessage } from './flasherState'
import type { FlasherState } from './flasherState'
import { setDefaultConfig } from './loadFirmware'

/** Which board, and which release of its firmware. */

export type Release = TargetReleases['releases'][number]

export interface BoardSelection {
  /** All that the build service has firmware for. */
  targets: Target[]
  isLoadingTargets: boolean
  selectedBoard: string | undefined
  detectingBoard: boolean
  /** The releases to choose from, newest first. */
  firmwareVersionOptions: Release[]
  selectedFirmwareVersion: string | undefined
  showDevelopmentReleases: boolean
  /** 0 shows stable releases, 1 candidates too, 2 also development builds. */
  selectedBuildType: number
}

const releaseTypes: Release['type'][] = ['Stable', 'ReleaseCandidate', 'Unstable']

/** Unfinished firmware is for experts. */
export const buildTypeOptions = () =>
  [
    t('firmwareFlasherOptionLabelShowReleases'),
    t('firmwareFlasherOptionLabelShowAllReleases'),
    t('firmwareFlasherOptionLabelShowDevelopmentReleases'),
  ]
    .slice(0, isExpertMode() ? 3 : 2)
    .map((label, value) => ({ label, value }))

export function createBoardSelection(): BoardSelection {
  const settings = getConfig(['show_development_releases', 'selected_build_type'])
  const showDevelopmentReleases = Boolean(settings.show_development_releases)
  const stored = showDevelopmentReleases ? Number(settings.selected_build_type) : 0
  return {
    targets: [],
    isLoadingTargets: false,
    selectedBoard: undefined,
    detectingBoard: false,
    firmwareVersionOptions: [],
    selectedFirmwareVersion: undefined,
    showDevelopmentReleases,
    selectedBuildType: buildTypeOptions()[stored]?.value ?? 0,
  }
}

const hasTexts = (record: unknown, ...names: string[]): boolean =>
  names.every((name) => typeof (record as Record<string, unknown> | null)?.[name] === 'string')

const failureToLoad = () => t('firmwareFlasherFailedToLoadOnlineFirmware')

function tellFailure(state: FlasherState, what: string, error: unknown) {
  console.error('[FIRMWARE_FLASHER]', what, error)
  flashingMessage(state, failureToLoad(), 'INVALID')
}

// The groups

const groups = {
  supported: () => t('firmwareFlasherOptionLabelVerifiedPartner'),
  unsupported: () => t('firmwareFlasherOptionLabelVendorCommunity'),
  legacy: () => t('firmwareFlasherOptionLabelLegacy'),
}
const groupOf = ({ group }: Target): string => group || 'unsupported'

/** The boards by their groups, those that the pilot should look at first on top. */
export function groupTargets(targets: readonly Target[]): { label: string; boards: string[] }[] {
  const found = new Map<string, string[]>(Object.keys(groups).map((group) => [group, []]))
  for (const target of targets) {
    const boards = found.get(groupOf(target)) ?? []
    found.set(groupOf(target), boards)
    boards.push(target.target)
  }
  const labels = new Map<string, () => string>(Object.entries(groups))
  const { compare } = new Intl.Collator()
  return [...found].map(([group, boards]) => ({
    label: labels.get(group)?.() ?? group,
    boards: boards.sort(compare),
  }))
}

interface MenuItem {
  type?: 'separator' | 'label'
  label?: string
  value?: string
}

/** What the menu shows while the pilot looks for a board. */
export function getSelectMenuItems(
  grouped: ReturnType<typeof groupTargets>,
  searchTerm: string,
): MenuItem[] {
  const wanted = searchTerm.trim().toLowerCase()
  return grouped
    .map(({ label, boards }) => ({
      label,
      boards: boards.filter((board) => board.toLowerCase().includes(wanted)),
    }))
    .filter(({ boards }) => boards.length > 0)
    .flatMap(({ label, boards }, i) => [
      ...(i > 0 ? ([{ type: 'separator' }] as const) : []),
      { type: 'label', label } as const,
      ...boards.map((board) => ({ label: board, value: board })),
    ])
}

/** How much its maker and the firmware's developers have to do with each other. */
export function qualificationOf({ boards, targetDetail }: FlasherState) {
  const { selectedBoard, targets } = boards
  if (!selectedBoard) return undefined
  const target = targets.find(({ target }) => target === selectedBoard) ?? targetDetail
  if (target?.group === 'supported') {
    return { text: t('firmwareFlasherOptionLabelVerifiedPartner'), isPartner: true }
  }
  const isLegacy = target?.group === 'legacy'
  const text = isLegacy
    ? 'firmwareFlasherOptionLabelLegacyTarget'
    : 'firmwareFlasherOptionLabelNotQualified'
  return { text: t(text), isPartner: false }
}

/** What there is to read about a board; empty without an address for it. */
export const getSupportUrlForTarget = (target: string) =>
  addresses.documentation &&
  `${addresses.documentation}/docs/wiki/boards/current/${encodeURIComponent(target)}`

// The releases

/** Newest first, and last what is no version at all. */
function byVersion(a: Release, b: Release): number {
  if (!valid(a.release) || !valid(b.release)) {
    return Number(Boolean(valid(b.release))) - Number(Boolean(valid(a.release)))
  }
  return compareBuild(b.release, a.release)
}

export const offeredReleases = (releases: readonly Release[], buildType: number) =>
  releases
    .filter(({ withdrawn, type }) => {
      const rank = releaseTypes.indexOf(type)
      return !withdrawn && rank >= 0 && rank <= buildType
    })
    .sort(byVersion)

/** A release has been chosen: the service tells what it knows of it for this board. */
export async function onFirmwareVersionChange(state: FlasherState): Promise<void> {
  const { boards } = state
  const { selectedBoard, selectedFirmwareVersion } = boards
  const isChosen = () =>
    boards.selectedBoard === selectedBoard &&
    boards.selectedFirmwareVersion === selectedFirmwareVersion
  // Firmware that was built for what was chosen before; a file of the pilot stays.
  if (state.firmware?.target) state.firmware = null
  if (!state.firmware) {
    flashingMessage(state, t('firmwareFlasherLoadFirmwareFile'), 'NEUTRAL')
  }
  state.targetDetail = null
  setDefaultConfig(state, null)
  if (!selectedBoard || !selectedFirmwareVersion) return

  let record: TargetRecord | null
  try {
    record = await buildApi.loadTarget(selectedBoard, selectedFirmwareVersion)
  } catch (error) {
    if (isChosen()) tellFailure(state, 'Failed to load target:', error)
    return
  }
  if (!isChosen()) return
  if (!hasTexts(record, 'target', 'release')) {
    tellFailure(state, 'Failed to load target:', 'the build service does not know it')
    return
  }
  state.targetDetail = record
  if (!state.firmware?.target) setDefaultConfig(state, record)
  await loadBuildOptions(state, selectedFirmwareVersion)
}

/** A board has been chosen: its newest release is what most pilots want. */
export async function onBoardChange(state: FlasherState): Promise<void> {
  const { boards } = state
  const { selectedBoard, selectedBuildType } = boards
  const isChosen = () =>
    boards.selectedBoard === selectedBoard && boards.selectedBuildType === selectedBuildType
  const offer = (releases: Release[]) => {
    boards.firmwareVersionOptions = releases
    boards.selectedFirmwareVersion = releases[0]?.release
    return onFirmwareVersionChange(state)
  }
  const emptied = offer([])
  if (!selectedBoard) return emptied
  try {
    const answer = await buildApi.loadTargetReleases(selectedBoard)
    if (!isChosen()) return
    if (!Array.isArray(answer?.releases)) {
      throw new Error(`The build server lists no releases for ${selectedBoard}`)
    }
    const releases = answer.releases.filter((release) => hasTexts(release, 'release', 'type'))
    await offer(offeredReleases(releases, selectedBuildType))
  } catch (error) {
    if (isChosen()) tellFailure(state, 'Failed to load target releases:', error)
  }
}

/** Loads the boards; the chosen one stays chosen while it is offered. */
export async function loadTargets(state: FlasherState): Promise<void> {
  const { boards } = state
  boards.isLoadingTargets = true
  try {
    const answer = isOnlineAndUnmetered() && addresses.build ? await buildApi.loadTargets() : null
    const targets = Array.isArray(answer) ? answer : []
    boards.targets = targets.filter((target) => hasTexts(target, 'target'))
  } catch (error) {
    console.error('[FIRMWARE_FLASHER] Failed to load targets:', error)
    writeAppLog(i18n.getMessage('firmwareFlasherNoTargetsLoaded'), { failure: true })
  } finally {
    boards.isLoadingTargets = false
  }
  const isOffered = boards.targets.some(({ target }) => target === boards.selectedBoard)
  if (boards.selectedBoard && !isOffered) {
    boards.selectedBoard = undefined
    await onBoardChange(state)
  }
}

export async function onBuildTypeChange(state: FlasherState): Promise<void> {
  setConfig({ selected_build_type: state.boards.selectedBuildType })
  await onBoardChange(state)
}

export async function handleExpertModeChange(state: FlasherState, on: boolean): Promise<void> {
  setExpertMode(on)
  const { boards } = state
  if (buildTypeOptions()[boards.selectedBuildType]) return
  boards.selectedBuildType = 0
  await onBuildTypeChange(state)
}

export async function handleShowDevelopmentReleasesChange(state: FlasherState): Promise<void> {
  const { boards } = state
  setConfig({ show_development_releases: boards.showDevelopmentReleases })
  if (boards.showDevelopmentReleases || boards.selectedBuildType === 0) return
  boards.selectedBuildType = 0
  await onBuildTypeChange(state)
}

// The detection

/** Boards and lists write a name in their own way. */
export function findTarget(targets: readonly Target[], board: string): string | undefined {
  const plain = (name: string) => name.trim().toLowerCase()
  const names = targets.map(({ target }) => target)
  return names.find((name) => name === board) ?? names.find((name) => plain(name) === plain(board))
}

/** Asks the attached board what it is, and chooses that. */
export async function handleDetectBoard(state: FlasherState): Promise<void> {
  const { boards } = state
  const connection = useConnectionStore()
  const { selectedDevice, selectedBauds } = DeviceHandler.devicePicker
  if (boards.detectingBoard || connection.connectLock || selectedDevice.startsWith('virtual'))
    return
  if (!DeviceHandler.portAvailable) {
    return writeAppLog(i18n.getMessage('firmwareFlasherNoValidPort'), { failure: true })
  }
  boards.detectingBoard = true
  connection.connectLock = true
  writeAppLog(i18n.getMessage('firmwareFlasherDetectBoardQuery'))
  let boardName: string | undefined
  try {
    boardName = await detectBoard(selectedDevice, selectedBauds || 115_200)
  } catch (error) {
    console.error('[FIRMWARE_FLASHER] The board has not said what it is:', error)
  } finally {
    connection.connectLock = false
    boards.detectingBoard = false
  }
  if (!boardName) {
    return writeAppLog(i18n.getMessage('firmwareFlasherBoardVerificationFail'), { failure: true })
  }
  const found = findTarget(boards.targets, boardName)
  if (!found) {
    const key = 'firmwareFlasherBoardVerficationTargetNotAvailable'
    return writeAppLog(i18n.getMessage(key, { boardName }), { failure: true })
  }
  writeAppLog(i18n.getMessage('firmwareFlasherBoardVerificationSuccess', { boardName }))
  boards.selectedBoard = found
  await onBoardChange(state)
}
