import { addresses } from '@/shell/addresses'

const imagery = (kind: string) =>
  addresses.satelliteTiles && `${addresses.satelliteTiles}/vt/lyrs=${kind}&x={x}&y={y}&z={z}`

/** Where the ground of maps comes from; empty when its server has no address. */
export const tileUrls = {
  street: addresses.streetTiles && `${addresses.streetTiles}/{z}/{x}/{y}.png`,
  satellite: imagery('s'),
  hybrid: imagery('y'),
}
