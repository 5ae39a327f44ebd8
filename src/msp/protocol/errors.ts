/** Why an awaited request ended without a reply. */
export class MspError extends Error {
  override name = 'MspError'

  constructor(
    message: string,
    readonly code: number | null = null,
  ) {
    super(message)
  }
}

export class MspTimeoutError extends MspError {
  override name = 'MspTimeoutError'

  constructor(code: number) {
    super(`MSP request timed out: ${code}`, code)
  }
}

export class MspCrcError extends MspError {
  override name = 'MspCrcError'

  constructor(code: number) {
    super(`CRC error for MSP code ${code}`, code)
  }
}

/** Not a failure: the tab that asked was left, or the link was closed. */
export class MspCancelledError extends MspError {
  override name = 'MspCancelledError'

  constructor(
    message: string,
    readonly reason: 'cleanup' | 'disconnected' = 'cleanup',
    code: number | null = null,
  ) {
    super(message, code)
  }
}

/** The board was told to store its settings, and nobody knows whether it has. */
export class UnconfirmedSaveError extends Error {
  override name = 'UnconfirmedSaveError'

  constructor(cause: unknown) {
    super('The flight controller has not confirmed that it has stored its settings', { cause })
  }
}

/** A damaged answer says neither yes nor no, and asking twice does no harm. */
export async function repeatIfDamaged<T>(ask: () => Promise<T>): Promise<T> {
  try {
    return await ask()
  } catch (error) {
    if (!(error instanceof MspCrcError)) throw error
    return ask()
  }
}

export const isMspCancelledError = (error: unknown): error is MspCancelledError =>
  error instanceof MspCancelledError
