import { serial } from '@/connection/serial'
import { useConnectionStore } from '@/shell/connection'
import { useDialogStore } from '@/shell/dialogs/store'
import { t } from '@/shell/i18n'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { isAtLeast } from '@/shell/versions'
import { useFlightControllerStore } from '../board/flightController'
import { lockMotors, noteChange } from '../board/memory'
import { API_VERSION_1_47 } from '../board/versions'
import { expectRestart, firstCliError, sendCliCommand } from '../cli/cliCommands'
import { scheduleRebootReconnect } from './reboot'

/** A small window for single commands, opened with Ctrl+I. */

function canOpen() {
  const { connectLock, virtualMode } = useConnectionStore()
  return (
    serial.connected &&
    !virtualMode &&
    // A command in the midst of a restore could store the half.
    !connectLock &&
    useNavigationStore().activeTab !== 'cli' &&
    isAtLeast(useFlightControllerStore().config.apiVersion, API_VERSION_1_47)
  )
}

function openOnShortcut(event: KeyboardEvent) {
  const { key, ctrlKey, shiftKey, altKey, metaKey } = event
  if (key.toLowerCase() !== 'i' || !ctrlKey || shiftKey || altKey || metaKey || !canOpen()) return
  event.preventDefault()
  const { activeDialog, open, close } = useDialogStore()
  // A question would never be answered, and the panel itself would lose what it shows.
  if (activeDialog) return
  const texts = {
    title: t('cliPanelTitle'),
    buttonCloseText: t('close'),
    commandPlaceholder: t('cliCommand'),
  }
  open('InteractiveDialog', texts, { close })
}

/** These change nothing, whatever follows them. */
const onlyAsks = /^\s*(diff|dump|get|help|status|tasks|version)\b/i

/** For these, the board restarts. */
const restarts = /^\s*((save|exit|reboot)\b|defaults\s*$)/i

/** Gives the lines of the answer. Whatever was not just asked may bear on the motors, as "feature 3D" does. */
export async function runTypedCommand(command: string): Promise<string[]> {
  const connection = useConnectionStore()
  const send = () => sendCliCommand(command, { timeoutMs: 5000 })
  if (onlyAsks.test(command)) return send()
  const notes = [noteChange(), lockMotors()]
  let isRefused = false
  const isRestart = restarts.test(command)
  if (isRestart) {
    // The board may go before it has answered, and is not lost then.
    connection.connectLock = true
    expectRestart()
  }
  try {
    const lines = await send()
    isRefused = firstCliError(lines) !== null
    if (isRefused) notes.forEach((takeBack) => takeBack())
    return lines
  } finally {
    if (isRestart) {
      connection.connectLock = false
      if (!isRefused) scheduleRebootReconnect()
    }
  }
}

/** Called again, it changes nothing. */
export const installCliPanel = (): void => document.addEventListener('keydown', openOnShortcut)
