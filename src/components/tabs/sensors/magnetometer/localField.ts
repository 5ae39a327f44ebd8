import { computed, onMounted, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import type { Ref } from 'vue'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { geomagneticField, type GeomagneticField } from '../../shared/geomagneticField'
import {
  findPosition,
  parseLatLon,
  readBoardPosition,
  type Position,
  type PositionSource,
} from './position'

export const toTenths = (value: number) => Math.round(value * 10) / 10

/** Where the craft is, who says so, and the Earth's field there. */
export interface CraftLocation {
  position: Position
  source: PositionSource
  field: GeomagneticField
}

/** The pilot need not be found again for each craft, unless he may have travelled since. */
let last: { place: CraftLocation; at: number } | undefined
const staysMs = 3_600_000
const lastPlace = () => (last && Date.now() - last.at < staysMs ? last.place : null)

/** What the pilot is asked for his location for. */
interface PositionQuestion {
  confirmText: string
  then: (place: CraftLocation) => unknown
}

/**
 * The Earth's field where the craft is, and the declination that follows from it; filled in by itself
 * where the board keeps one.
 */
export function useLocalField(declination: Ref<number>, isKept: boolean) {
  const place = shallowRef<CraftLocation | null>(null)
  const isDetecting = ref(false)
  /** What the pilot must know of the declination: it was filled in, or differs from the one here. */
  const found = shallowRef<
    { is: 'filled'; value: number } | { is: 'drift'; saved: number; detected: number }
  >()
  const question = shallowRef<PositionQuestion>()

  let isOver = false
  onScopeDispose(() => (isOver = true))

  /** Gives nothing where the field is unknown. */
  function settle(position: Position, source: PositionSource): CraftLocation | null {
    try {
      const field = geomagneticField(position.lat, position.lon)
      place.value = { position, source, field }
      last = { place: place.value, at: Date.now() }
      return place.value
    } catch (error) {
      console.warn('The magnetic field is unknown:', error)
      return null
    }
  }

  /** Without `ask`, only what can be known without a question. */
  async function findPlace(ask: boolean): Promise<CraftLocation | null> {
    const found = await findPosition(ask, () => isOver)
    return found && settle(...found)
  }

  /**
   * What the board says now counts more than what was found before. Of a network's guess, the device is
   * asked first, once it may be.
   */
  async function findReference(ask: boolean): Promise<CraftLocation | null> {
    const position = await readBoardPosition()
    if (position) settle(position, 'gps')
    const isEnough = place.value && !(ask && place.value.source === 'network')
    if (!isEnough && !isOver) await findPlace(ask)
    return place.value
  }

  /** Fills in what is missing, and only tells of what differs. */
  function compare({ field }: CraftLocation) {
    const detected = toTenths(field.declination)
    const saved = declination.value
    if (saved === 0 && detected !== 0) {
      declination.value = detected
      found.value = { is: 'filled', value: detected }
    } else if (saved !== 0 && Math.abs(saved - detected) > 1) {
      found.value = { is: 'drift', saved, detected }
    }
  }

  function takeDeclination({ field }: CraftLocation) {
    declination.value = toTenths(field.declination)
    found.value = undefined
    writeAppLog(
      i18n.getMessage('configurationMagDeclinationSet', { declination: declination.value }),
    )
  }

  function askForPosition(next?: PositionQuestion) {
    question.value = next ?? { confirmText: t('sensorConfigMagUpdate'), then: takeDeclination }
  }

  async function detect() {
    if (isDetecting.value) return
    isDetecting.value = true
    const found = await findPlace(true)
    isDetecting.value = false
    if (found) takeDeclination(found)
    else askForPosition()
  }

  /** Gives what is wrong with the answer. */
  function answer(text: string): string | undefined {
    const position = parseLatLon(text)
    if (!position) return t('magCalibrationManualLocationInvalid')
    const found = settle(position, 'pilot')
    if (!found) return t('magCalibrationManualLocationFailed')
    const next = question.value?.then
    question.value = undefined
    next?.(found)
    return undefined
  }

  onMounted(async () => {
    if (!isKept) return
    place.value = lastPlace()
    const found = place.value ?? (await findPlace(false))
    if (found) compare(found)
  })

  return reactive({
    place,
    field: computed(() => place.value?.field),
    inclination: computed(() => place.value && toTenths(place.value.field.inclination)),
    isDetecting,
    notice: computed(() => {
      if (found.value?.is === 'filled')
        return { is: 'filled', text: t('sensorConfigDeclinationAutoSet', found.value) }
      return found.value && { is: 'drift', text: t('sensorConfigDeclinationDrift', found.value) }
    }),
    question,
    findReference,
    askForPosition,
    detect,
    answer,
    dropQuestion: () => (question.value = undefined),
    dismiss: () => (found.value = undefined),
  })
}
export type LocalField = ReturnType<typeof useLocalField>
