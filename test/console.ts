import { afterEach, beforeEach } from 'vitest'

/** An error that no test expects fails it. Whoever provokes one puts a spy in the place of `console.error`. */
const errors: unknown[][] = []
const print = console.error
console.error = (...what: unknown[]) => {
  // The stores take Node.js for a server.
  if (!String(what[0]).includes('PINIA_R1004')) errors.push(what)
  print(...what)
}

// Modules complain of what the platform lacks as soon as they are loaded.
beforeEach(() => void errors.splice(0))
afterEach(() => {
  const unexpected = errors.map((what) => what.join(' '))
  if (unexpected.length > 0) throw new Error(`Unexpected on the console: ${unexpected.join('\n')}`)
})
