import type { Routes } from './startServices'

const boards = [
  { target: 'Wren 7', group: 'supported' },
  { target: 'WREN7MINI', group: 'supported' },
  { target: 'SWIFTH743', group: 'supported' },
  { target: 'ROBINF405', group: 'unsupported' },
  { target: 'FINCHF722' },
  { target: 'DODO<b>F3</b>', group: 'legacy' },
  { target: 'CUCKOOG4', group: 'beta' },
]
/** This one has its firmware ready, and signs in its name; for all others it is built on request. */
const readyMade = 'DODO<b>F3</b>'

const releases = [
  { release: '2025.12.1', label: 'Maintenance', type: 'Stable' },
  { release: '2026.09.0-RC1', label: 'Test it', type: 'ReleaseCandidate' },
  { release: '2026.06.1', label: 'Newest', type: 'Stable', unifiedConfig: true },
  { release: '2026.06.2', label: 'Drifts', type: 'Stable', withdrawn: true },
  { release: '2026.12.0-dev', label: 'Tonight', type: 'Unstable' },
]

/** The boards, their releases, and what there is to know of each release for each board. */
export const buildRoutes: Routes = {
  'GET /build/api/app/devices': () => ({ body: {} }),
  'GET /build/api/app/sponsors/*/*': () => ({ body: '' }),
  'GET /build/api/targets': () => ({ body: boards }),
  'GET /build/api/targets/*': (_, target) =>
    boards.some((board) => board.target === target)
      ? { body: { target, releases } }
      : { status: 404 },
  'GET /build/api/builds/*/*': (_, version, name) => {
    const board = boards.find(({ target }) => target === name)
    const found = releases.find(({ release }) => release === version)
    if (!board || !found) return { status: 404 }
    return {
      body: {
        ...board,
        release: version,
        releaseType: found.type,
        cloudBuild: name !== readyMade,
        configuration: name === 'SWIFTH743' ? undefined : [`# ${name}`, 'resource MOTOR 1 B00'],
        manufacturer: 'WRNL',
        mcu: 'STM32F745',
        date: '2026-03-07',
        releaseUrl: 'https://example.com/releases',
      },
    }
  },
}

/** So many boards that nobody reads them all. */
export const manyBoards = (count: number) =>
  Array.from({ length: count }, (_, i) => ({
    target: `BOARD${i}F${4 + (i % 4)}`,
    group: ['supported', 'unsupported', 'legacy'][i % 3],
  }))
