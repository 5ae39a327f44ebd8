import { getConfig, setConfig } from '@/shell/settings'

export interface FavoritePreset {
  /** The preset's page. */
  presetPath: string
  /** Milliseconds since 1970. */
  lastPickDate: number
}

/** Beyond it, those not picked for the longest time are forgotten. */
const most = 51

const isFavorite = (value: Partial<FavoritePreset> | null): value is FavoritePreset =>
  typeof value?.presetPath === 'string' && typeof value.lastPickDate === 'number'

const sorted = (list: readonly FavoritePreset[]) =>
  list.toSorted((a, b) => a.lastPickDate - b.lastPickDate).slice(-most)

export function loadFavorites(): FavoritePreset[] {
  const { FavoritePresetsList: stored } = getConfig('FavoritePresetsList')
  return Array.isArray(stored) ? sorted(stored.filter(isFavorite)) : []
}

export const storeFavorites = (list: readonly FavoritePreset[]) =>
  setConfig({ FavoritePresetsList: list })

export const removeFavorite = (list: readonly FavoritePreset[], path: string) =>
  list.filter(({ presetPath }) => presetPath !== path)

/** Also for one that is there: it counts as picked now. */
export const addFavorite = (list: readonly FavoritePreset[], path: string, now = Date.now()) =>
  sorted([...removeFavorite(list, path), { presetPath: path, lastPickDate: now }])
