import { inject, provide, reactive } from 'vue'
import type { InjectionKey } from 'vue'
import type { TargetRecord } from '@/account/buildApi'
import type { DeviceDescription } from '@/connection/deviceHandler'
import type { Backup } from '@/flasher/backup'
import type { Firmware } from '@/flasher/firmwareFile'
import type { FlashMessageType, FlashOutcome } from '@/flasher/flashReport'
import { t } from '@/shell/i18n'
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
  /** A file is being chosen or read, firmware is being built, or a board is asked for its name. */
  isLoading: boolean
  lastOutcome: FlashOutcome | null
  message: FlashMessage
  /** In percent. */
  flashProgressValue: number
  lastFlashResult: FlashMessage | null
  question: FlasherQuestion | null

  /** What can be given back, and to whom, until that is done or another board is flashed. */
  backup: (Backup & { board: DeviceDescription }) | null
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
  return reactive<FlasherState>({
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
    message: { text: t('firmwareFlasherLoadFirmwareFile'), type: 'NEUTRAL' },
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
}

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

/** What is said at the end of a flash stays: whoever looks back at the screen finds it there. */
export function flashingMessage(
  state: FlasherState,
  text: string | null,
  type: FlashMessageType,
): void {
  state.message = { text: text ?? state.message.text, type }
  const isResult = type === 'VALID' || type === 'INVALID' || type === 'ACTION'
  if (isResult && state.isRunning) state.lastFlashResult = state.message
}

export function flashProgress(state: FlasherState, percent: number): void {
  if (Number.isFinite(percent)) state.flashProgressValue = Math.min(100, Math.max(0, percent))
}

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
