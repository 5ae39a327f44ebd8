import type { TextKeyWith } from '@/shell/i18n'

export type Range = readonly [min: number, max: number]

/** A number on the screen, and how the board keeps it. */
export interface NumberSetting<Field extends string> {
  field: Field
  label: TextKeyWith
  help?: TextKeyWith
  unit?: string
  /** How many of the board's units make one of those shown. */
  scale?: number
  step?: number
  /** Always so many digits behind the point. */
  decimals?: number
  range: Range
}
