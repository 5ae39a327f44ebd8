import { useConnectionStore } from '@/shell/connection'
import { callSafely, Decoder } from './decoder'
import { encode_message_cli } from './framing'

/** Gets the lines of the answer: none at all when there is an error. */
export type CliCallback = (lines: string[], error?: Error) => void

interface CliCommand {
  command: string
  callback?: CliCallback
  /** Without it the board may take as long as the link holds. */
  timeoutMs?: number
  /** The answer is long: that time is for its silence, not for all of it. Polls have to rest meanwhile. */
  isLong?: boolean
  /** Whether all of it has left. */
  sent: boolean
}

/** The link closed before the answer came. */
export class CliClosedError extends Error {
  readonly connectionClosed = true

  constructor(readonly commandSent: boolean) {
    super('Serial connection closed')
  }
}

const answer = ({ callback, command }: CliCommand, lines: string[], error?: Error) =>
  callSafely(`Callback of "${command}"`, () => callback?.(lines, error))

/**
 * The board's command line, in between the MSP frames. Answers do not tell what they answer, so
 * only one command is on its way at a time.
 */
export class CommandLine extends Decoder {
  cli_queue: CliCommand[] = []
  cli_in_flight: CliCommand | null = null
  cli_timer?: ReturnType<typeof setTimeout>
  cli_drain_timer?: ReturnType<typeof setTimeout>
  cli_drain_grace_ms = 1000

  send_cli_command(
    command: string,
    callback?: CliCallback,
    { timeoutMs, isLong }: Pick<CliCommand, 'timeoutMs' | 'isLong'> = {},
  ): void {
    const entry = { command, callback, timeoutMs, isLong, sent: false }
    if (this.link.connected && !useConnectionStore().virtualMode) {
      this.cli_queue.push(entry)
      this._process_cli_queue()
    } else {
      setTimeout(() => answer(entry, [], new CliClosedError(false)))
    }
  }

  _process_cli_queue(): void {
    if (this.cli_in_flight || this.cli_discarding) return
    const entry = this.cli_queue.shift()
    if (!entry) return
    this.cli_in_flight = entry
    this.cli_callback = (lines) => this._finish_cli(lines)
    if (entry.timeoutMs) this._watch_cli(entry, entry.timeoutMs)
    const bytes = encode_message_cli(entry.command)
    void this.link.send(bytes).then(({ bytesSent }) => (entry.sent = bytesSent === bytes.length))
  }

  private _watch_cli(entry: CliCommand, ms: number): void {
    const { command, timeoutMs = 0, isLong } = entry
    this.cli_timer = setTimeout(() => {
      const left = isLong ? timeoutMs - this.silence : 0
      if (left > 0) return this._watch_cli(entry, left)
      const message = `Timed out after ${timeoutMs}ms waiting for response to "${command}"`
      this._finish_cli([], new Error(message))
    }, ms)
  }

  _finish_cli(lines: string[], error?: Error): void {
    const entry = this.cli_in_flight
    if (!entry) return
    clearTimeout(this.cli_timer)
    this.cli_in_flight = null
    this.cli_callback = null
    // First, as the callback may send the next command at once.
    if (error) this._discard_late_answer()
    answer(entry, lines, error)
    this._process_cli_queue()
  }

  /** Holds the next command back, which would otherwise get the answer to the last one. */
  _discard_late_answer(): void {
    this.cli_discarding = true
    this.cli_callback = () => this._end_cli_drain()
    this.cli_drain_timer = setTimeout(() => this._end_cli_drain(), this.cli_drain_grace_ms)
  }

  _end_cli_drain(): void {
    clearTimeout(this.cli_drain_timer)
    this.cli_discarding = false
    this.cli_callback = null
    this._reset_decoder()
    this._process_cli_queue()
  }

  /** Ends all commands, because the link has closed. */
  _drain_cli_queue(): void {
    clearTimeout(this.cli_timer)
    clearTimeout(this.cli_drain_timer)
    const ended = [this.cli_in_flight ?? [], this.cli_queue].flat()
    this.cli_queue = []
    this.cli_in_flight = null
    this.cli_callback = null
    this.cli_discarding = false
    for (const entry of ended) answer(entry, [], new CliClosedError(entry.sent))
  }
}
