import { serial } from '@/connection/serial'
import { useConnectionStore } from '@/shell/connection'
import { t } from '@/shell/i18n'
import { isAtLeast } from '@/shell/versions'
import { useFlightControllerStore } from '../board/flightController'
import { forgetChanges, hasRestarted, holdsHalfSave } from '../board/memory'
import { MspCode } from '../protocol/codes'
import { CliClosedError } from '../protocol/commandLine'
import { isMspCancelledError } from '../protocol/errors'
import { MSP } from '../protocol/MSP'
import { listItems } from './peripherals'

/** Older firmware does not hear commands between MSP frames. */
export const MSP_CLI_MIN_FIRMWARE = '4.5.4'

export function isMspCliSupported(): boolean {
  return isAtLeast(useFlightControllerStore().config.flightControllerVersion, MSP_CLI_MIN_FIRMWARE)
}

/**
 * A line as the board shall get it. `trim` would take more: a character stands for a byte here, and what
 * it holds for a space may be the end of a name.
 */
export const trimCommand = (line: string): string => line.replace(/^[ \t\r\n]+|[ \t\r\n]+$/g, '')

/** Gives the lines of the answer. */
export const sendCliCommand = (
  command: string,
  { timeoutMs = 2000, isLong = false } = {},
): Promise<string[]> =>
  new Promise((resolve, reject) => {
    MSP.send_cli_command(command, (lines, error) => (error ? reject(error) : resolve(lines)), {
      timeoutMs,
      isLong,
    })
  })

export const cliErrorLines = (lines: readonly string[]): string[] =>
  lines.filter((line) => line.startsWith('###ERROR'))

/** Whether these lines hold settings, and are not what a board says when it refuses to tell them. */
export const isDump = (lines: readonly string[]): boolean =>
  lines.some((line) => line.trim() !== '') && cliErrorLines(lines).length === 0

/** The commands that bring the board's settings back. */
export async function readDumpAll(): Promise<string[]> {
  if (holdsHalfSave()) throw new Error(t('backupOfHalfSave'))
  const connection = useConnectionStore()
  const { gaps } = serial
  connection.pauseLiveData()
  try {
    const lines = await sendCliCommand('diff all', { timeoutMs: 10_000, isLong: true })
    if (serial.gaps !== gaps) throw new Error(t('answerIncomplete'))
    if (!isDump(lines)) throw new Error(t('profileBackupEmptyResult'))
    return lines
  } finally {
    connection.resumeLiveData()
  }
}

/** Whether these commands are a whole dump, before which the board forgets all else. */
export const resetsBoard = (lines: readonly string[]): boolean =>
  lines.some((line) => line.trim().toLowerCase() === 'defaults nosave')

/** A dump sets the board back first: else what it does not name would stay as it is. */
export const ontoDefaults = (dump: readonly string[]): readonly string[] =>
  resetsBoard(dump) ? dump : ['defaults nosave', '', ...dump]

export const firstCliError = (lines: readonly string[]): string | null =>
  cliErrorLines(lines)[0] ?? null

/** The value in the answer to "get name". */
export function parseCliValue(lines: readonly string[], name: string): string | null {
  for (const line of lines) {
    const [, key, value = ''] = /^([^=]*)=(.*)$/.exec(line) ?? []
    if (key?.trim() === name) return value.trim()
  }
  return null
}

export function parseAllowedValues(lines: readonly string[]): string[] | null {
  const title = 'Allowed values:'
  const line = lines.map((line) => line.trim()).find((line) => line.startsWith(title))
  return line === undefined ? null : listItems(line.slice(title.length))
}

export const isConnectionClosedError = (error: unknown): boolean =>
  error instanceof Error && 'connectionClosed' in error && error.connectionClosed === true

export interface SaveResult {
  ok: boolean
  error?: unknown
  /** The board has said no, and goes on as it was. */
  refused?: true
}

/** How long a board may need to start. */
const startMs = 10_000

/** Asks until the board answers. Nothing when it does not, or nobody can tell. */
export async function askWhetherRestarted(): Promise<boolean | undefined> {
  for (const begin = Date.now(); Date.now() - begin < startMs;) {
    try {
      await MSP.promise(MspCode.MSP_STATUS_EX, undefined, { notifyTimeout: false })
      return hasRestarted()
    } catch (error) {
      // The link has closed, with the board or without it. Another connection will show.
      if (isMspCancelledError(error) && error.reason === 'disconnected') return undefined
    }
  }
  return undefined
}

/** For a command that restarts the board, which may do so without an answer. */
export const expectRestart = (): void => MSP.expectSilence(2 * startMs)

/** Saves the board's settings; the board restarts then. */
export async function saveViaCli(): Promise<SaveResult> {
  for (let tries = 1; ; tries++) {
    try {
      expectRestart()
      const refusal = firstCliError(await sendCliCommand('save', { timeoutMs: 5000 }))
      if (refusal !== null) return { ok: false, error: new Error(refusal), refused: true }
    } catch (error) {
      const isClosed = error instanceof CliClosedError
      // A board may restart before it answers, but the command may also be lost.
      const isTaken = isClosed ? error.commandSent : await askWhetherRestarted()
      if (isTaken === false && !isClosed && tries < 3) continue
      if (!isTaken) {
        console.error('sendSave failed:', error)
        return { ok: false, error }
      }
      console.debug('Save reboot: no answer before the restart (expected).')
    }
    forgetChanges()
    return { ok: true }
  }
}
