import TileState from 'ol/TileState'
import type ImageTile from 'ol/ImageTile'
import TileLayer from 'ol/layer/Tile'
import { fromLonLat, toLonLat } from 'ol/proj'
import XYZ from 'ol/source/XYZ'
import { addresses } from '@/shell/addresses'
import { isOnlineAndUnmetered } from '@/shell/settings'
import { tileUrls } from './tileUrls'

/** A position in degrees. Maps alone name the longitude first, and only inside this folder. */
export interface Place {
  latitude: number
  longitude: number
}

export const toMap = ({ longitude, latitude }: Place) => fromLonLat([longitude, latitude])

/** A way from place to place. Across the date line it goes on, and not back around the Earth. */
export function toMapLine(places: readonly Place[]): number[][] {
  const [world = 0] = toMap({ latitude: 0, longitude: 360 })
  let before: number | undefined
  return places.map((place) => {
    const [x = 0, y = 0] = toMap(place)
    before = x + Math.round(((before ?? x) - x) / world) * world
    return [before, y]
  })
}

/** Also of a click on the world's next copy, which a map draws beside it. */
export function fromMap(coordinate: number[]): Place {
  const [longitude = 0, latitude = 0] = toLonLat(coordinate)
  return { latitude, longitude }
}

const imagery = (kind: 'satellite' | 'hybrid') => ({
  url: tileUrls[kind],
  tilePixelRatio: devicePixelRatio || 1,
  attributions: `© ${addresses.satelliteTiles.replace(/^https?:\/\/([^/]*).*/, '$1')}`,
})

/** The ground of a map. Whoever lends it wants to be named. */
const sources = {
  street: () => ({
    url: tileUrls.street,
    maxZoom: 19,
    crossOrigin: 'anonymous',
    referrerPolicy: 'origin-when-cross-origin' as const,
    attributions:
      '© <a href="https://www.openstreetmap.org/copyright" target="_blank" rel="noopener">OpenStreetMap</a>',
  }),
  satellite: () => imagery('satellite'),
  hybrid: () => imagery('hybrid'),
}

export type LayerKey = keyof typeof sources

/** Asks nobody while the pilot has the network switched off. Such a tile stays blank. */
function loadTile(tile: ImageTile, url: string) {
  const image = tile.getImage()
  if (isOnlineAndUnmetered() && image instanceof HTMLImageElement) image.src = url
  else tile.setState(TileState.ERROR)
}

/** Stays empty when its server has no address. */
export function tileLayer(key: LayerKey, visible = true) {
  const { url, ...options } = sources[key]()
  const source = new XYZ({
    ...options,
    url: url || undefined,
    tileLoadFunction: (tile, address) => loadTile(tile as ImageTile, address),
  })
  return new TileLayer({ source, visible })
}
