import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'

type Colours = Record<string, string>
const css = readFileSync(new URL('./colours.css', import.meta.url), 'utf8')

function block(selector: string): Colours {
  const at = css.indexOf(`\n${selector} {`)
  expect(at, selector).toBeGreaterThan(0)
  const rules = css.slice(at, css.indexOf('}', at)).matchAll(/--([\w-]+): (#[0-9a-f]{6})/g)
  return Object.fromEntries([...rules].map(([, name, colour]) => [name, colour]))
}

function luminance(colour: string): number {
  const [r = 0, g = 0, b = 0] = [1, 3, 5]
    .map((at) => parseInt(colour.slice(at, at + 2), 16) / 255)
    .map((part) => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4))
  return 0.2126 * r + 0.7152 * g + 0.0722 * b
}

function contrast(a: string, b: string): number {
  const [dark = 0, light = 0] = [luminance(a), luminance(b)].sort((x, y) => x - y)
  return (light + 0.05) / (dark + 0.05)
}

const light = block(':root')
const dark = { ...light, ...block('.dark') }
const themes: [string, Colours][] = [
  ['light', light],
  ['dark', dark],
  ['light amber', { ...light, ...block("[data-theme='amber']") }],
  [
    'dark amber',
    { ...dark, ...block("[data-theme='amber']"), ...block(".dark [data-theme='amber']") },
  ],
  ['contrast', { ...dark, ...block(".dark [data-theme='contrast']") }],
]

it.each(themes)('every text is legible: %s', (_, colours) => {
  const surfaces = ['ui-bg', 'ui-bg-muted', 'ui-bg-elevated']
  const texts = Object.keys(colours).filter((name) => /^(ink|ui-text)(?!.*inverted)/.test(name))
  const fills = ['primary', 'success', 'info', 'warning'].map((name) => `ui-${name}`)
  const pairs = [
    ...texts.flatMap((text) => surfaces.map((surface) => [text, surface] as const)),
    ['ui-text-inverted', 'ui-bg-inverted'] as const,
  ]
  const faint = pairs
    .map(([text, surface]) => [
      text,
      surface,
      contrast(colours[text] ?? '', colours[surface] ?? ''),
    ])
    .concat(fills.map((fill) => ['black', fill, contrast('#000000', colours[fill] ?? '')]))
    .concat([['white', 'ui-error', contrast('#ffffff', colours['ui-error'] ?? '')]])
    .filter(([, , ratio]) => Number(ratio) < 4.5)
  expect(faint).toEqual([])
})
