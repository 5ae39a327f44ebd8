import type { Routes } from './startServices'

const targets = [
  { target: 'QUAIL4', group: 'legacy' },
  { target: 'SPARROW', group: 'supported' },
  { target: 'Wren 7', group: 'supported' },
  { target: 'FINCHF7', group: 'unsupported' },
  { target: 'MARTIN' },
  { target: 'OWLH7', group: 'beta' },
]

const release = (release: string, type = 'Stable', more = {}) => ({
  release,
  type,
  label: type === 'Unstable' ? 'nightly' : '2026',
  withdrawn: false,
  ...more,
})

const releases = [
  release('4.5.2'),
  release('4.6.0-RC2', 'ReleaseCandidate'),
  release('4.5.10'),
  release('4.5.11', 'Stable', { withdrawn: true }),
  release('4.7.0-alpha', 'Unstable'),
  release('4.3.1'),
]

/** The QUAIL4 gets what was built for everybody, and has no defaults. */
const record = (release: string, target: string) => ({
  target,
  release,
  releaseType: releases.find((known) => known.release === release)?.type,
  cloudBuild: target !== 'QUAIL4',
  configuration: target === 'QUAIL4' ? undefined : [`# the defaults of ${target}`],
  manufacturer: 'WRNL',
  mcu: 'STM32F7X2',
  date: '07-Mar-2026',
  releaseUrl: `https://releases.invalid/${release}`,
  group: targets.find((known) => known.target === target)?.group,
})

export const buildRoutes: Routes = {
  'GET /build/api/app/devices': () => ({ body: {} }),
  'GET /build/api/app/sponsors/*/landing': () => ({ body: '' }),
  'GET /build/api/app/sponsors/*/flash': () => ({ body: '' }),
  'GET /build/api/targets': () => ({ body: targets }),
  'GET /build/api/targets/*': () => ({ body: { releases } }),
  'GET /build/api/builds/*/*': (_, release, target) => ({ body: record(release, target) }),
}
