import type { Answer, Routes } from './startServices'

/** A tile that says which one it is. */
const tile = (name: string, ground: string): Answer => ({
  headers: { 'Content-Type': 'image/svg+xml' },
  body: `<svg xmlns="http://www.w3.org/2000/svg" width="256" height="256">
    <rect width="256" height="256" fill="${ground}" stroke="#8888" />
    <text x="8" y="20" font-family="sans-serif" font-size="12" fill="#888">${name}</text>
  </svg>`,
})

/** The ground of the maps, and where the pilot seems to be. */
export const mapRoutes: Routes = {
  'GET /streetTiles/*/*/*': (_, ...place) => tile(place.join('/'), '#e8e4d8'),
  'GET /satelliteTiles/vt/*': (_, place) => tile(place.replaceAll('&', ' '), '#34452f'),
  // Hills of 100 metres to 300.
  'POST /ground/api/v1/lookup': ({ body }) => {
    const { locations } = JSON.parse(body) as { locations: { longitude: number }[] }
    const results = locations.map(({ longitude }) => ({
      elevation: 200 + 100 * Math.sin(longitude * 700),
    }))
    return { body: { results } }
  },
  'GET /ipLocation/json/': () => ({ body: { latitude: 47.37, longitude: '8.54' } }),
}
