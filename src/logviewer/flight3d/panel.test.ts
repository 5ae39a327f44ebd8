/*
 * Checks the pure calculations behind the flight panel: fitting and converting its place, choosing
 * map tiles, and counting line segments across gaps. The cases use plain numbers, so no browser,
 * scene or log is involved.
 */
import { expect, it } from 'vitest'
import { fitPlace, fromShares, toShares } from './panelPlace'
import { findTiles } from './tileGround'
import { countSegments } from './trackObjects'

const room = { width: 1000, height: 500 }

// In the first case 90% of 1000 is 900, but a width of 350 leaves no left edge beyond 650.
it.each([
  [{ left: '90%', top: '90%', width: '35%', height: '45%' }, [650, 275, 350, 225]],
  [{ left: '2%', top: '5%', width: '1%', height: '1%' }, [20, 25, 220, 160]],
  [{ left: '-9%', top: '12.5%', width: '300%', height: '50%' }, [0, 62.5, 1000, 250]],
])('keeps the panel of %j within the graphs', (shares, [left, top, width, height]) => {
  const place = fitPlace(fromShares(shares, room), room)
  expect(place).toEqual({ left, top, width, height })
  expect(fromShares(toShares(place, room), room)).toEqual(place)
})

it.each([
  [0.0006, 19, 19],
  [0.0006, 20, 20],
  [0.1, 20, 13],
  [5, 20, 12],
])('covers %d degrees with no more tiles than it must', (size, maxZoom, expected) => {
  const box = { minLat: 47, maxLat: 47 + size, minLon: 8, maxLon: 8 + size }
  const { zoom, tiles } = findTiles(box, maxZoom)
  expect(zoom).toBe(expected)
  if (zoom > 12) expect(tiles.length).toBeLessThanOrEqual(64)
  // The middle of the box, by the formula that tile servers give.
  if (maxZoom === 19) expect(tiles).toContainEqual({ x: 273795, y: 184405 })
})

// Sample 1 is not joined to sample 2, so the count stays at 1 there. The last entry is the total
// of three segments.
it('draws no line across a gap', () => {
  const samples = [0, 1, 2, 3, 4].map((tUs) => ({ tUs, n: 0, u: 0, e: 0 }))
  const track = { samples, gapAfter: Uint8Array.from([0, 1, 0, 0, 0]) }
  expect([...countSegments(track)]).toEqual([0, 1, 1, 2, 3, 3])
})
