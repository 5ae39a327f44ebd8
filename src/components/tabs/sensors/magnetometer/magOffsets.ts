import { computed, reactive, ref, shallowRef } from 'vue'
import { hasSensor } from '@/msp/board/boardTests'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { isMspCliSupported, sendCliCommand } from '@/msp/cli/cliCommands'
import { CliRefusal, runCliCommand } from '@/msp/cli/cliSettings'
import { i18n } from '@/shell/i18n'
import { withSaveFailureMessage } from '../../shared/saveFailure'
import { useSaveAndReboot, useSaveRunner } from '../../shared/saveRoad'
import { origin, type Vector } from './matrix'

export const offsetRange = [-32768, 32767] as const

async function readMagOffsets(): Promise<Vector | null> {
  if (!isMspCliSupported()) return null
  try {
    for (const line of await sendCliCommand('get mag_calibration')) {
      const [, x, y, z] =
        /mag_calibration\s*=\s*(-?\d+)\s*,\s*(-?\d+)\s*,\s*(-?\d+)/.exec(line)?.map(Number) ?? []
      if (x !== undefined && y !== undefined && z !== undefined) return { x, y, z }
    }
  } catch (error) {
    console.warn('The magnetometer offsets could not be read:', error)
  }
  return null
}

const isSame = (a: Vector, b: Vector) => a.x === b.x && a.y === b.y && a.z === b.z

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
  /** Nothing when the board does not tell. */
  const known = shallowRef<Vector | null>(null)
  const chosen = ref<Vector>({ ...origin })
  /** The board calibrates itself: what it takes off is known again when that has ended. */
  const isChanging = ref(false)
  /** The board goes by them, but forgets them without power. */
  const isUnkept = ref(false)
  /** Those that go with the alignment by which the board went when the tab was read. */
  let found: Vector = origin
  /** Whether the board has heard a command that it did not answer. */
  let isUnsure = false
  let held: Vector | undefined

  const changed = computed(() => known.value !== null && !isSame(chosen.value, known.value))

  /**
   * Gives what the board has now, if it tells. It also finds offsets by itself: they count more than
   * what was typed before.
   */
  async function refresh(): Promise<Vector | null> {
    const told = await readMagOffsets()
    if (!told) return null
    const isNews = !known.value || !isSame(told, known.value)
    if (isNews) found = told
    if (isNews || !changed.value) chosen.value = { ...told }
    isUnsure = false
    return (known.value = told)
  }

  async function write(wanted = held ?? chosen.value): Promise<void> {
    held = undefined
    if (!known.value) return
    const isTyped = changed.value
    try {
      const { x, y, z } = rounded(wanted)
      if (!isUnsure && isSame({ x, y, z }, known.value)) return
      isUnsure = true
      await runCliCommand(`set mag_calibration = ${x},${y},${z}`)
      known.value = { x, y, z }
      if (!isTyped) chosen.value = { x, y, z }
      isUnsure = false
    } catch (error) {
      if (error instanceof CliRefusal) isUnsure = false
      throw withSaveFailureMessage(error, i18n.getMessage('magCalibrationSaveError'))
    }
  }

  const { isSaving, runSave } = useSaveRunner()
  const { saveToEeprom } = useSaveAndReboot()
  async function keep() {
    try {
      held = { ...chosen.value }
      await write()
      found = known.value ?? found
      isUnkept.value = true
      await saveToEeprom()
      isUnkept.value = false
    } catch (error) {
      throw withSaveFailureMessage(error, i18n.getMessage('magCalibrationSaveError'))
    }
  }

  return reactive({
    known,
    chosen,
    changed,
    isChanging,
    isUnkept,
    isSaving,
    /** Saves them alone, without a restart. Gives whether that worked; if not, the pilot has been told. */
    save: () => runSave(keep, { exchanges: 'setting' }),
    /** What the board has found by itself is none. */
    edits: computed(() => (changed.value ? chosen.value : null)),
    async load() {
      known.value = null
      chosen.value = { ...origin }
      if (hasSensor(board.config.activeSensors, 'mag')) await refresh()
    },
    refresh,
    hold() {
      held = changed.value ? { ...chosen.value } : turned(found)
    },
    write,
  })
}
