import type { Target, TargetReleases } from '@/account/buildApi'

/** Which board, and which release of its firmware. */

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
}

export const createBoardSelection = (): BoardSelection => ({
  targets: [],
  selectedBoard: undefined,
  firmwareVersionOptions: [],
  selectedFirmwareVersion: undefined,
  selectedBuildType: 0,
})

export const getSupportUrlForTarget = (target: string) => target && ''
