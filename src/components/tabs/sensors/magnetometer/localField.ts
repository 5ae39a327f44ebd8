import { computed, onMounted, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import type { Ref } from 'vue'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import {
  forgetGeomagneticField,
  lastGeomagneticField,
  lookupGeomagneticField,
  type GeomagneticField,
} from '../../shared/geomagneticField'
import { findPosition, parseLatLon, readBoardPosition } from './position'

export const toTenths = (value: number) => Math.round(value * 10) / 10

/** What the pilot is asked when nobody knows where he is. */
interface PositionQuestion {
  confirmText: string
  then: (field: GeomagneticField) => unknown
}

/**
 * The Earth's field where the craft is, and the declination that follows from it; filled in by itself
 * where the board keeps one.
 */
export function useLocalField(declination: Ref<number>, isKept: boolean) {
  const field = shallowRef<GeomagneticField | null>(null)
  const isDetecting = ref(false)
  const notice = ref('')
  const drift = ref('')
  const question = shallowRef<PositionQuestion>()

  let isOver = false
  onScopeDispose(() => (isOver = true))

  /** Without `ask`, only what can be known without a question. */
  async function findField(ask: boolean): Promise<GeomagneticField | null> {
    const position = await findPosition(ask, () => isOver)
    const found = position && lookupGeomagneticField(position.lat, position.lon)
    if (found) field.value = found
    return found
  }

  /** What the board says now counts more than what was found before. */
  async function findReference(ask: boolean): Promise<GeomagneticField | null> {
    const position = await readBoardPosition()
    if (position) field.value = lookupGeomagneticField(position.lat, position.lon) ?? field.value
    return field.value ?? (isOver ? null : await findField(ask))
  }

  /** Fills in what is missing, and only tells of what differs. */
  function compare(found: GeomagneticField) {
    const detected = toTenths(found.declination)
    const saved = declination.value
    if (saved === 0 && detected !== 0) {
      declination.value = detected
      notice.value = t('sensorConfigDeclinationAutoSet', { value: detected })
    } else if (saved !== 0 && Math.abs(saved - detected) > 1) {
      drift.value = t('sensorConfigDeclinationDrift', { saved, detected })
    }
  }

  function take(found: GeomagneticField) {
    field.value = found
    declination.value = toTenths(found.declination)
    drift.value = ''
    writeAppLog(
      i18n.getMessage('configurationMagDeclinationSet', { declination: declination.value }),
    )
  }

  function askForPosition(next: PositionQuestion) {
    question.value = next
  }

  async function detect() {
    if (isDetecting.value) return
    isDetecting.value = true
    const found = await findField(true)
    isDetecting.value = false
    if (found) take(found)
    else askForPosition({ confirmText: t('sensorConfigMagUpdate'), then: take })
  }

  /** Gives what is wrong with the answer. */
  function answer(text: string): string | undefined {
    const position = parseLatLon(text)
    if (!position) return t('magCalibrationManualLocationInvalid')
    const found = lookupGeomagneticField(position.lat, position.lon)
    if (!found) return t('magCalibrationManualLocationFailed')
    field.value = found
    const next = question.value?.then
    question.value = undefined
    next?.(found)
    return undefined
  }

  onMounted(async () => {
    if (!isKept) return
    field.value = lastGeomagneticField()
    const found = field.value ?? (await findField(false))
    if (found) compare(found)
  })

  return reactive({
    field,
    inclination: computed(() => field.value && toTenths(field.value.inclination)),
    isDetecting,
    notice,
    drift,
    question,
    findReference,
    askForPosition,
    detect,
    answer,
    forget() {
      field.value = null
      forgetGeomagneticField()
    },
    dropQuestion: () => (question.value = undefined),
    dismiss: () => (notice.value = drift.value = ''),
  })
}
export type LocalField = ReturnType<typeof useLocalField>
