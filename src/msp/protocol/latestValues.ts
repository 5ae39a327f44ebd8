import { useConnectionStore } from '@/shell/connection'
import { pause } from '@/shell/pause'
import type { Link } from './decoder'
import { encode_message_v1 } from './framing'

/** What became of values: the board took or refused them, or the link closed first. */
export type Answer = 'taken' | 'refused' | 'closed'

/** Between two times of saying the same. */
const REPEAT_MS = 100
/** An answer that has not come by then will not come any more. */
const LOST_MS = 3000

/**
 * Sends values of which only the newest count: an old one that came late would start a motor again
 * that has stopped. New values replace those that still wait for the link, and go out as soon as it
 * has taken the ones before. They are repeated until the board has answered them, whatever tab opens
 * meanwhile; only the end of the link ends that.
 */
export class LatestValues {
  /** Those that the board has not answered. */
  private newest?: Uint8Array<ArrayBuffer>
  /** What went out, oldest first: an answer does not tell what it answers, but they keep its order. */
  private onTheirWay: { frame: Uint8Array; time: number }[] = []
  /** The link is still busy with the last ones. */
  private writing?: Promise<unknown>
  /** Settled with the answer to the newest. */
  private answer?: { promise: Promise<Answer>; settle: (answer: Answer) => void }

  constructor(
    private readonly link: () => Link,
    readonly code: number,
    private readonly options: { isUrgent?: boolean; isRepeated?: boolean } = {},
  ) {}

  get isUnanswered(): boolean {
    return this.newest !== undefined
  }

  /** Completes when the board has answered these values, or newer ones. Never fails. */
  async send(values: readonly number[]): Promise<Answer> {
    // The demo board does as it is told.
    if (useConnectionStore().virtualMode) return 'taken'
    if (!this.link().connected) return 'closed'
    this.newest = encode_message_v1(this.code, values)
    this.answer ??= createAnswer()
    void this.write()
    return this.answer.promise
  }

  /** Says unanswered values at once, whatever the link is busy with: there may be no later. */
  hurry(): void {
    if (this.newest) this.link().hurry?.(this.newest)
  }

  /** Gives whether the board has answered all; false when the link closes first. */
  async answered(): Promise<boolean> {
    return (await this.answer?.promise) !== 'closed'
  }

  private async write(): Promise<void> {
    const { newest: frame } = this
    if (!frame || this.writing) return
    const time = Date.now()
    this.onTheirWay = this.onTheirWay.filter((older) => time - older.time < LOST_MS)
    const sent = { frame, time }
    this.onTheirWay.push(sent)
    const writing = this.link().send(frame, undefined, this.options.isUrgent)
    this.writing = writing
    await writing
    // The link may have closed, and another one opened.
    if (this.writing !== writing) return
    this.writing = undefined
    if (this.newest !== frame) void this.write()
    else if (this.options.isRepeated !== false) {
      await pause(REPEAT_MS)
      // Unless they were said again meanwhile.
      if (this.onTheirWay.at(-1) === sent) void this.write()
    }
  }

  /** Takes an answer of the board. One to older values tells nothing of the newest. */
  hear(isRefused: boolean): void {
    if (this.onTheirWay.shift()?.frame === this.newest) this.finish(isRefused ? 'refused' : 'taken')
  }

  /** Leaves nothing of a link that has closed, or now leads to a command line. */
  end(): void {
    this.onTheirWay = []
    this.writing = undefined
    this.finish('closed')
  }

  private finish(answer: Answer): void {
    this.newest = undefined
    this.answer?.settle(answer)
    this.answer = undefined
  }
}

function createAnswer() {
  let settle: (answer: Answer) => void = () => {}
  const promise = new Promise<Answer>((resolve) => (settle = resolve))
  return { promise, settle }
}
