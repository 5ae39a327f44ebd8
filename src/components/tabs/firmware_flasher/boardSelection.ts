import { compareBuild, valid } from 'semver'
import type { Target, TargetReleases } from '@/account/buildApi'
import { isSameBoard } from '@/flasher/boardDetector'
import { addresses } from '@/shell/addresses'
import { isExpertMode } from '@/shell/expertMode'
import { t } from '@/shell/i18n'
import { getConfig } from '@/shell/settings'
import { toSemantic } from '@/shell/versions'

/** Which boards and releases there are to choose from. */

export type Release = TargetReleases['releases'][number]

export interface BoardSelection {
  /** All that the build service has firmware for. */
  targets: Target[]
  selectedBoard: string | undefined
  /** The releases to choose from, newest first. */
  firmwareVersionOptions: Release[]
  selectedFirmwareVersion: string | undefined
  /** 0 shows stable releases, 1 candidates too, 2 also development builds. */
  selectedBuildType: number
  showDevelopmentReleases: boolean
  /** Whether the build service has answered to the last choice. */
  lists: 'loading' | 'loaded' | 'missing'
  /** Changes with every choice, after which earlier answers are of no use. */
  choice: symbol
  detectingBoard: boolean
}

export function createBoardSelection(): BoardSelection {
  const settings = getConfig(['selected_build_type', 'show_development_releases'])
  return {
    targets: [],
    selectedBoard: undefined,
    firmwareVersionOptions: [],
    selectedFirmwareVersion: undefined,
    selectedBuildType: Number(settings.selected_build_type) || 0,
    showDevelopmentReleases: Boolean(settings.show_development_releases),
    lists: 'loading',
    choice: Symbol(),
    detectingBoard: false,
  }
}

/** What the build service says of a board: its heading in the menu, in this order, and the note on it. */
const groups = {
  supported: [
    'firmwareFlasherOptionLabelVerifiedPartner',
    'firmwareFlasherOptionLabelVerifiedPartner',
  ],
  unsupported: [
    'firmwareFlasherOptionLabelVendorCommunity',
    'firmwareFlasherOptionLabelNotQualified',
  ],
  legacy: ['firmwareFlasherOptionLabelLegacy', 'firmwareFlasherOptionLabelLegacyTarget'],
} as const

const isKnown = (group: string): group is keyof typeof groups => Object.hasOwn(groups, group)

export interface BoardGroup {
  title: string
  boards: string[]
}

/** Those that the application does not know come last, as they come. */
export function groupBoards(targets: readonly Target[]): BoardGroup[] {
  const boards = new Map<string, string[]>(Object.keys(groups).map((group) => [group, []]))
  for (const { target, group } of targets) {
    const key = group || 'unsupported'
    const names = boards.get(key) ?? []
    names.push(target)
    boards.set(key, names)
  }
  const { compare } = new Intl.Collator()
  return [...boards].map(([group, names]) => ({
    title: isKnown(group) ? t(groups[group][0]) : group,
    boards: names.sort(compare),
  }))
}

interface MenuItem {
  /** Without one, it is a board to choose. */
  type?: 'separator' | 'label'
  label?: string
  value?: string
}

/** The boards whose name holds the typed text, under their headings. */
export function getSelectMenuItems(groups: readonly BoardGroup[], searchTerm: string): MenuItem[] {
  const wanted = searchTerm.trim().toLowerCase()
  const items = groups.flatMap(({ title, boards }): MenuItem[] => {
    const found = boards.filter((board) => board.toLowerCase().includes(wanted))
    return found.length === 0
      ? []
      : [
          { type: 'separator' },
          { type: 'label', label: title },
          ...found.map((board) => ({ label: board, value: board })),
        ]
  })
  return items.slice(1)
}

/** How far a board can be trusted to work with the firmware. */
export function getTargetQualification({ group }: Target) {
  const known = isKnown(group) ? group : 'unsupported'
  return { text: t(groups[known][1]), isVerified: known === 'supported' }
}

export const findTarget = (targets: readonly Target[], name: string) =>
  targets.find(({ target }) => target === name) ??
  targets.find(({ target }) => isSameBoard(target, name))

/** The page on a board, where the documentation has an address. */
export const getSupportUrlForTarget = (target: string) =>
  addresses.documentation &&
  `${addresses.documentation}/docs/wiki/boards/current/${encodeURIComponent(target)}`

/** By their number. */
export const buildTypes = [
  'firmwareFlasherOptionLabelShowReleases',
  'firmwareFlasherOptionLabelShowAllReleases',
  'firmwareFlasherOptionLabelShowDevelopmentReleases',
] as const

/** The least finished releases that this pilot is offered. */
export function highestBuildType({ showDevelopmentReleases }: BoardSelection): number {
  if (!showDevelopmentReleases) return 0
  return isExpertMode() ? 2 : 1
}

/** From which build type on a release is shown. */
const leastBuildType: Record<string, number> = { Stable: 0, ReleaseCandidate: 1, Unstable: 2 }

/** Newest first; what bears no version comes last. */
function byVersion(...releases: [Release, Release]): number {
  const [a = '', b = ''] = releases.map(({ release }) => toSemantic(release))
  if (valid(a) && valid(b)) return compareBuild(b, a)
  return Number(Boolean(valid(b))) - Number(Boolean(valid(a)))
}

export const offeredReleases = (releases: readonly Release[], buildType: number) =>
  releases
    .filter(({ type, withdrawn }) => !withdrawn && (leastBuildType[type] ?? Infinity) <= buildType)
    .sort(byVersion)
