import { afterEach } from 'vitest'

const printed: string[] = []
const expected: RegExp[] = []

/** Names the errors that a test provokes. Any other one fails it, and so does one of these that stays out. */
export function expectErrors(...errors: RegExp[]): void {
  expected.push(...errors)
}

const print = console.error
console.error = (...what: unknown[]) => {
  // The stores take Node.js for a server.
  if (!String(what[0]).includes('PINIA_R1004')) printed.push(what.join(' '))
  print(...what)
}

afterEach(() => {
  const [lines, errors] = [printed.splice(0), expected.splice(0)]
  const unexpected = lines.filter((line) => !errors.some((error) => error.test(line)))
  const missing = errors.filter((error) => !lines.some((line) => error.test(line)))
  if (unexpected.length > 0) throw new Error(`Unexpected on the console: ${unexpected.join('\n')}`)
  if (missing.length > 0) throw new Error(`Missing on the console: ${missing.join(', ')}`)
})
