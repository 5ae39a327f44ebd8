import { inject, provide, reactive, watch } from 'vue'
import type { InjectionKey } from 'vue'
import type { TargetRecord } from '@/account/buildApi'
import { DeviceHandler } from '@/connection/deviceHandler'
import type { DeviceDescription } from '@/connection/deviceHandler'
import type { Backup } from '@/flasher/backup'
import type { Firmware } from '@/flasher/firmwareFile'
import type { FlashMessageType, FlashOutcome } from '@/flasher/flashReport'
import { getConfig } from '@/shell/settings'
import { createBoardSelection } from './boardSelection'
import type { BoardSelection } from './boardSelection'
import { createBuildChoices } from './buildOptions'
import type { BuildChoices } from './buildOptions'
import { createCloudBuild } from './cloudBuild'
import type { CloudBuild } from './cloudBuild'

/** What all parts of the flasher work on, from the moment the tab opens until it closes. */

export type FlasherStep = 'board-build' | 'flash'

export interface FlashMessage {
  text: string
  type: FlashMessageType
}

/** A question that only its buttons close. */
export interface FlasherQuestion {
  title: string
  /** HTML. */
  text: string
  yes: string
  /** What the pilot had better say yes to. */
  better?: { label: string; choose: () => void }
  no: string
  /** What the pilot has to confirm first, as HTML. */
  acknowledgement?: string
  answer: (yes: boolean) => void
}

export interface FlasherState {
  activeFlasherStep: FlasherStep

  boards: BoardSelection
  build: BuildChoices
  cloudBuild: CloudBuild

  /** The loaded firmware. It can be flashed as often as the pilot likes. */
  firmware: Firmware | null
  /** Goes into the firmware, as the defaults of the flashed board. */
  config: string | null
  /** The pilot's own file of that name; without one, the configuration belongs to the board. */
  configFilename: string | null
  /** The chosen board and release, as the build service describes them. */
  targetDetail: TargetRecord | null

  /** From the start of a run until the device has been let go. Nothing else can be started. */
  isRunning: boolean
  /** A file is being chosen or read, or a board is asked for its name. */
  isLoading: boolean
  /** How the last flash has ended. */
  lastOutcome: FlashOutcome | null
  /** What is loaded, or why nothing is. Until something has been, the pilot is told how to. */
  message: FlashMessage | null
  /** What the run under way says. */
  runMessage: FlashMessage
  /** In percent. */
  flashProgressValue: number
  lastFlashResult: FlashMessage | null
  question: FlasherQuestion | null

  /** What can be given back, and to whom, until that is done or another board is flashed. */
  backup: (Backup & { board: DeviceDescription; isFlashed?: boolean }) | null
  restoreInProgress: boolean

  noRebootSequence: boolean
  flashOnConnect: boolean
  eraseChip: boolean
  flashManualBaud: boolean
  flashManualBaudRate: number
}

export function createFlasherState(): FlasherState {
  const settings = getConfig([
    'no_reboot_sequence',
    'erase_chip',
    'flash_manual_baud',
    'flash_manual_baud_rate',
  ])
  const state = reactive<FlasherState>({
    activeFlasherStep: 'board-build',
    boards: createBoardSelection(),
    build: createBuildChoices(),
    cloudBuild: createCloudBuild(),
    firmware: null,
    config: null,
    configFilename: null,
    targetDetail: null,
    isRunning: false,
    isLoading: false,
    lastOutcome: null,
    message: null,
    runMessage: { text: '', type: 'NEUTRAL' },
    flashProgressValue: 0,
    lastFlashResult: null,
    question: null,
    backup: null,
    restoreInProgress: false,
    noRebootSequence: Boolean(settings.no_reboot_sequence),
    flashOnConnect: false,
    eraseChip: Boolean(settings.erase_chip),
    flashManualBaud: Boolean(settings.flash_manual_baud),
    flashManualBaudRate: Number(settings.flash_manual_baud_rate) || 256_000,
  })
  // Where another device has gone, a flashed board may come back, if it can say which one it is.
  watch(
    [() => DeviceHandler.currentSerialPorts, () => state.backup],
    ([ports, backup]) => {
      if (!backup?.board.deviceIdentifier) return
      const isThere = (path: string) => ports.some((port) => port.path === path)
      backup.board.others = backup.board.others.filter(isThere)
    },
    { flush: 'sync' },
  )
  return state
}

/** Whether the flasher has its hands full. Firmware that is being built keeps it from nothing else. */
export const isBusy = ({ isRunning, isLoading, restoreInProgress }: FlasherState) =>
  isRunning || isLoading || restoreInProgress

const flasherState: InjectionKey<FlasherState> = Symbol('flasherState')

export function provideFlasherState(): FlasherState {
  const state = createFlasherState()
  provide(flasherState, state)
  return state
}

/** For the parts below the tab. */
export function useFlasherState(): FlasherState {
  const state = inject(flasherState)
  if (!state) {
    throw new Error('flasherState is not provided; mount this inside FirmwareFlasherTab')
  }
  return state
}

const ringColors = {
  NEUTRAL: 'primary',
  ACTION: 'primary',
  VALID: 'success',
  VERIFYING: 'success',
  FLASHING: 'warning',
  INVALID: 'error',
  ERASING: 'error',
} as const
export const flashRingColor = (type: FlashMessageType) => ringColors[type]

/** Asks within the tab. A question that is still open at the end of its run counts as declined. */
export const ask = (state: FlasherState, question: Omit<FlasherQuestion, 'answer'>) =>
  new Promise<boolean>((resolve) => {
    state.question = {
      ...question,
      answer(yes) {
        state.question = null
        resolve(yes)
      },
    }
  })
