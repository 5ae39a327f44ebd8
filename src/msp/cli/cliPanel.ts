import { serial } from '@/connection/serial'
import { useConnectionStore } from '@/shell/connection'
import { useDialogStore } from '@/shell/dialogs/store'
import { t } from '@/shell/i18n'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { isAtLeast } from '@/shell/versions'
import { useFlightControllerStore } from '../board/flightController'
import { MSP } from '../protocol/MSP'
import { API_VERSION_1_47 } from '../board/versions'

/** A small window for single commands, opened with Ctrl+I. */

const canOpen = () =>
  serial.connected &&
  // A command in the midst of a restore could store the half.
  !useConnectionStore().connectLock &&
  useNavigationStore().activeTab !== 'cli' &&
  isAtLeast(useFlightControllerStore().config.apiVersion, API_VERSION_1_47)

function connectFields() {
  const response = document.querySelector<HTMLTextAreaElement>('textarea#cli-response')
  const command = document.querySelector<HTMLInputElement>('input#cli-command')
  if (!response || !command) return
  response.value = ''
  // Not on "change", which also comes when the pilot thinks better of it and presses Close.
  command.addEventListener('keydown', ({ key }) => {
    if (key !== 'Enter' || !command.value) return
    const show = (lines: string[], error?: Error) => {
      command.value = ''
      response.value = ['', ...(error ? [error.message] : lines), ''].join('\n')
    }
    MSP.send_cli_command(command.value, show, { timeoutMs: 5000 })
  })
  command.focus()
}

function openOnShortcut(event: KeyboardEvent) {
  const { key, ctrlKey, shiftKey, altKey, metaKey } = event
  if (key.toLowerCase() !== 'i' || !ctrlKey || shiftKey || altKey || metaKey || !canOpen()) return
  event.preventDefault()
  const { open, close } = useDialogStore()
  const texts = {
    title: t('cliPanelTitle'),
    buttonCloseText: t('close'),
    commandPlaceholder: t('cliCommand'),
  }
  open('InteractiveDialog', texts, { close })
  // Once the window stands.
  setTimeout(connectFields, 100)
}

/** Called again, it changes nothing. */
export const installCliPanel = (): void => document.addEventListener('keydown', openOnShortcut)
