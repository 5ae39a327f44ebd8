import { getConfig, setConfig } from '@/shell/settings'

/** What the pilot hid of a log's header, and in which order he wants its panes. */
export interface HeaderLayout {
  /** By title. */
  hiddenGroups: string[]
  hiddenFields: string[]
  paneOrder: string[]
}

const listeners = new Set<(layout: HeaderLayout) => void>()

/** The texts of a list, each once; none in anything else. */
const texts = (value: unknown): string[] =>
  Array.isArray(value) ? [...new Set(value.filter((item) => typeof item === 'string'))] : []

export function getHeaderLayout(): HeaderLayout {
  const stored = getConfig(['bbv-hidden-groups', 'bbv-hidden-fields', 'bbv-pane-order'])
  return {
    hiddenGroups: texts(stored['bbv-hidden-groups']),
    hiddenFields: texts(stored['bbv-hidden-fields']),
    paneOrder: texts(stored['bbv-pane-order']),
  }
}

/** Gives what takes the listener back. */
export function onHeaderLayoutChange(listener: (layout: HeaderLayout) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** Stores a layout, which may come from a file and hold anything; gives what is left of it. */
export function applyHeaderLayout(given: unknown): HeaderLayout {
  const { hiddenGroups, hiddenFields, paneOrder } = Object(given) as Record<string, unknown>
  setConfig({
    'bbv-hidden-groups': texts(hiddenGroups),
    'bbv-hidden-fields': texts(hiddenFields),
    'bbv-pane-order': texts(paneOrder),
  })
  const layout = getHeaderLayout()
  for (const listener of listeners) listener(layout)
  return layout
}
