import { buildApi } from '@/account/buildApi'
import { addresses } from '@/shell/addresses'
import { errorText } from '@/shell/errorText'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import type { CliConsole } from './useCliConsole'

const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((text) => typeof text === 'string')

function tellUnreachable(error: unknown) {
  console.warn('The support service has not answered:', error)
  const text = i18n.getMessage('buildServerFailure', [addresses.build, errorText(error)])
  writeAppLog(text, { failure: true })
}

/** Nothing when the service refuses, cannot be reached, or answers something else. */
async function readCommands(): Promise<string[] | undefined> {
  try {
    const commands: unknown = await buildApi.getSupportCommands()
    return isTextList(commands) ? commands : undefined
  } catch (error) {
    tellUnreachable(error)
    return undefined
  }
}

const submit = (text: string) =>
  buildApi.submitSupportData(text).catch((error: unknown) => {
    tellUnreachable(error)
    return null
  })

/**
 * Runs the developers' commands on the board and hands them what it answers, with the pilot's words
 * before it. Gives whether they have it. Ends without a word when the pilot leaves meanwhile.
 */
export async function sendSupportRequest(
  description: string,
  { clearHistory, sender, transcript, output, state }: CliConsole,
  isLeft: () => boolean,
): Promise<boolean> {
  const commands = await readCommands()
  if (isLeft()) return false
  if (!commands) {
    alert('An error has occurred')
    return false
  }

  clearHistory()
  const problem = description.split('\n').map((line) => `# ${line}`)
  sender.sendPacedText(['###', '# Problem description', ...problem, '###', ...commands].join('\n'))
  do await pause(250)
  while (!isLeft() && !sender.isQuiet())
  if (isLeft()) return false

  const id = await submit(transcript())
  if (!id) {
    output.write({ text: `\n${t('cliSupportRequestFailed')}\n`, tone: 'error_message' })
    return false
  }
  state.lastSupportId = id
  const message = t('buildServerSupportRequestSubmission', [id])
  output.write({ text: message.replaceAll('<br>', '\n') })
  return true
}
