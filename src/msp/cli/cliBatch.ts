import { ref } from 'vue'
import { pause } from '@/shell/pause'
import { cliErrorLines, sendCliCommand, trimCommand } from './cliCommands'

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
  response: string[]
  /** What of the response tells of the failure. */
  errors: string[]
}

export interface BatchOptions {
  onProgress?: (progress: BatchProgress) => void
  onError?: (error: BatchError) => void
  commandTimeoutMs?: number
}

/** The board needs a moment to change its profile. */
const pauseAfter = (command: string) => pause(/^profile/i.test(command) ? 100 : 15)

/** Runs many commands, one after the other. Errors do not end it; `cancel` does. */
export function useCliBatch() {
  const isBatchRunning = ref(false)
  let cancelled = false

  /** Gives what went wrong, if anything did. */
  async function run(command: string, timeoutMs?: number) {
    try {
      const response = await sendCliCommand(command, { timeoutMs })
      return { answered: true, response, errors: cliErrorLines(response) }
    } catch (error) {
      const text = [error instanceof Error ? error.message : String(error)]
      return { answered: false, response: text, errors: text }
    }
  }

  async function runBatch(lines: readonly string[], options: BatchOptions = {}) {
    const { onProgress, onError, commandTimeoutMs } = options
    const total = lines.length
    const failed: BatchError[] = []
    let sent = 0
    cancelled = false
    isBatchRunning.value = true
    try {
      for (const [i, line] of lines.entries()) {
        if (cancelled) break
        const progress = () =>
          onProgress?.({ index: i + 1, total, sent, errorCount: failed.length })
        const command = trimCommand(line)
        if (command === '' || command.startsWith('#')) {
          progress()
          continue
        }
        const { answered, response, errors } = await run(command, commandTimeoutMs)
        if (answered) sent++
        if (errors.length > 0) {
          const error = { command, response, errors }
          failed.push(error)
          onError?.(error)
        }
        progress()
        if (answered) await pauseAfter(command)
      }
    } finally {
      isBatchRunning.value = false
    }
    return { sent, total, errors: failed, cancelled }
  }

  return {
    isBatchRunning,
    runBatch,
    /** Ends the batch once the running command is done. */
    cancel: () => {
      cancelled = true
    },
  }
}
