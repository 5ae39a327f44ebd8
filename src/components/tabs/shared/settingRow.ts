import { i18n } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'

export type SettingRowTexts = ReturnType<ReturnType<typeof settingRow>>

/**
 * What a `SettingRow` of a tab is given: its texts, and the mark by which the search finds it. Without
 * a tab it has none: the search knows only the row that it belongs to.
 */
export const settingRow =
  (tab?: string, subtab = '') =>
  (label: TextKeyWith, help?: TextKeyWith) => ({
    label: i18n.getMessage(label),
    help: help && i18n.getMessage(help),
    'data-setting-search-id': tab && `${tab}:${subtab}:${label}:1`,
  })
