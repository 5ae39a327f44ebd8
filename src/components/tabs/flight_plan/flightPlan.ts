import { computed, ref } from 'vue'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { getConfig, setConfig } from '@/shell/settings'
import { createWaypoint, findFault, isModifier } from './waypoint'
import type { Waypoint } from './waypoint'

/** The one plan that the application knows. It is stored after every change. */

interface StoredPlan {
  name: string
  waypoints: Waypoint[]
  createdAt: string
  updatedAt: string
}

const waypoints = ref<Waypoint[]>([])
const selectedWaypointUid = ref<string>()

const positionalWaypoints = computed(() => waypoints.value.filter(({ type }) => !isModifier(type)))

const indexOf = (uid: string) => waypoints.value.findIndex((waypoint) => waypoint.uid === uid)

const key = 'flightPlans'
const storedPlan = () =>
  (getConfig(key, {})[key] as { currentPlan?: Partial<StoredPlan> } | null)?.currentPlan

/** Puts a plan in the place of the one on the screen. */
function take(plan: Waypoint[]) {
  waypoints.value = plan.map((waypoint, order) => ({ ...waypoint, order }))
  if (indexOf(selectedWaypointUid.value ?? '') < 0) selectedWaypointUid.value = undefined
}

function setPlan(plan: Waypoint[]) {
  take(plan)
  const now = new Date().toISOString()
  const currentPlan: StoredPlan = {
    name: 'Default Plan',
    waypoints: waypoints.value,
    createdAt: storedPlan()?.createdAt ?? now,
    updatedAt: now,
  }
  if (!setConfig({ [key]: { currentPlan } }))
    writeAppLog(i18n.getMessage('flightPlanSaveError'), { failure: true })
}

function loadPlan() {
  const stored = storedPlan()?.waypoints ?? []
  if (!Array.isArray(stored)) {
    writeAppLog(i18n.getMessage('flightPlanLoadError'), { failure: true })
    return take([])
  }
  take(stored.toSorted((a, b) => a.order - b.order))
}

// There is one plan for all windows: each shows what another has made of it.
globalThis.addEventListener?.('storage', (event) => {
  if (event.key === key) loadPlan()
})

/** Tells the pilot what is wrong with a waypoint. */
function isAccepted(waypoint: Waypoint): boolean {
  const fault = findFault(waypoint)
  if (fault) writeAppLog(i18n.getMessage(fault), { failure: true })
  return fault === undefined
}

export const useFlightPlan = () => ({
  /** In their order. */
  waypoints,
  /** Those that have a place on the map. */
  positionalWaypoints,
  selectedWaypointUid,

  loadPlan,
  setPlan,

  /** The changes give whether the waypoint was accepted. */
  addWaypoint(given: Partial<Waypoint>): boolean {
    const waypoint = createWaypoint(given)
    if (!isAccepted(waypoint)) return false
    setPlan([...waypoints.value, waypoint])
    return true
  },
  updateWaypoint(uid: string, changes: Partial<Waypoint>): boolean {
    const before = waypoints.value[indexOf(uid)]
    const after = before && { ...before, ...changes }
    if (!after || !isAccepted(after)) return false
    setPlan(waypoints.value.map((each) => (each.uid === uid ? after : each)))
    return true
  },

  removeWaypoint(uid: string) {
    setPlan(waypoints.value.filter((waypoint) => waypoint.uid !== uid))
  },
  /** Puts a waypoint just before another. */
  reorderWaypoints(uid: string, targetUid: string) {
    const moved = waypoints.value[indexOf(uid)]
    if (!moved || uid === targetUid || indexOf(targetUid) < 0) return
    setPlan(
      waypoints.value.flatMap((waypoint) => {
        if (waypoint.uid === uid) return []
        return waypoint.uid === targetUid ? [moved, waypoint] : [waypoint]
      }),
    )
  },
  clearPlan() {
    setPlan([])
    writeAppLog(i18n.getMessage('flightPlanCleared'))
  },
})
