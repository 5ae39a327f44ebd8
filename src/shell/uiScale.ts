import { getConfig } from './settings'

/** The scale of the whole interface, from half to one and a half; 1 for anything that is no number. */
export function clampUiScale(value: unknown): number {
  const scale = Number(value)
  return Number.isFinite(scale) ? Math.min(1.5, Math.max(0.5, scale)) : 1
}

/** Up to Safari 26, what `zoom` enlarges is measured as if it were not, and presses land beside it. */
function measuresZoom(): boolean {
  const probe = document.createElement('div')
  probe.style.cssText = 'position: absolute; width: 10px; zoom: 2'
  document.body.append(probe)
  const { width } = probe.getBoundingClientRect()
  probe.remove()
  // It is not exactly 20 where the pilot has made the page itself smaller.
  return width > 15
}
let canZoom: boolean | undefined

export function applyUiScale(value: unknown): number {
  const scale = clampUiScale(value)
  const { body, documentElement } = document
  body.style.setProperty('--ui-scale', String(scale))
  canZoom ??= measuresZoom()
  if (canZoom) return scale
  // All sizes that count go by that of the root's text.
  body.style.setProperty('--ui-zoom', '1')
  documentElement.style.fontSize = `${scale * 100}%`
  return scale
}

export const applyStoredUiScale = () => applyUiScale(getConfig('uiScale', 1).uiScale)
