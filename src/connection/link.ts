import { pause } from '@/shell/pause'
import type { SendResult } from './transport'

/** How long a step of a close may take, in milliseconds. A port that hangs must not block the others. */
const longestStep = 1000

interface Write {
  bytes: Uint8Array<ArrayBuffer>
  isUrgent: boolean
  tell: (result: SendResult) => void
}

/** What one link is made of, from the first step of its open to the last one of its close. */
export class Link {
  closed = false
  /** What has not left yet. */
  waiting: Write[] = []
  /** The end of the last write. */
  writes: Promise<unknown> = Promise.resolve()
  private readonly steps: (() => unknown)[] = []

  constructor(private readonly logHead: string) {}

  /** Tells how a step of the open is undone: at the end of the link, or when a later step fails. */
  whenClosed(undo: () => unknown): void {
    this.steps.push(undo)
  }

  /** Undoes all steps, the last one first. Gives whether that went well. */
  async close(): Promise<boolean> {
    let clean = true
    for (const undo of this.takeSteps()) clean = (await this.succeeds(undo)) && clean
    return clean
  }

  /** The same without waiting, for a page that is going away. */
  forceClose(): void {
    for (const undo of this.takeSteps()) void this.succeeds(undo)
  }

  /** For a link that the device has ended itself: there is nothing left to undo. */
  takeSteps(): (() => unknown)[] {
    this.closed = true
    return this.steps.splice(0).reverse()
  }

  private async succeeds(undo: () => unknown): Promise<boolean> {
    try {
      const ended = Promise.resolve(undo()).then(() => true)
      if (await Promise.race([ended, pause(longestStep)])) return true
      console.error(this.logHead, 'A step of the close hangs: going on without it')
      return false
    } catch (error) {
      console.error(this.logHead, 'Error disconnecting:', error)
      return false
    }
  }
}
