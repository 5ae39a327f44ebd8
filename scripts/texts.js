// The English message file is where texts are written. From it come the types by which a misspelt
// key, or a value that a text has no place for, does not compile.
//
//   node scripts/texts.js                      writes the types (every build does it, too)
//   node scripts/texts.js add FILE [LANGUAGE]  adds or replaces the texts of another file of the same form
//   node scripts/texts.js missing LANGUAGE     lists the texts that a language leaves to English
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'

const fileOf = (language = 'en') =>
  new URL(`../public/locales/${language}/messages.json`, import.meta.url)
const english = fileOf()
const types = new URL('../.generated/texts.d.ts', import.meta.url)

/** @typedef {Record<string, { message: string, description?: string }>} Messages */

/** @param {URL | string} file @returns {Messages} */
const read = (file) => JSON.parse(readFileSync(file, 'utf8'))

/** What a text wants filled: digits for $1, names in quotes for {{name}}. */
/** @param {Messages} messages @param {string} key @returns {string[]} */
function placeholders(messages, key) {
  const text = messages[key]?.message ?? ''
  const own = [...text.matchAll(/\$([1-9])|{{\s*(\w+)\s*}}/g)].map(
    ([, digit, name]) => digit ?? `'${name}'`,
  )
  const nested = [...text.matchAll(/\$t\(([^).]+)/g)].flatMap(([, other = '']) =>
    placeholders(messages, other),
  )
  return [...new Set([...own, ...nested])]
}

export function writeTextTypes() {
  const messages = read(english)
  const rows = Object.keys(messages).map(
    (key) => `  '${key}': ${placeholders(messages, key).join(' | ') || 'never'}`,
  )
  mkdirSync(new URL('.', types), { recursive: true })
  writeFileSync(
    types,
    `/** Each text and what it wants filled. */\nexport interface Texts {\n${rows.join('\n')}\n}\n`,
  )
}

/** Keeps the types in step while Vite builds or serves. @returns {import('vite').Plugin} */
export const textTypes = () => ({
  name: 'text-types',
  buildStart: writeTextTypes,
  configureServer: (server) => {
    server.watcher.on('change', (file) => {
      if (file === fileURLToPath(english)) writeTextTypes()
    })
  },
})

/** @param {string} file @param {string} [language] */
function add(file, language) {
  const merged = Object.entries({ ...read(fileOf(language)), ...read(file) })
  merged.sort(([a], [b]) => (a < b ? -1 : 1))
  writeFileSync(fileOf(language), `${JSON.stringify(Object.fromEntries(merged), null, 2)}\n`)
}

/** In the form that `add` takes. @param {string} language */
function missing(language) {
  const translated = read(fileOf(language))
  const left = Object.entries(read(english)).filter(([key]) => !translated[key])
  console.log(JSON.stringify(Object.fromEntries(left), null, 2))
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const [command, argument, language] = process.argv.slice(2)
  if (command === 'add' && argument) add(argument, language)
  if (command === 'missing' && argument) missing(argument)
  writeTextTypes()
}
