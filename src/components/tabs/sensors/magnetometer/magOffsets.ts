import { computed, reactive, ref, shallowRef } from 'vue'
import { hasSensor } from '@/msp/board/boardParts'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { holdsHalfSave } from '@/msp/board/memory'
import { isMspCliSupported } from '@/msp/cli/cliCommands'
import { CliRefusal, readCliSetting, runCliCommand } from '@/msp/cli/cliSettings'
import { i18n } from '@/shell/i18n'
import { withSaveFailureMessage } from '../../shared/saveFailure'
import { useSaveAndReboot, useSaveRunner } from '../../shared/saveRoad'
import { origin, type Vector } from './matrix'

export const offsetRange = [-32768, 32767] as const

async function readMagOffsets(): Promise<Vector | null> {
  if (!isMspCliSupported()) return null
  const told = (await readCliSetting('mag_calibration'))?.value ?? ''
  const [, x, y, z] = /^(-?\d+)\s*,\s*(-?\d+)\s*,\s*(-?\d+)$/.exec(told)?.map(Number) ?? []
  return x === undefined || y === undefined || z === undefined ? null : { x, y, z }
}

/** Kept together, so that each stands where it belongs also in texts from right to left. */
export const listOffsets = ({ x, y, z }: Vector) => `\u2066${x}, ${y}, ${z}\u2069`

export const isSame = (a: Vector, b: Vector) => a.x === b.x && a.y === b.y && a.z === b.z

function rounded(offsets: Vector): Vector {
  const [x = 0, y = 0, z = 0] = [offsets.x, offsets.y, offsets.z].map((value) => Math.round(value))
  const [lowest, highest] = offsetRange
  if (![x, y, z].every((value) => value >= lowest && value <= highest))
    throw new Error(`Calibration values out of range (${lowest} to ${highest})`)
  return { x, y, z }
}

export type MagOffsets = ReturnType<typeof useMagOffsets>

/**
 * What the board takes off its magnetometer's readings: one of the `parts` of the sensors tab. That may
 * save another alignment with it, for which `turned` gives the offsets.
 */
export function useMagOffsets(turned: (offsets: Vector) => Vector = (offsets) => offsets) {
  const board = useFlightControllerStore()
  /** Those that go with the alignment by which the board went when the tab was read. */
  const known = shallowRef<Vector | null>(null)
  /** Those that go with the alignment on the screen, if the pilot or a calibration has given any. */
  const given = shallowRef<Vector>()
  /** The board calibrates itself: what it takes off is known again when that has ended. */
  const isChanging = ref(false)
  /** The board goes by them, but forgets them without power. */
  const isUnkept = ref(false)
  /** The board has others, or may have. */
  let hasOthers = false

  const chosen = computed({
    get: () => given.value ?? known.value ?? origin,
    set: (offsets) =>
      (given.value = known.value && isSame(offsets, known.value) ? undefined : offsets),
  })
  const changed = computed(() => known.value !== null && !isSame(chosen.value, known.value))

  /**
   * Gives what the board has now, if it tells. It also finds offsets by itself: they count more than
   * what was typed before.
   */
  async function refresh(): Promise<Vector | null> {
    // Half a save may have told it those for another alignment.
    const told = holdsHalfSave() ? null : await readMagOffsets()
    if (!told) return null
    if (!known.value || !isSame(told, known.value)) given.value = undefined
    hasOthers = false
    return (known.value = told)
  }

  async function write(offsets: Vector): Promise<void> {
    if (!known.value) return
    const hadOthers = hasOthers
    try {
      const { x, y, z } = rounded(offsets)
      const isKnown = isSame({ x, y, z }, known.value)
      if (isKnown && !hasOthers) return
      hasOthers = true
      await runCliCommand(`set mag_calibration = ${x},${y},${z}`)
      hasOthers = !isKnown
    } catch (error) {
      if (error instanceof CliRefusal) hasOthers = hadOthers
      throw withSaveFailureMessage(error, i18n.getMessage('magCalibrationSaveError'))
    }
  }

  const { isSaving, runSave } = useSaveRunner()
  const { saveToEeprom } = useSaveAndReboot()
  async function keep() {
    const offsets = chosen.value
    try {
      await write(offsets)
      known.value = rounded(offsets)
      if (given.value === offsets) given.value = undefined
      hasOthers = false
      isUnkept.value = true
      await saveToEeprom()
      isUnkept.value = false
    } catch (error) {
      throw withSaveFailureMessage(error, i18n.getMessage('magCalibrationSaveError'))
    }
  }

  /** Saves them alone, without a restart. Gives whether that worked; if not, the pilot has been told. */
  const save = () => runSave(keep, { saves: 'setting' })

  return reactive({
    known,
    given,
    chosen,
    changed,
    isChanging,
    isUnkept,
    isSaving,
    save,
    /** Saves those from before, whatever the board has found by itself. */
    restore(former: Vector) {
      known.value = former
      given.value = undefined
      hasOthers = isUnkept.value = true
      return save()
    },
    /** What the board has found by itself is none. */
    edits: computed(() => (changed.value ? chosen.value : null)),
    async load() {
      known.value = null
      given.value = undefined
      if (hasSensor(board.config.activeSensors, 'mag')) await refresh()
    },
    refresh,
    hold() {
      const offsets = given.value ?? (known.value ? turned(known.value) : undefined)
      return async () => {
        if (offsets) await write(offsets)
      }
    },
    write,
  })
}
