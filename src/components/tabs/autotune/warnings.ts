/*
 * Collects the warnings that go with the proposed gains. Each reason first gathers the axes it
 * applies to, and a reason that affects none adds no text. The texts name their axes and keep a
 * fixed order.
 */
import type { AxisGains } from '@/autotune/gainProposal'
import { t } from '@/shell/i18n'
import type { ShownAxis } from './useShownAxes'

/** Why a proposal stops short of what the measurement asks for, one text a reason. */
export function proposalWarnings(axes: ShownAxis[], targetPhaseMarginDeg: number): string[] {
  const gainsOf = ({ result }: ShownAxis) => result.gains
  const names = (affected: ShownAxis[]) => affected.map(({ label }) => t(label)).join(', ')
  const where = (test: (gains: AxisGains) => boolean) => axes.filter((axis) => test(gainsOf(axis)))
  // Gives a list of one text or none, so that spreading it below leaves no gaps.
  const when = (affected: ShownAxis[], text: (gains: AxisGains[]) => string) =>
    affected.length > 0 ? [text(affected.map(gainsOf))] : []

  const unreachable = where(({ targetCrossover }) => !Number.isFinite(targetCrossover))
  // Being clamped doesn't tell the direction; comparing the request with the limit does.
  const up = where((gains) => gains.gainClamped && gains.requestedGain > gains.gainClampLimit)
  const down = where((gains) => gains.gainClamped && gains.requestedGain < gains.gainClampLimit)
  const fragile = where(({ sensitivityUnreachable }) => sensitivityUnreachable)
  // An axis that can't reach the sensitivity at all gets that warning alone, not both.
  const binds = where((gains) => gains.sensitivityBinds && !gains.sensitivityUnreachable)
  const clampLimit = ([first]: AxisGains[]) => (first?.gainClampLimit ?? NaN).toFixed(1)

  return [
    ...when(unreachable, (gains) => {
      // The lowest margin limits all the axes named: 62.4 and 55 give 55.0°. Without a finite one
      // the text shows --.
      const reached = gains.map(({ maxPhaseMargin }) => maxPhaseMargin).filter(Number.isFinite)
      const limit = reached.length > 0 ? `${Math.min(...reached).toFixed(1)}°` : '--'
      return t('autotuneTargetUnreachable', [names(unreachable), targetPhaseMarginDeg, limit])
    }),
    ...when(up, (gains) => {
      const asked = Math.max(...gains.map(({ requestedGain }) => requestedGain)).toFixed(1)
      return t('autotuneGainClamped', [names(up), asked, clampLimit(gains)])
    }),
    ...when(down, (gains) => {
      // Two decimals, because a small request such as 0.04 would read as 0.0 with one.
      const asked = Math.min(...gains.map(({ requestedGain }) => requestedGain)).toFixed(2)
      return t('autotuneGainClamped', [names(down), asked, clampLimit(gains)])
    }),
    ...when(fragile, () => t('autotuneSensitivityUnreachable', [names(fragile)])),
    ...when(binds, () => t('autotuneSensitivityBinds', [names(binds)])),
  ]
}
