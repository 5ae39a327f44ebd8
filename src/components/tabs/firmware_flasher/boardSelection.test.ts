// @vitest-environment jsdom
import { expect, it } from 'vitest'
import type { Target } from '@/account/buildApi'
import {
  getSelectMenuItems,
  getTargetQualification,
  groupBoards,
  offeredReleases,
} from './boardSelection'
import type { Release } from './boardSelection'

/**
 * The groups come unsorted, and two of them need care. FINCH has no group, which counts as
 * 'unsupported'. 'constructor' is a name that plain objects inherit, so it stays an unknown group
 * only because the lookup asks for own keys.
 */
const targets = [
  { target: 'ROBIN', group: 'beta' },
  { target: 'DODO', group: 'legacy' },
  { target: 'WRENF7', group: 'supported' },
  { target: 'FINCH' },
  { target: 'SWIFTF7', group: 'constructor' },
  { target: 'EAGLEF7', group: 'supported' },
] as Target[]

it('lists the boards by how far they can be trusted, and finds them by a part of their name', () => {
  const groups = groupBoards(targets)
  const shown = (term: string) =>
    getSelectMenuItems(groups, term).map(({ type, label }) => (type ? `${type} ${label}` : label))
  // An empty term is part of every name, so all boards are listed. Each group starts with a
  // separator, which has no label and thus reads 'separator undefined'; the very first one is cut
  // off.
  expect(shown('')).toEqual([
    'label firmwareFlasherOptionLabelVerifiedPartner',
    'EAGLEF7',
    'WRENF7',
    'separator undefined',
    'label firmwareFlasherOptionLabelVendorCommunity',
    'FINCH',
    'separator undefined',
    'label firmwareFlasherOptionLabelLegacy',
    'DODO',
    'separator undefined',
    'label beta',
    'ROBIN',
    'separator undefined',
    'label constructor',
    'SWIFTF7',
  ])
  // The term is trimmed and compared in lower case. 'wrenf7' holds 'nf7' while 'eaglef7' and
  // 'swiftf7' do not, and a group without a match loses its heading too.
  expect(shown(' nf7 ')).toEqual(['label firmwareFlasherOptionLabelVerifiedPartner', 'WRENF7'])
  expect(targets.map((target) => getTargetQualification(target).isVerified)).toEqual(
    targets.map(({ group }) => group === 'supported'),
  )
})

/**
 * Compared as text, 4.5.2 would come after 4.5.10. 'nightly' bears no version and goes last, '+2'
 * ranks above the same candidate without it, and the unknown type 'Secret' is shown for no build
 * type.
 */
const releases = [
  { release: 'nightly', type: 'Stable' },
  { release: '2026.03.1', type: 'Stable' },
  { release: '4.5.2', type: 'Stable' },
  { release: '4.5.10', type: 'Stable' },
  { release: '4.5.11', type: 'Stable', withdrawn: true },
  { release: '2026.06.0-RC1', type: 'ReleaseCandidate' },
  { release: '2026.06.0-RC1+2', type: 'ReleaseCandidate' },
  { release: '2026.12.0', type: 'Unstable' },
  { release: '2027.6.0', type: 'Secret' },
] as Release[]

it.each([
  [0, ['2026.03.1', '4.5.10', '4.5.2', 'nightly']],
  [1, ['2026.06.0-RC1+2', '2026.06.0-RC1', '2026.03.1', '4.5.10', '4.5.2', 'nightly']],
  [2, ['2026.12.0', '2026.06.0-RC1+2', '2026.06.0-RC1', '2026.03.1', '4.5.10', '4.5.2', 'nightly']],
])('offers by build type %i, newest first: %j', (buildType, offered) => {
  expect(offeredReleases(releases, buildType).map(({ release }) => release)).toEqual(offered)
})
