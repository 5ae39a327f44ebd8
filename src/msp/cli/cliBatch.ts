import { ref } from 'vue'
import { pause } from '@/shell/pause'
import { askWhetherRestarted, cliErrorLines, sendCliCommand, trimCommand } from './cliCommands'

export interface BatchProgress {
  /** The place of the line just done, from 1 on. */
  index: number
  total: number
  /** Commands that the board has answered. */
  sent: number
  errorCount: number
}

/** A command that the board refused, or did not answer. */
export interface BatchError {
  command: string
  isAnswered: boolean
  response: string[]
  /** What of the response tells of the failure. */
  errors: string[]
}

export interface BatchOptions {
  onProgress?: (progress: BatchProgress) => void
  onError?: (error: BatchError) => void
  commandTimeoutMs?: number
  /** Asked before each command, with what has gone wrong so far; errors alone end nothing. */
  isOver?: (errors: readonly BatchError[]) => boolean
}

/** For `isOver`: with so many commands in a row unanswered, nobody waits for the others. */
const patience = 3
export const isSilent = (errors: readonly BatchError[]): boolean =>
  errors.length >= patience && errors.slice(-patience).every(({ isAnswered }) => !isAnswered)

/**
 * Whether the board has lost some of the commands: it has fallen silent, or restarted meanwhile on a link
 * that survives that.
 */
export const isInterrupted = async (errors: readonly BatchError[]): Promise<boolean> =>
  isSilent(errors) ||
  (errors.some(({ isAnswered }) => !isAnswered) && (await askWhetherRestarted()) === true)

/** The board needs a moment to change its profile. */
const pauseAfter = (command: string) => pause(/^profile/i.test(command) ? 100 : 15)

async function run(command: string, timeoutMs?: number): Promise<BatchError> {
  try {
    const response = await sendCliCommand(command, { timeoutMs })
    return { command, isAnswered: true, response, errors: cliErrorLines(response) }
  } catch (error) {
    const text = [error instanceof Error ? error.message : String(error)]
    return { command, isAnswered: false, response: text, errors: text }
  }
}

/** Runs many commands, one after the other, and gives what went wrong, if anything did. */
export async function runBatch(lines: readonly string[], options: BatchOptions = {}) {
  const { onProgress, onError, commandTimeoutMs, isOver } = options
  const total = lines.length
  const errors: BatchError[] = []
  let sent = 0
  for (const [i, line] of lines.entries()) {
    if (isOver?.(errors)) break
    const progress = () => onProgress?.({ index: i + 1, total, sent, errorCount: errors.length })
    const command = trimCommand(line)
    if (command === '' || command.startsWith('#')) {
      progress()
      continue
    }
    const result = await run(command, commandTimeoutMs)
    if (result.isAnswered) sent++
    if (result.errors.length > 0) {
      errors.push(result)
      onError?.(result)
    }
    progress()
    if (result.isAnswered) await pauseAfter(command)
  }
  return { sent, total, errors }
}

/** The same for a view, which shows that it runs and can end it. */
export function useCliBatch() {
  const isBatchRunning = ref(false)
  let cancelled = false
  return {
    isBatchRunning,
    async runBatch(lines: readonly string[], options: BatchOptions = {}) {
      cancelled = false
      isBatchRunning.value = true
      const isOver: BatchOptions['isOver'] = (errors) =>
        cancelled || (options.isOver?.(errors) ?? false)
      try {
        return { ...(await runBatch(lines, { ...options, isOver })), cancelled }
      } finally {
        isBatchRunning.value = false
      }
    },
    /** Ends the batch once the running command is done. */
    cancel: () => {
      cancelled = true
    },
  }
}
