/*
 * Checks that the plan's store logs a failure when the settings cannot be kept, and still shows
 * the change. Settings and log are mocks, hoisted because their factories run before the imports.
 */
import { expect, it, vi } from 'vitest'
import { useFlightPlan } from './flightPlan'

const writeAppLog = vi.hoisted(() => vi.fn())
vi.mock('@/shell/log/store', () => ({ writeAppLog }))
const setConfig = vi.hoisted(() => vi.fn())
vi.mock('@/shell/settings', () => ({ setConfig, getConfig: () => ({}) }))

it('tells when a changed plan lasts only until the page closes', () => {
  const { addWaypoint, waypoints } = useFlightPlan()
  setConfig.mockReturnValue(true)
  addWaypoint({})
  expect(writeAppLog).not.toHaveBeenCalled()
  setConfig.mockReturnValue(false)
  addWaypoint({})
  expect(writeAppLog).toHaveBeenCalledWith(expect.any(String), { failure: true })
  expect(waypoints.value).toHaveLength(2)
})
