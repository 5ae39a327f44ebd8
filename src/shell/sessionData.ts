/** Values that last as long as this window's browsing session. */

function stored(key: string): Record<string, unknown> {
  try {
    return (JSON.parse(sessionStorage.getItem(key) ?? '{}') ?? {}) as Record<string, unknown>
  } catch (error) {
    console.error(`Session data "${key}" cannot be read:`, error)
    return {}
  }
}

/** The stored values among `keys`, by name. */
export const getSessionData = (keys: string | string[]): Record<string, unknown> =>
  Object.assign({}, ...[keys].flat().map(stored)) as Record<string, unknown>

export function setSessionData(values: Record<string, unknown>): void {
  for (const [key, value] of Object.entries(values)) {
    try {
      sessionStorage.setItem(key, JSON.stringify({ [key]: value }))
    } catch (error) {
      console.error(`Session data "${key}" cannot be stored:`, error)
    }
  }
}
