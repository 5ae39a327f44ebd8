/*
 * Lays map or satellite images under a flight as a flat mosaic of textured squares. The flight's
 * box decides the zoom and the tiles, each tile's corners are turned back into degrees and then
 * into the track's local metres, and the images load on their own. A tile stays hidden until its
 * image arrives, when the caller is told. Images may arrive after disposal, so a flag shared with
 * the loading callbacks lets them free what nobody will draw.
 */
import {
  BufferAttribute,
  BufferGeometry,
  Group,
  Mesh,
  MeshBasicMaterial,
  SRGBColorSpace,
  TextureLoader,
} from 'three'
import { tileUrls } from '@/shell/map/tileUrls'
import { isOnlineAndUnmetered } from '@/shell/settings'
import type { FlightTrack, GeoBox } from './flightTrack'

export const TILE_SOURCES = {
  map: { url: tileUrls.street, maxZoom: 19, attribution: '© OpenStreetMap contributors' },
  satellite: { url: tileUrls.satellite, maxZoom: 20, attribution: 'Imagery © Google' },
}
export type TileSource = keyof typeof TILE_SOURCES

const mostTiles = 64
const lowestZoom = 12

/** Both in tiles from the north-west corner of the world. */
function toTile(lat: number, lon: number, zoom: number) {
  // The Web Mercator projection, in which y grows southwards. Latitude 0 and longitude 0 at zoom 1
  // give 1 and 1, the middle of a world two tiles wide.
  const angle = (lat * Math.PI) / 180
  return {
    x: ((lon + 180) / 360) * 2 ** zoom,
    y: ((1 - Math.asinh(Math.tan(angle)) / Math.PI) / 2) * 2 ** zoom,
  }
}

/**
 * The inverse of `toTile`; whole numbers give the north-west corner of a tile.
 */
function fromTile(x: number, y: number, zoom: number) {
  const angle = Math.atan(Math.sinh(Math.PI * (1 - (2 * y) / 2 ** zoom)))
  return { lat: (angle * 180) / Math.PI, lon: (x / 2 ** zoom) * 360 - 180 }
}

/** The tiles around a flight, as sharp as a fair number of them can be. */
export function findTiles({ minLat, maxLat, minLon, maxLon }: GeoBox, maxZoom: number) {
  const [padLat, padLon] = [0.2 * (maxLat - minLat), 0.2 * (maxLon - minLon)]
  for (let zoom = maxZoom; ; zoom--) {
    // The north-west corner comes first, as it has the smallest x and y.
    const first = toTile(maxLat + padLat, minLon - padLon, zoom)
    const last = toTile(minLat - padLat, maxLon + padLon, zoom)
    const [x0, y0] = [Math.floor(first.x), Math.floor(first.y)]
    // Both end tiles count: from 3.2 to 5.1 there are three columns, 3, 4 and 5. A box without any
    // extent still gets one tile.
    const columns = Math.floor(last.x) - x0 + 1
    const rows = Math.floor(last.y) - y0 + 1
    // Each step down halves the tiles along both sides. At the lowest zoom the search ends even
    // with more than 64 tiles, so a very long flight can exceed that number.
    if (columns * rows > mostTiles && zoom > lowestZoom) continue
    const tiles = Array.from({ length: columns * rows }, (_, i) => ({
      x: x0 + (i % columns),
      y: y0 + Math.floor(i / columns),
    }))
    return { zoom, tiles }
  }
}

/** The flat ground below a track. Each tile shows once its image is there. */
export class TileGround {
  readonly group = new Group()
  private readonly tiles: Mesh<BufferGeometry, MeshBasicMaterial>[] = []
  private isDisposed = false

  constructor(track: FlightTrack, source: TileSource, onArrival: () => void) {
    const { url, maxZoom } = TILE_SOURCES[source]
    // The group then stays empty, and the other methods have nothing to do.
    if (!url || !isOnlineAndUnmetered()) return
    const loader = new TextureLoader().setCrossOrigin('anonymous')
    const { zoom, tiles } = findTiles(track.box, maxZoom)
    this.tiles = tiles.map(({ x, y }) => {
      const tile = new Mesh(tileShape(track, x, y, zoom), new MeshBasicMaterial())
      tile.visible = false
      // Behind the track, which shines through when the ground is translucent.
      tile.renderOrder = 10
      const address = url.replace('{x}', `${x}`).replace('{y}', `${y}`).replace('{z}', `${zoom}`)
      loader.load(address, (image) => {
        if (this.isDisposed) {
          image.dispose()
          return
        }
        image.colorSpace = SRGBColorSpace
        tile.material.map = image
        // A material that gains its first map needs its shader built anew.
        tile.material.needsUpdate = true
        tile.visible = true
        onArrival()
      })
      return tile
    })
    this.group.add(...this.tiles)
  }

  /** For a craft below the ground. */
  setTranslucent(on: boolean) {
    for (const { material } of this.tiles) {
      material.setValues({ transparent: on, opacity: on ? 0.35 : 1, depthWrite: !on })
      material.needsUpdate = true
    }
  }

  dispose() {
    // Loads under way are not cancelled; their callbacks look at this flag.
    this.isDisposed = true
    this.group.removeFromParent()
    for (const { geometry, material } of this.tiles) {
      geometry.dispose()
      // Disposing of a material does not free its texture. Tiles still loading have none yet.
      material.map?.dispose()
      material.dispose()
    }
  }
}

function tileShape({ toLocal, origin, groundU }: FlightTrack, x: number, y: number, zoom: number) {
  const corners = [
    [x, y],
    [x + 1, y],
    [x, y + 1],
    [x + 1, y + 1],
  ].flatMap(([x = 0, y = 0]) => {
    const { lat, lon } = fromTile(x, y, zoom)
    const { n, e } = toLocal(lat, lon, origin.altM)
    return [n, groundU, e]
  })
  // The corners run north-west, north-east, south-west, south-east. The triangles are wound so
  // that they face up, with north as x, up as y and east as z; another order would hide the ground
  // from above.
  return new BufferGeometry()
    .setAttribute('position', new BufferAttribute(new Float32Array(corners), 3))
    .setAttribute('uv', new BufferAttribute(new Float32Array([0, 1, 1, 1, 0, 0, 1, 0]), 2))
    .setIndex([0, 2, 1, 1, 2, 3])
}
