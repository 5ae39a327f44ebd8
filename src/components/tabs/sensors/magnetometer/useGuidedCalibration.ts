import { reactive, ref, shallowRef } from 'vue'
import type { Ref } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { saveFile } from '@/shell/files/saveFile'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { useIntervals } from '@/shell/timers'
import { goToRefusedEntry } from '@/shell/ui/entries'
import type { GeomagneticField } from '../../shared/geomagneticField'
import type { SensorSettings } from '../sensorsData'
import { ALIGNMENT_CUSTOM, magAlignmentMatrix } from './alignment'
import {
  CUSTOM_MAG_ALIGNMENT_MIN_FIRMWARE,
  runFullMagCalibration,
  supportsCustomMagAlignment,
} from './calibration'
import { calibrationCommands, type Calibration } from './calibrationCommands'
import { buildCharacterizationModel } from './characterizationModel'
import { toTenths, type LocalField } from './localField'
import { boardFix } from './position'
import type { MagCalibration } from './useMagCalibration'

export const guidedSteps = 8
const stepMs = 9000
const stepTimer = 'mag_guide'

interface Surroundings {
  calibration: MagCalibration
  local: LocalField
  settings: Ref<SensorSettings>
  /** What the board goes by. */
  loaded: () => SensorSettings
  saveAfter: (task: () => Promise<unknown>) => Promise<boolean>
}

/** Leads the pilot through the movements, and makes a calibration of what was felt meanwhile. */
export function useGuidedCalibration(surroundings: Surroundings) {
  const { calibration, local, settings, loaded, saveAfter } = surroundings
  const board = useFlightControllerStore()
  const { addInterval, removeInterval } = useIntervals()

  const step = ref(0)
  const refusal = ref('')
  const isComputing = ref(false)
  const result = shallowRef<Calibration | null>(null)

  function forget() {
    removeInterval(stepTimer)
    result.value = null
    refusal.value = ''
  }

  async function start() {
    forget()
    step.value = 0
    await calibration.start('full')
    if (calibration.phase !== 'collecting') return
    const next = () => (step.value < guidedSteps - 1 ? step.value++ : removeInterval(stepTimer))
    addInterval(stepTimer, next, stepMs)
    // What can be known without a question also shows in the picture of the samples.
    await local.findReference(false)
  }

  const isCollecting = () => calibration.mode === 'full' && calibration.phase === 'collecting'

  function calibrate(field: GeomagneticField) {
    const { align_mag, mag_align_roll, mag_align_pitch, mag_align_yaw } = loaded().sensorAlignment
    const angles = { roll: mag_align_roll, pitch: mag_align_pitch, yaw: mag_align_yaw }
    const currentMatrix = magAlignmentMatrix(align_mag, angles)
    const found = currentMatrix
      ? runFullMagCalibration({
          samples: calibration.samples(),
          currentMatrix,
          inclinationRad: (field.inclination * Math.PI) / 180,
        })
      : { ok: false as const, error: t('magCalibrationError') }
    if (!found.ok) {
      refusal.value = found.error
      writeAppLog(found.error)
      return
    }
    forget()
    result.value = found
    void calibration.complete()
  }

  /** The pilot can go on turning when it is not enough yet. */
  async function compute(known?: GeomagneticField) {
    if (isComputing.value) return
    isComputing.value = true
    const field = known ?? (await local.findReference(true))
    // The button shows that it works before the page stands still for a moment.
    await new Promise((painted) => setTimeout(painted, 30))
    if (isCollecting()) {
      if (field) {
        calibrate(field)
      } else {
        writeAppLog(i18n.getMessage('magCalibrationFullNoGeo'))
        local.askForPosition({ confirmText: t('magCalibrationFullCompute'), then: compute })
      }
    }
    isComputing.value = false
  }

  async function apply() {
    if (!result.value || goToRefusedEntry()) return
    const { preset, euler_zyx_deg: angles, offsets } = result.value
    const { flightControllerVersion: version } = board.config
    if (preset === ALIGNMENT_CUSTOM && !supportsCustomMagAlignment(version)) {
      const versions = { version: version || '?', min: CUSTOM_MAG_ALIGNMENT_MIN_FIRMWARE }
      const text = i18n.getMessage('magCalibrationFullCustomUnsupported', versions)
      writeAppLog(text, { failure: true })
      return
    }
    const { sensorAlignment } = settings.value
    sensorAlignment.align_mag = preset
    if (preset === ALIGNMENT_CUSTOM) {
      sensorAlignment.mag_align_roll = toTenths(angles.roll)
      sensorAlignment.mag_align_pitch = toTenths(angles.pitch)
      sensorAlignment.mag_align_yaw = toTenths(angles.yaw)
    }
    if (local.field) settings.value.magDeclination = toTenths(local.field.declination)
    if (await saveAfter(() => calibration.writeOffsets(offsets)))
      writeAppLog(i18n.getMessage('magCalibrationFullApplied'))
    else writeAppLog(i18n.getMessage('magCalibrationSaveError'), { failure: true })
  }

  async function copyCommands() {
    if (!result.value) return
    const { flightControllerVersion } = board.config
    const commands = calibrationCommands(result.value, local.field, flightControllerVersion)
    try {
      await navigator.clipboard.writeText(commands.join('\n'))
      writeAppLog(i18n.getMessage('magCalibrationFullCliCopied'))
    } catch {
      writeAppLog(i18n.getMessage('magCalibrationFullCliCopyFailed'), { failure: true })
    }
  }

  async function exportModel() {
    if (!result.value) return
    const { align_mag, mag_align_roll, mag_align_pitch, mag_align_yaw } = loaded().sensorAlignment
    const model = buildCharacterizationModel({
      result: result.value,
      field: local.field,
      fix: boardFix(),
      alignment: align_mag,
      customAngles: { roll: mag_align_roll, pitch: mag_align_pitch, yaw: mag_align_yaw },
      offsets: calibration.offsetsOfSamples(),
    })
    const name = `characterization_model_${new Date().toISOString().slice(0, 10)}.json`
    await saveFile({ name, type: 'JSON', content: () => JSON.stringify(model, null, 2) })
  }

  return reactive({
    step,
    refusal,
    isComputing,
    result,
    start,
    compute,
    apply,
    copyCommands,
    exportModel,
    forget,
    clear() {
      refusal.value = ''
      calibration.clearSamples()
    },
  })
}
export type GuidedCalibration = ReturnType<typeof useGuidedCalibration>
