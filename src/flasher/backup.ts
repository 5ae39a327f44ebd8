import { serial } from '@/connection/serial'
import { defaultFileName } from '@/msp/board/defaultFileName'
import type { FileOwner } from '@/msp/board/defaultFileName'
import { isDump } from '@/msp/cli/cliCommands'
import { saveFile } from '@/shell/files/saveFile'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { boardNameIn } from './configText'
import { withLink } from './ownLink'

/** The board's settings, kept before a flash. */
export interface Backup {
  /** The commands that bring them back. */
  settings: string
  /** The name of the file in which they are for good. */
  file: string
}

const command = 'diff all'
const pollTime = 100
const longestWait = 30_000
/**
 * A "# " in the middle of a dump begins a remark, and a busy board or computer may pause right there;
 * after the prompt nothing comes.
 */
const promptSilence = 500

/** A board that still speaks the protocol. No single byte tells that: a name may hold any. */
const startOfReply = /\$[MX][>!]/

export const endsWithCliPrompt = (text: string) => /(# |#\r\n?|#\n|\n#)$/.test(text.slice(-4))

/** Without the echoed command and the prompt. Gives nothing when the board has refused to tell. */
export function readDump(output: string): string | undefined {
  const lines = output.split(/\r?\n/)
  if (lines[0]?.includes(command)) lines.shift()
  if (['#', ''].includes(lines.at(-1)?.trim() ?? '')) lines.pop()
  return isDump(lines) ? lines.join('\n') : undefined
}

/** What a board says on its raw link, a character for each byte, and when it last did. */
export function createOutput() {
  let pieces: string[] = []
  let tail = ''
  let lastByte = 0
  let hasReply = false
  return {
    add(bytes: Uint8Array) {
      const piece = String.fromCharCode(...bytes)
      pieces.push(piece)
      hasReply ||= startOfReply.test(tail + piece)
      tail = (tail + piece).slice(-4)
      lastByte = performance.now()
    },
    clear() {
      pieces = []
      tail = ''
      hasReply = false
      lastByte = performance.now()
    },
    text: () => pieces.join(''),
    silence: () => performance.now() - lastByte,
    hasReply: () => hasReply,
    endsWithPrompt: () => endsWithCliPrompt(tail),
  }
}
type Output = ReturnType<typeof createOutput>

const type = (text: string) => serial.send(new TextEncoder().encode(text))

/** Waits for the end of the dump. While the board still speaks, it may take as long as it wants. */
async function waitForDump(output: Output, isOpen: () => boolean): Promise<string | undefined> {
  const start = performance.now()
  while (isOpen()) {
    await pause(pollTime)
    if (output.hasReply()) {
      console.error('AutoBackup: Aborting - the board is not in its command line')
      return undefined
    }
    if (output.endsWithPrompt() && output.silence() >= promptSilence) return output.text()
    if (performance.now() - start >= longestWait && output.silence() >= 1000) {
      console.error(`AutoBackup: ${command} has not ended within ${longestWait / 1000} s`)
      return undefined
    }
  }
  return undefined
}

/** Has the board tell its settings. It restarts after that. */
async function readSettings(path: string, baudRate: number): Promise<string | undefined> {
  const output = createOutput()
  let dump: string | undefined
  try {
    await withLink(path, { baudRate }, output.add, async (isOpen) => {
      await type('#')
      // What was still on its way for the protocol is not part of the command line.
      await pause(1000)
      output.clear()
      const { gaps } = serial
      await type(`${command}\n`)
      const answer = await waitForDump(output, isOpen)
      if (serial.gaps === gaps) dump = answer
      else console.error('AutoBackup: Aborting - bytes were lost on their way')
      await type('exit\n')
    })
  } catch (error) {
    // A board that restarts takes its link with it.
    if (dump === undefined) throw error
  }
  return dump && readDump(dump)
}

/** Whose settings these are. Only the dump knows: the board has told nobody else. */
export function ownerOf(dump: string): FileOwner {
  const find = (line: RegExp) => line.exec(dump)?.[1]?.trim() ?? ''
  return {
    identifier: find(/^# (\S+) \/ /m),
    craft: find(/^(?:set craft_name =|set name =|# name:)(.*)/m),
    board: boardNameIn(dump) || find(/^# \S+ \/ (\S+)/m),
  }
}

/** What a text wants filled that tells of a backup. */
export function valuesOf({ file, settings }: Backup) {
  const { craft, board } = ownerOf(settings)
  return { file, craft: craft || board }
}

/** Gives nothing unless the pilot has the settings in a file. */
export async function backUp(path: string, baudRate: number): Promise<Backup | undefined> {
  const settings = await readSettings(path, baudRate).catch((error: unknown) => {
    console.error('AutoBackup: Aborting -', error)
    return undefined
  })
  if (!settings) {
    writeAppLog(i18n.getMessage('firmwareFlasherBackupInvalidData'))
    return undefined
  }
  const file = await saveFile({
    name: defaultFileName('cli_backup', 'txt', ownerOf(settings)),
    type: 'TXT',
    pickerId: 'auto-backup-file',
    content: () => settings,
  })
  return file === undefined ? undefined : { settings, file }
}
