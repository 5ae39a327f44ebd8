import { getConfig } from './settings'

/** The scale of the whole interface, from half to one and a half; 1 for anything that is no number. */
export function clampUiScale(value: unknown): number {
  const scale = Number(value)
  return Number.isFinite(scale) ? Math.min(1.5, Math.max(0.5, scale)) : 1
}

export function applyUiScale(value: unknown): number {
  const scale = clampUiScale(value)
  document.body.style.setProperty('--ui-scale', String(scale))
  return scale
}

export const applyStoredUiScale = () => applyUiScale(getConfig('uiScale', 1).uiScale)
