/*
 * Reads the style sheet as text and checks the colours of each theme by calculation, without a
 * browser. `block` takes the colours out of one rule, and the rules are laid over each other to
 * make up the themes. Both tests run once per theme: the first holds texts, fills and field lines
 * against their backgrounds by `contrast`, the second also tells the channel lines apart by
 * `difference`. Both measures start from `linear`.
 */
import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'

type Colours = Record<string, string>
const css = readFileSync(new URL('./colours.css', import.meta.url), 'utf8')

/**
 * The selector has to begin a line, and the first closing brace ends the rule, so nothing may be
 * nested in it. Values such as `var(...)` are left out. A selector that is not found gives -1 and
 * fails under its own name.
 */
function block(selector: string): Colours {
  const at = css.indexOf(`\n${selector} {`)
  expect(at, selector).toBeGreaterThan(0)
  const rules = css.slice(at, css.indexOf('}', at)).matchAll(/--([\w-]+): (#[0-9a-f]{6})/g)
  return Object.fromEntries([...rules].map(([, name, colour]) => [name, colour]))
}

const linear = (colour: string) =>
  [1, 3, 5]
    .map((at) => parseInt(colour.slice(at, at + 2), 16) / 255)
    .map((part) => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4))

function luminance(colour: string): number {
  const [r = 0, g = 0, b = 0] = linear(colour)
  return 0.2126 * r + 0.7152 * g + 0.0722 * b
}

/**
 * Sorted first, so the order of the arguments does not matter. Equal colours give 1, black and
 * white 1.05 / 0.05 = 21.
 */
function contrast(a: string, b: string): number {
  const [dark = 0, light = 0] = [luminance(a), luminance(b)].sort((x, y) => x - y)
  return (light + 0.05) / (dark + 0.05)
}

const light = block(':root')
/**
 * Later spreads win: what `.dark` does not set keeps its value from `:root`.
 */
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
  // Gathers all pairs below 4.5, so that one failure names each of them with its ratio.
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
  for (const surface of ['ui-bg', 'ui-bg-muted']) {
    const line = contrast(colours['field-line'] ?? '', colours[surface] ?? '')
    expect(line, surface).toBeGreaterThan(3)
  }
})

/** How different two colours look: in OKLab, where equal distances look equal. */
function difference(a: string, b: string): number {
  // Linear light becomes three cone responses, their cube roots become lightness and two colour
  // axes. Black and white lie about 1 apart, which gives the scale for the 0.14 asked below.
  const [p, q] = [a, b].map((colour) => {
    const [r = 0, g = 0, b = 0] = linear(colour)
    const [l, m, s] = [
      Math.cbrt(0.4122 * r + 0.5363 * g + 0.0514 * b),
      Math.cbrt(0.2119 * r + 0.6807 * g + 0.1074 * b),
      Math.cbrt(0.0883 * r + 0.2817 * g + 0.63 * b),
    ]
    return [
      0.2105 * l + 0.7936 * m - 0.0041 * s,
      1.978 * l - 2.4286 * m + 0.4506 * s,
      0.0259 * l + 0.7828 * m - 0.8087 * s,
    ]
  })
  return Math.hypot(...(p ?? []).map((part, i) => part - (q?.[i] ?? 0)))
}

it.each(themes)('every line is seen, and told from the others: %s', (_, colours) => {
  const lines = Array.from({ length: 16 }, (_, i) => colours[`color-channel-${i + 1}`] ?? '')
  const axes = ['roll', 'pitch', 'yaw'].map((axis) => colours[`color-axis-${axis}`])
  expect(axes).toEqual(lines.slice(0, 3))
  for (const line of lines) {
    expect(contrast(line, colours['ui-bg'] ?? ''), line).toBeGreaterThan(3)
    for (const other of lines) {
      if (other !== line) expect(difference(line, other), `${line} ${other}`).toBeGreaterThan(0.14)
    }
  }
  // As a fill, an axis carries text.
  for (const axis of axes) expect(contrast(axis ?? '', '#000000'), axis).toBeGreaterThan(4.5)
})
