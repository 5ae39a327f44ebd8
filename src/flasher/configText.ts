/** The board whose pins are in a configuration or a dump, if it names one. */
export const boardNameIn = (text: string) => /^board_name (.*)/m.exec(text)?.[1]?.trim()

/**
 * Makes ready a configuration that goes into the firmware, where each character has one byte. In
 * remarks, what has no place becomes "_"; anywhere else it is an error, and nothing is given.
 */
export function sanitizeConfigText(text: string): string[] | null {
  let sanitized = ''
  let inComment = false
  for (let i = 0; i < text.length; i++) {
    const letter = text.charAt(i)
    if (letter === '\n' || letter === '\r') inComment = false
    if (letter === '#') inComment = true
    const hasPlace = letter.charCodeAt(0) <= 255
    if (!hasPlace && !inComment) return null
    sanitized += hasPlace ? letter : '_'
  }
  return sanitized.split('\n')
}
