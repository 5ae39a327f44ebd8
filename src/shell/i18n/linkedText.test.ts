// @vitest-environment jsdom
import { expect, it } from 'vitest'
import { i18n } from '.'
import { linkedText } from './linkedText'

const link = '<a href="{{address}}">Details</a>'

it.each([
  [`All is free. Read on. ${link} are here.`, 'All is free. Read on.'],
  [
    `Version 4.5 has it! See the ${link}. More <b>soon</b>.`,
    'Version 4.5 has it! More <b>soon</b>.',
  ],
  [`${link}: read them before you fly`, ''],
])('without an address, leaves out the sentence of its link: %s', (text, left) => {
  // No language is loaded here, so the translator's language is empty and its only fallback is
  // English, where this puts the text. Each case overwrites the one before it under the same key.
  i18n.addResources({ defaultSoftwareText: text })
  expect(linkedText('defaultSoftwareText', '')).toBe(left)
  expect(linkedText('defaultSoftwareText', 'https://a')).toBe(
    text.replace('{{address}}', 'https://a'),
  )
})
