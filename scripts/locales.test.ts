import { readdirSync, readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { languageCodes } from '../src/shell/i18n/languages'

type Messages = Record<string, { message: string }>
const folder = new URL('../public/locales/', import.meta.url)
const read = (language: string) =>
  JSON.parse(readFileSync(new URL(`${language}/messages.json`, folder), 'utf8')) as Messages

const english = read('en')
/** Words may be the same in another language, and are left out there. A sentence never is. */
const sentences = Object.entries(english)
  .filter(([, { message }]) => /[.!?](<[^>]+>)*$/.test(message))
  .map(([key]) => key)

/** What a translation must keep: placeholders, references and markup, in any order. */
const frame = (text = '') =>
  (text.match(/\$[1-9]|{{\s*\w+\s*}}|\$t\([^)]+\)|<[^>]+>/g) ?? []).sort().join(' ')

it('has a file for every language and no other', () => {
  expect(readdirSync(folder).sort()).toEqual([...languageCodes].sort())
})

it.each(languageCodes)(
  '%s has a text for each of its keys, with the placeholders and the markup of the English one',
  (language) => {
    const texts = read(language)
    expect(sentences.filter((key) => !texts[key])).toEqual([])
    const broken = Object.entries(texts)
      .filter(
        ([key, { message }]) => message === '' || frame(message) !== frame(english[key]?.message),
      )
      .map(([key]) => key)
    expect(broken).toEqual([])
  },
)
