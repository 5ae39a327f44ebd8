interface MatchedLine {
  before: string
  match?: string
  after?: string
}

/** The lines that a pattern fits, cut at its last match; all of them without a pattern. */
export function matchLines(dump: readonly string[], filter: string): MatchedLine[] {
  // Files from Windows end their lines with two characters, of which a pattern would miss the first.
  const lines = dump.map((line) => line.replace(/\r$/, ''))
  if (filter === '') return lines.map((before) => ({ before }))
  let pattern: RegExp
  try {
    pattern = new RegExp(`^(?<before>.*)(?<match>${filter})(?<after>.*)$`, 'i')
  } catch {
    // The pilot is still typing it.
    return []
  }
  return lines.flatMap((line) => {
    const found = pattern.exec(line)?.groups
    return found ? [{ before: found.before ?? '', match: found.match, after: found.after }] : []
  })
}
