import { t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'

/** The items of a list whose values are counted from 0, or from another number. */
export const choicesFrom = (first: number, ...labels: TextKeyWith[]) =>
  labels.map((label, i) => ({ value: first + i, label: t(label) }))
export const choices = (...labels: TextKeyWith[]) => choicesFrom(0, ...labels)
