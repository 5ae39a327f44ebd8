import { onBeforeUnmount, reactive } from 'vue'
import { defaultFileName } from '@/msp/board/defaultFileName'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { useCliBatch, type BatchError } from '@/msp/cli/cliBatch'
import {
  cliErrorLines,
  isConnectionClosedError,
  isMspCliSupported,
  MSP_CLI_MIN_FIRMWARE,
} from '@/msp/cli/cliCommands'
import { saveAndRebootViaCli, scheduleRebootReconnect } from '@/msp/session/reboot'
import { useConnectionStore } from '@/shell/connection'
import { useDialog } from '@/shell/dialogs/useDialog'
import { fileAccess } from '@/shell/files'
import { escapeHtml } from '@/shell/utilities'
import { i18n, t } from '@/shell/i18n'
import { useSaveRunner, withSaveFailureMessage } from '../shared/saveRoad'
import { usePresetsStore } from './presetsStore'

const tell = (text: string) =>
  useDialog().openInfo(t('warningTitle'), text, undefined, { confirmText: t('close') })

/** Whether the board hears commands between MSP frames; says why not. */
function ensureMspCliAvailable(): boolean {
  if (useConnectionStore().virtualMode) {
    tell(i18n.getMessage('presetsVirtualModeCliUnsupported'))
    return false
  }
  if (isMspCliSupported()) return true
  const current = useFlightControllerStore().config.flightControllerVersion || '?'
  tell(i18n.getMessage('mspCliFirmwareTooOld', { required: MSP_CLI_MIN_FIRMWARE, current }))
  return false
}

/** A backup sets the board back first: else what it does not name would stay as it is. */
export function backupText(dump: readonly string[]): string {
  const isReset = dump.some((line) => line.trim().toLowerCase() === 'defaults nosave')
  return [...(isReset ? [] : ['defaults nosave', '']), ...dump].join('\n')
}

const isClosedPicker = (error: unknown) => (error as Error | undefined)?.name === 'AbortError'

/** Sends picked presets and backups to the board, and fetches backups from it. */
export function useApplyPresets() {
  const presets = usePresetsStore()
  const batch = useCliBatch()
  const { isSaving, runSave } = useSaveRunner()
  const state = reactive({
    isApplying: false,
    progress: 0,
    /** What the board refused; the pilot decides what becomes of the rest. */
    cliErrors: [] as BatchError[],
  })
  let isGone = false
  onBeforeUnmount(() => {
    isGone = true
    batch.cancel()
  })

  async function saveAndReboot() {
    const { refused, error } = await saveAndRebootViaCli()
    if (refused) throw withSaveFailureMessage(error, i18n.getMessage('configurationSaveFailed'))
  }

  async function applyPicked() {
    presets.markPickedPresetsAsFavorites()
    Object.assign(state, { isApplying: true, progress: 0 })
    try {
      const { errors, cancelled } = await batch.runBatch(presets.getPickedPresetsCli(), {
        onProgress: ({ index, total }) => (state.progress = Math.round((index / total) * 100)),
      })
      if (cancelled) return
      state.cliErrors = errors
      if (errors.length === 0) await saveAndReboot()
    } finally {
      state.isApplying = false
    }
  }

  async function saveCliBackup(): Promise<void> {
    if (!ensureMspCliAvailable()) return
    const wait = useDialog().showWait(t('presetsLoadingDumpAll'))
    try {
      const dump = await batch.readDumpAll()
      const isEmpty = dump.every((line) => line.trim() === '')
      if (isEmpty || cliErrorLines(dump).length > 0) throw new Error('The board gave no settings')
      const file = await fileAccess.pickSaveFile(
        defaultFileName('cli_backup', 'txt'),
        t('fileSystemPickerFiles', { typeof: 'TXT' }),
        '.txt',
        'presets-file',
      )
      if (file) await fileAccess.writeFile(file, backupText(dump))
      wait.close()
    } catch (error) {
      wait.close()
      if (isClosedPicker(error)) return
      console.error('The backup was not saved:', error)
      tell(i18n.getMessage('dumpAllNotSavedWarning'))
    }
  }

  async function loadCliBackup(): Promise<void> {
    if (!ensureMspCliAvailable()) return
    try {
      const file = await fileAccess.pickOpenFile(
        t('fileSystemPickerFiles', { typeof: 'TXT' }),
        '.txt',
        'presets-file',
      )
      const text = file ? await fileAccess.readFile(file) : ''
      // The link may have broken while the pilot chose.
      if (text === '' || isGone || !ensureMspCliAvailable()) return
      presets.appendPickedPreset({ presetCli: text.split(/\r?\n/) })
      await runSave(applyPicked)
    } catch (error) {
      if (isClosedPicker(error)) return
      console.error('Failed loading presets config:', error)
      const reason = error instanceof Error ? error.message : String(error)
      tell(`${i18n.getMessage('userBackupsLoadFailed')}<br>${escapeHtml(reason)}`)
    }
  }

  return {
    state,
    isSaving,
    saveCliBackup,
    loadCliBackup,
    applyPickedPresets: () => ensureMspCliAvailable() && runSave(applyPicked),
    saveAnyway() {
      state.cliErrors = []
      return runSave(saveAndReboot)
    },
    /** The board forgets the commands as it restarts. */
    async leaveCliWithoutSaving() {
      state.cliErrors = []
      try {
        await batch.send('exit')
      } catch (error) {
        if (!isConnectionClosedError(error)) console.error('Failed to send exit:', error)
      }
      scheduleRebootReconnect()
    },
  }
}
