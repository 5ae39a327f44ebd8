/** A piece of what the board prints, and what it is. A line feed begins a new line. */
export interface Piece {
  text: string
  tone?: 'cli-comment' | 'cli-cmd' | 'cli-label' | 'cli-num' | 'error_message'
}

// A run of words counts as a label when a colon follows; a number only where a word could begin.
const marked = /[a-z_]\w*(?:[ \t]+[a-z_]\w*)*:?|\b(?:0x[\da-f]+|\d+(?:\.\d+)?)/gi

export function colorizeCliOutput(text: string, tone?: Piece['tone']): Piece[] {
  const pieces: Piece[] = []
  let end = 0
  for (const { 0: found, index } of text.matchAll(marked)) {
    const isLabel = found.endsWith(':')
    if (!isLabel && !/^\d/.test(found)) continue
    pieces.push({ text: text.slice(end, index), tone })
    pieces.push({ text: found, tone: isLabel ? 'cli-label' : 'cli-num' })
    end = index + found.length
  }
  return [...pieces, { text: text.slice(end), tone }].filter((piece) => piece.text !== '')
}

export function highlightCliLine(line: string): Piece[] {
  if (line.startsWith('###ERROR')) return [{ text: line, tone: 'error_message' }]
  if (line.trimStart().startsWith('#')) return colorizeCliOutput(line, 'cli-comment')
  const [, blanks = '', word = '', rest = ''] = /^(\s*)([\w-]+)(.*)$/s.exec(line) ?? []
  if (!word) return [{ text: line }]
  const indent = blanks ? [{ text: blanks }] : []
  if (/^[a-z][a-z_]*$/.test(word)) {
    return [...indent, { text: word, tone: 'cli-cmd' }, ...colorizeCliOutput(rest)]
  }
  if (rest.startsWith(':')) {
    return [...indent, { text: `${word}:`, tone: 'cli-label' }, ...colorizeCliOutput(rest.slice(1))]
  }
  return [...indent, ...colorizeCliOutput(word + rest)]
}

export const stripPrompt = (line: string) => line.replace(/^# /, '')

/** What to type so that the board's own input line, which may hold something, becomes `text`. */
export function toDeleteSequence(text: string, lineBuffer: string): string {
  const there = stripPrompt(lineBuffer)
  let common = 0
  while (common < there.length && there[common] === text[common]) common++
  return '\x7f'.repeat(there.length - common) + text.slice(common)
}
