/** What the pilot hid of a log's header, and in which order he wants its panes. */
export interface HeaderLayout {
  /** By title. */
  hiddenGroups: string[]
  hiddenFields: string[]
  paneOrder: string[]
}

const keys = {
  hiddenGroups: 'bbv-hidden-groups',
  hiddenFields: 'bbv-hidden-fields',
  paneOrder: 'bbv-pane-order',
} satisfies Record<keyof HeaderLayout, string>

const listeners = new Set<(layout: HeaderLayout) => void>()

const isText = (value: unknown): value is string => typeof value === 'string'

/** The texts of a list, each once; none in anything else. */
const texts = (value: unknown): string[] =>
  Array.isArray(value) ? [...new Set(value.filter(isText))] : []

function read(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? '[]')
  } catch {
    // Not written by us, or no storage at all: the same as nothing.
    return []
  }
}

const makeLayout = (list: (name: keyof HeaderLayout) => unknown): HeaderLayout => ({
  hiddenGroups: texts(list('hiddenGroups')),
  hiddenFields: texts(list('hiddenFields')),
  paneOrder: texts(list('paneOrder')),
})

export const getHeaderLayout = (): HeaderLayout => makeLayout((name) => read(keys[name]))

/** Gives what takes the listener back. */
export function onHeaderLayoutChange(listener: (layout: HeaderLayout) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Stores a layout, which may come from a file and hold anything; gives what is left of it. */
export function applyHeaderLayout(given: unknown): HeaderLayout {
  const found = (given ?? {}) as Partial<Record<keyof HeaderLayout, unknown>>
  const layout = makeLayout((name) => found[name])
  for (const name of Object.keys(keys) as (keyof HeaderLayout)[]) {
    try {
      localStorage.setItem(keys[name], JSON.stringify(layout[name]))
    } catch (error) {
      console.warn('The header layout lasts only until the page closes:', error)
    }
  }
  for (const listener of listeners) listener(layout)
  return layout
}
