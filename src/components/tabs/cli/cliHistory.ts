const entries: string[] = []
let position = 0

/** The commands sent so far, for as long as the page lives. */
export const cliHistory = {
  add(command: string): void {
    entries.push(command)
    position = entries.length
  },
  prev(): string | undefined {
    if (position > 0) position--
    return entries[position]
  },
  next(): string | undefined {
    if (position < entries.length) position++
    return entries[position - 1]
  },
}
