import { isSaveBlocked, unsavedSettings } from '@/msp/board/memory'
import { t } from '@/shell/i18n'
import { getTabLabel } from '@/shell/tabs/switchTab'

/** What a pilot in this tab must know, and can do, while the board goes by half a save. */
export function unsavedText(tab: string): string {
  if (!isSaveBlocked(tab)) return t('unsavedPartHere')
  const { change, tab: origin = '' } = unsavedSettings() ?? {}
  return change === 'mixed' ? t('unsavedMixed') : t('unsavedPart', { tab: getTabLabel(origin) })
}
