import { portDisplayName } from '@/msp/cli/peripherals'
import { useDialog } from '@/shell/dialogs/useDialog'
import { isExpertMode } from '@/shell/expertMode'
import { i18n, t } from '@/shell/i18n'
import type { FeaturePort } from './featurePort'

/** Asks before two features get the same port. Takes all feature ports of a tab. */
export function usePortConflicts(features: readonly FeaturePort[]) {
  function collectConflicts() {
    const withOthers = features.flatMap(({ conflict }) => conflict ?? [])
    const chosen = features
      .map(({ selection }) => selection)
      .filter(({ changed, identifier }) => changed && identifier !== -1)
    const amongThem = chosen
      .map(({ identifier }) => ({
        port: portDisplayName(identifier),
        heldBy: chosen.filter((other) => other.identifier === identifier).map(({ label }) => label),
      }))
      .filter(({ heldBy }) => heldBy.length > 1)
    // Each port once.
    return [...withOthers, ...amongThem].filter(
      ({ port }, i, all) => all.findIndex((other) => other.port === port) === i,
    )
  }

  /** Gives whether to save. Experts know what they do. */
  async function confirmPortConflicts(): Promise<boolean> {
    const conflicts = collectConflicts()
    if (isExpertMode() || conflicts.length === 0) return true
    const items = conflicts.map(({ port, heldBy }) =>
      i18n.getMessage('portsConflictItem', { port, features: heldBy.join(', ') }),
    )
    const text = [
      `<p>${i18n.getMessage('portsConflictWarning')}</p>`,
      `<ul class="my-3">${items.map((item) => `<li>${item}</li>`).join('')}</ul>`,
      `<p>${i18n.getMessage('portsConflictQuestion')}</p>`,
    ].join('')
    return useDialog().showYesNo(t('portsConflictTitle'), text, {
      yesText: t('portsConflictSaveAnyway'),
      noText: t('portsConflictCancel'),
      destructive: true,
    })
  }

  return { collectConflicts, confirmPortConflicts }
}
