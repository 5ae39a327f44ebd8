import { reactive, ref, shallowRef } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { holdsHalfSave } from '@/msp/board/memory'
import { saveFile } from '@/shell/files/saveFile'
import { i18n, t } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { useIntervals } from '@/shell/timers'
import { goToRefusedEntry } from '@/shell/ui/entries'
import type { GeomagneticField } from '../../shared/geomagneticField'
import type { SensorSettings } from '../sensorsData'
import type { FoundCalibration } from '../useSensorsData'
import { ALIGNMENT_CUSTOM } from './alignment'
import {
  appliedMagAlignment,
  CUSTOM_MAG_ALIGNMENT_MIN_FIRMWARE,
  isUsable,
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
  /** What the board goes by. */
  loaded: () => SensorSettings
  /** Saves the tab with it, or leaves nothing of it. */
  save: (found: FoundCalibration) => Promise<boolean>
}

/** Leads the pilot through the movements, and makes a calibration of what was felt meanwhile. */
export function useGuidedCalibration(surroundings: Surroundings) {
  const { calibration, local, loaded, save } = surroundings
  const board = useFlightControllerStore()
  const { addInterval, removeInterval } = useIntervals()

  const step = ref(0)
  /** Why there is no result yet. */
  const refusal = ref('')
  /** The mean error of a result that nobody should fly with, in degrees. */
  const badError = ref<number>()
  const isComputing = ref(false)
  const result = shallowRef<Calibration | null>(null)

  function forget() {
    removeInterval(stepTimer)
    result.value = null
    forgetRefusal()
  }
  function forgetRefusal() {
    refusal.value = ''
    badError.value = undefined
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
    // A save has failed since the samples were taken.
    if (holdsHalfSave()) {
      refusal.value = t('unsavedPartHere')
      return
    }
    const { align_mag, mag_align_roll, mag_align_pitch, mag_align_yaw } = loaded().sensorAlignment
    const angles = { roll: mag_align_roll, pitch: mag_align_pitch, yaw: mag_align_yaw }
    const { flightControllerVersion } = board.config
    const currentMatrix = appliedMagAlignment(align_mag, angles, flightControllerVersion)
    const found = currentMatrix
      ? runFullMagCalibration({
          samples: calibration.samples(),
          currentMatrix,
          inclinationRad: (field.inclination * Math.PI) / 180,
        })
      : { ok: false as const, error: t('magCalibrationError') }
    forgetRefusal()
    if (!found.ok) {
      refusal.value = found.error
      writeAppLog(found.error)
      return
    }
    if (!isUsable(found)) {
      badError.value = found.quality.meanResidualDeg
      writeAppLog(i18n.getMessage('magCalibrationBad'), { failure: true })
      // It may have been the wrong place. The next attempt looks for it anew.
      local.forget()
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
    const found = {
      alignment: {
        align_mag: preset,
        ...(preset === ALIGNMENT_CUSTOM && {
          mag_align_roll: toTenths(angles.roll),
          mag_align_pitch: toTenths(angles.pitch),
          mag_align_yaw: toTenths(angles.yaw),
        }),
      },
      declination: local.field ? toTenths(local.field.declination) : undefined,
      offsets,
    }
    if (await save(found)) writeAppLog(i18n.getMessage('magCalibrationFullApplied'))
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
    badError,
    isComputing,
    result,
    start,
    compute,
    apply,
    copyCommands,
    exportModel,
    forget,
    clear() {
      forgetRefusal()
      calibration.clearSamples()
    },
  })
}
export type GuidedCalibration = ReturnType<typeof useGuidedCalibration>
