/*
 * Runs the translator on message files held in memory, with a shared list recording which
 * languages were asked for and in what order. Tests that load a language build their own
 * translator, so no loaded texts carry over; the list does, and is emptied before it is counted.
 * The tables further down call the parser and the language lookup directly.
 */
import { expect, it, vi } from 'vitest'
import { fallbackLanguages, findLanguage } from './languages'
import { escapeValue, parseInputFile, Translator } from './translator'

/**
 * There is no entry for pt, so loading pt-BR meets one fallback that fails.
 */
const files: Record<string, Record<string, string>> = {
  en: {
    upgrade: 'The <b>$1</b> tab',
    motors: 'See $t(tab.message) for {{what}}',
    tab: 'Motors',
    onlyEnglish: 'English',
  },
  de: { tab: 'Motoren', upgrade: 'Der Tab <b>$1</b>, $2' },
  'pt-BR': { tab: 'Motores' },
}
const fetched: string[] = []
const fetchFile = (language: string) => {
  fetched.push(language)
  const file = files[language]
  return file
    ? Promise.resolve(
        JSON.stringify(
          Object.fromEntries(Object.entries(file).map(([key, message]) => [key, { message }])),
        ),
      )
    : Promise.reject(new Error(`no ${language}`))
}

it('fills named, positional and nested texts, and inserts a value as it is written', async () => {
  const translator = new Translator(fallbackLanguages, fetchFile)
  await translator.use('de')
  const raw = (value: string) => value
  // Placeholders are filled in one pass, so a {{1}} inside a value stays as written. The 0 is
  // filled in, as only undefined counts as missing.
  expect(translator.fill('upgrade', ['<i>{{1}}</i>', 0], escapeValue)).toBe(
    'Der Tab <b>&lt;i&gt;{{1}}&lt;/i&gt;</b>, 0',
  )
  // A lone string counts as value 1; nothing fills {{2}}, so it stays.
  expect(translator.fill('upgrade', "Bob's", raw)).toBe("Der Tab <b>Bob's</b>, {{2}}")
  // The outer text comes from the English fallback, but the nested key is looked up afresh, in
  // German first.
  expect(translator.fill('motors', { what: 'more' }, raw)).toBe('See Motoren for more')
  expect(translator.fill('unknown', undefined, raw)).toBe('unknown')
  expect(translator.find('constructor')).toBeUndefined()
})

it('looks in the fallbacks for what a language lacks, and reads each file once', async () => {
  const complained = vi.spyOn(console, 'warn').mockReturnValue()
  const translator = new Translator(fallbackLanguages, fetchFile)
  fetched.length = 0
  await translator.use('pt-BR')
  expect(fetched).toEqual(['pt-BR', 'pt', 'en'])
  expect([translator.find('tab'), translator.find('onlyEnglish')]).toEqual(['Motores', 'English'])
  // The missing pt file only warns; a failure of pt-BR itself would make the call throw.
  expect(complained).toHaveBeenCalledTimes(1)
  await translator.use('en')
  expect(fetched).toHaveLength(3)
})

it('ends in the language chosen last', async () => {
  const translator = new Translator(fallbackLanguages, fetchFile)
  // Both calls note their wish before either file arrives, so the German one finds itself
  // overtaken and shows nothing.
  await Promise.all([translator.use('de'), translator.use('en')])
  expect(translator.language).toBe('en')
})

it('drops the notes for translators', () => {
  expect(parseInputFile('{"a":{"message":"$1 of $2","description":"x"}}')).toEqual({
    a: '{{1}} of {{2}}',
  })
})

it.each([
  ['<b>GPS</b> מוכן', '\u200f<b>GPS</b> מוכן'],
  ['{{tab}} נשמר', '\u200f{{tab}} נשמר'],
  ['חברו<br />USB וחכו', 'חברו<br />\u200fUSB וחכו'],
  ['\u200fPID נוכחי', '\u200fPID נוכחי'],
  ['<i>ה-GPS</i> מוכן', '<i>ה-GPS</i> מוכן'],
  ['GPS', 'GPS'],
])('runs from right to left whatever a paragraph begins with: %s', (message, marked) => {
  expect(parseInputFile(JSON.stringify({ a: { message } }))).toEqual({ a: marked })
})

// The whole code is tried first, then the part before the hyphen: de-AT matches nothing, de does.
it.each([
  ['pt_BR', 'pt-BR'],
  ['de-AT', 'de'],
  ['EN-us', 'en'],
  ['sr-cyrl', 'sr-Cyrl'],
  ['tlh', undefined],
  ['', undefined],
  [null, undefined],
])('takes %j for %j', (code, language) => expect(findLanguage(code)).toBe(language))
