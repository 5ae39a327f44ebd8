/*
 * Answers whether a board has a sensor or a firmware part. Sensors come from a bit mask, build
 * options from the list that the board reports. Every build option question first settles whether
 * that list counts at all, and the composable applies the same functions to the connected board.
 */
import { computed } from 'vue'
import { isAtLeast } from '@/shell/versions'
import { bitCheck } from './bits'
import { BUILD_OPTION_CODES } from './buildOptions'
import { useFlightControllerStore } from './flightController'
import type { BoardConfig } from './state'
import { API_VERSION_1_45 } from './versions'

/** What the connected board has: sensors, and parts of the firmware. */

/** The place of each is its bit in `config.activeSensors`. */
const sensors = ['acc', 'baro', 'mag', 'gps', 'sonar', 'gyro', 'opticalflow', 'pitot']

/**
 * The name is checked first because `indexOf` gives -1 for an unknown one, and a shift by -1 would
 * read bit 31.
 */
export const hasSensor = (sensorsDetected: number, name: string): boolean =>
  sensors.includes(name) && bitCheck(sensorsDetected, sensors.indexOf(name))

type Build = Partial<Pick<BoardConfig, 'apiVersion' | 'buildOptions'>>

/**
 * Own keys only, so that an inherited name such as 'toString' does not count as an option.
 */
const isKnown = (option: string) => Object.hasOwn(BUILD_OPTION_CODES, option)
const isListed = ({ buildOptions = [] }: Build, option: string) => buildOptions.includes(option)

/**
 * An empty list means no report, not a board without parts; so does any list below API 1.45.
 */
export const buildOptionsAvailable = ({ apiVersion, buildOptions = [] }: Build): boolean =>
  isAtLeast(apiVersion, API_VERSION_1_45) && buildOptions.length > 0

/** A board that reports nothing is taken to have everything. */
export const hasBuildOption = (config: Build, option: string): boolean =>
  !isKnown(option) || !buildOptionsAvailable(config) || isListed(config, option)

/**
 * Doubt counts as no here: without a usable report this is false where `hasBuildOption` is true.
 */
export const isBuildOptionReported = (config: Build, option: string): boolean =>
  isKnown(option) && buildOptionsAvailable(config) && isListed(config, option)

export function useBuildOptions() {
  const board = useFlightControllerStore()
  return {
    buildOptions: computed(() => board.config.buildOptions),
    buildOptionsAvailable: computed(() => buildOptionsAvailable(board.config)),
    // Reads `board.config` at each call, so the answer follows a config that was replaced since.
    hasBuildOption: (option: string) => hasBuildOption(board.config, option),
  }
}
