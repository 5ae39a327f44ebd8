/** What an error says of itself. */
export const errorText = (error: unknown) =>
  error instanceof Error ? error.message : String(error)
