import type { Texts } from '../../../.generated/texts'

/** A key of the English message file, which is where every text is written first. */
export type TextKey = keyof Texts

/** The keys whose texts want nothing filled but `P`; by default, nothing at all. */
export type TextKeyWith<P = never> = {
  [K in TextKey]: [Texts[K]] extends [P] ? ([P] extends [Texts[K]] ? K : never) : never
}[TextKey]

type Positional = string | number | boolean | readonly (string | number | boolean)[]

/** What the text of a key wants filled: nothing, values in order, or values by name. */
export type ValuesOf<K extends TextKey> = [Texts[K]] extends [never]
  ? []
  : [values: Extract<Texts[K], number> extends never ? Record<Texts[K], unknown> : Positional]
