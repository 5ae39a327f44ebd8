/** How a way into a chip tells of its run. */

/** Each the text equal to its name. */
export const FLASH_MESSAGE_TYPES = {
  NEUTRAL: 'NEUTRAL',
  VALID: 'VALID',
  INVALID: 'INVALID',
  ACTION: 'ACTION',
  ERASING: 'ERASING',
  FLASHING: 'FLASHING',
  VERIFYING: 'VERIFYING',
} as const
export type FlashMessageType = keyof typeof FLASH_MESSAGE_TYPES

export interface FlashReport {
  /** Without a text, only the type changes. */
  flashingMessage: (text: string | null, type: FlashMessageType) => void
  flashProgress: (percent: number) => void
}

/**
 * How a run has ended. "ended" is an end without success that leaves nothing to say: the pilot has
 * declined, or knows what to do next. Whoever started a run that has failed tells him, unless an
 * `INVALID` message has.
 */
export type FlashOutcome = 'success' | 'failed' | 'ended'
