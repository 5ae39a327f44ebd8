// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, onTestFinished, vi } from 'vitest'
import { createApp, ref } from 'vue'
import { i18n } from '@/shell/i18n'
import { useLocalField, type LocalField } from './localField'

// Short texts that show the numbers, so the expectations below do not hang on the real wording.
i18n.addResources({
  sensorConfigDeclinationAutoSet: 'set to {{value}}',
  sensorConfigDeclinationDrift: '{{saved}} or {{detected}}',
})
let place: { lat: number; lon: number } | null
let declination: number
// Only the two lookups are replaced. `parseLatLon` stays real, as the last test types places.
vi.mock('./position', async (original) => ({
  ...(await original()),
  readBoardPosition: async () => null,
  findPosition: async () => place && [place, 'network'],
}))
vi.mock('../../shared/geomagneticField', () => ({
  geomagneticField: () => ({ declination, inclination: 62.24, fieldStrength: 48_000 }),
}))

/** Opens the box for a board that keeps this declination, at a place that has that one. */
async function open(kept: number, there: number, isKnown = true) {
  place = isKnown ? { lat: 47, lon: 8 } : null
  declination = there
  // Nobody relies on where he was found an hour ago.
  vi.setSystemTime(Date.now() + 4_000_000)
  const saved = ref(kept)
  let local: LocalField | undefined
  // With `true` the place is looked up on mounting and the declination compared at once.
  const app = createApp({ setup: () => ((local = useLocalField(saved, true)), () => null) })
  app.mount(document.createElement('div'))
  onTestFinished(() => app.unmount())
  await vi.waitFor(() => expect(local).toBeDefined())
  // A real timer runs after the pending promises, so the lookup begun on mounting has ended by
  // then.
  await new Promise((settled) => setTimeout(settled))
  if (!local) throw new Error('not mounted')
  return { saved, local }
}

it.each([
  { kept: 0, there: 3.44, saved: 3.4, notice: 'set to 3.4', drift: undefined },
  { kept: 0, there: 0.04, saved: 0, notice: undefined, drift: undefined },
  { kept: 3.4, there: 4.3, saved: 3.4, notice: undefined, drift: undefined },
  { kept: 3.4, there: 4.5, saved: 3.4, notice: undefined, drift: '3.4 or 4.5' },
])('with $kept on the board and $there outside', async ({ kept, there, saved, ...texts }) => {
  const { saved: shown, local } = await open(kept, there)
  expect(local).toMatchObject({ ...texts, inclination: 62.2 })
  expect(shown.value).toBe(saved)
  await local.detect()
  expect(shown.value).toBeCloseTo(there, 0)
  expect(local.drift).toBeUndefined()
})

it('asks the pilot when nobody knows the place, and again when he mistypes it', async () => {
  const { saved, local } = await open(3, 2.5, false)
  expect(local).toMatchObject({ inclination: null, question: undefined })
  await local.detect()
  // A latitude of 95 does not exist. The declination stays at 3 and the question stays open for
  // another try.
  expect(local.answer('95, 8')).toBeDefined()
  expect([saved.value, local.question]).toEqual([3, expect.anything()])
  expect(local.answer('47.37 8.54')).toBeUndefined()
  // A valid answer goes to `takeDeclination`, which overwrites the 3 without asking, and closes
  // the question.
  expect([saved.value, local.question]).toEqual([2.5, undefined])
})
