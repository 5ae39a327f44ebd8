import { computed, reactive, ref, shallowRef, watch } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { holdsHalfSave } from '@/msp/board/memory'
import { MspCode } from '@/msp/protocol/codes'
import { copyText } from '@/shell/copyText'
import { saveFile } from '@/shell/files/saveFile'
import { i18n, t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { useIntervals } from '@/shell/timers'
import { goToRefusedEntry } from '@/shell/ui/entries'
import { needsAccCalibration } from '../accelerometerCalibration'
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
import { feltTurn, guidedSteps, stepMs } from './guidedSteps'
import { toTenths, type LocalField, type Place } from './localField'
import { boardFix, isReliable } from './position'
import type { MagCalibration } from './useMagCalibration'

const stepTimer = 'mag_guide'

/** What a calibration rests on: the chip itself, and what tells the board how the craft is held. */
const grounds: readonly [TextKeyWith, (settings: SensorSettings) => unknown][] = [
  ['configurationBoardAlignment', ({ boardAlignment }) => Object.values(boardAlignment).join()],
  ['configurationMagHardware', ({ sensorConfig }) => sensorConfig.mag_hardware],
  ['configurationAccelTrimRoll', ({ accelTrims }) => accelTrims.roll],
  ['configurationAccelTrimPitch', ({ accelTrims }) => accelTrims.pitch],
]

interface Surroundings {
  calibration: MagCalibration
  local: LocalField
  /** What the board goes by. */
  loaded: () => SensorSettings
  /** What it would go by after the next save. */
  edited: () => SensorSettings
  /** Saves the tab with it, or leaves nothing of it. */
  save: (found: FoundCalibration) => Promise<boolean>
}

/** Leads the pilot through the movements, and makes a calibration of what was felt meanwhile. */
export function useGuidedCalibration(surroundings: Surroundings) {
  const { calibration, local, loaded, edited, save } = surroundings
  const board = useFlightControllerStore()
  const { addInterval, removeInterval } = useIntervals()
  const keepsDeclination = computed(() => board.tells(MspCode.MSP_COMPASS_CONFIG))

  const step = ref(0)
  /** Why there is no result yet. */
  const refusal = ref('')
  /** A result that nobody should fly with: its mean error in degrees, and where it was sought. */
  const misfit = shallowRef<{ degrees: number; place: Place }>()
  let begunAt = 0
  const isComputing = ref(false)
  const result = shallowRef<(Calibration & { place: Place }) | null>(null)
  /** A wrong place can look right: where the field only dips alike, north is elsewhere. */
  const isPlaceSure = ref(false)

  /** Edits under which the board would no longer be the one that is calibrated. */
  const obstacles = computed(() => {
    const [before, after] = [loaded(), edited()]
    return grounds.filter(([, of]) => of(before) !== of(after)).map(([label]) => t(label))
  })
  const canApply = computed(
    () =>
      result.value !== null &&
      !isComputing.value &&
      isPlaceSure.value &&
      obstacles.value.length === 0,
  )

  function forget() {
    removeInterval(stepTimer)
    result.value = null
    forgetRefusal()
  }
  function forgetRefusal() {
    refusal.value = ''
    misfit.value = undefined
  }

  /** What the board takes for level counts, too. It would change under a compass that was set up by it. */
  const canStart = computed(() => obstacles.value.length === 0 && !needsAccCalibration())

  async function start() {
    if (!canStart.value) return
    forget()
    step.value = 0
    await calibration.start('full')
    if (calibration.phase !== 'collecting') return
    const next = () =>
      step.value < guidedSteps.length - 1 ? step.value++ : removeInterval(stepTimer)
    begunAt = Date.now()
    addInterval(stepTimer, next, stepMs)
    // What can be known without a question also shows in the picture of the samples.
    await local.findReference(false)
  }

  /** Also after a result, which another place would change. */
  const hasSamples = () =>
    calibration.mode === 'full' && ['collecting', 'complete'].includes(calibration.phase)

  function refuse(reason: string) {
    refusal.value = reason
    writeAppLog(reason, { quiet: true })
  }

  function calibrate(place: Place) {
    result.value = null
    forgetRefusal()
    // A save has failed since the samples were taken.
    if (holdsHalfSave()) return refuse(t('unsavedPartHere'))
    const turn = feltTurn(calibration.samples(), begunAt)
    if (turn) return refuse(t('magCalibrationTurned', { degrees: Math.round(turn) }))
    const { align_mag, mag_align_roll, mag_align_pitch, mag_align_yaw } = loaded().sensorAlignment
    const angles = { roll: mag_align_roll, pitch: mag_align_pitch, yaw: mag_align_yaw }
    const { flightControllerVersion } = board.config
    const currentMatrix = appliedMagAlignment(align_mag, angles, flightControllerVersion)
    const found = currentMatrix
      ? runFullMagCalibration({
          samples: calibration.samples(),
          currentMatrix,
          inclinationRad: (place.field.inclination * Math.PI) / 180,
        })
      : { ok: false as const, error: t('magCalibrationError') }
    if (!found.ok) return refuse(found.error)
    if (!isUsable(found)) {
      misfit.value = { degrees: Math.round(found.quality.meanResidualDeg), place }
      writeAppLog(i18n.getMessage('magCalibrationBad'), { quiet: true })
      return
    }
    forget()
    result.value = { ...found, place }
    isPlaceSure.value = isReliable(place.source)
    void calibration.complete()
  }

  /** The pilot can go on turning when it is not enough yet. */
  async function compute(known?: Place) {
    if (isComputing.value) return
    isComputing.value = true
    const place = known ?? (await local.findReference(true))
    // The button shows that it works before the page stands still for a moment.
    await new Promise((painted) => setTimeout(painted, 30))
    if (hasSamples()) {
      if (place) {
        calibrate(place)
      } else {
        writeAppLog(i18n.getMessage('magCalibrationFullNoGeo'))
        correctPlace()
      }
    }
    isComputing.value = false
  }

  // Whatever was found belongs to the place before.
  watch(
    () => local.place,
    (place) => place && (result.value || misfit.value) && compute(place),
  )

  function correctPlace() {
    local.askForPosition({ confirmText: t('magCalibrationFullCompute'), then: compute })
  }

  async function apply() {
    if (!result.value || !canApply.value || goToRefusedEntry()) return
    const { preset, euler_zyx_deg: angles, offsets, place } = result.value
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
      declination: keepsDeclination.value ? toTenths(place.field.declination) : undefined,
      offsets,
    }
    if (await save(found)) {
      // Nobody needs what the board had before, or has found by itself.
      void calibration.choose('found')
      writeAppLog(i18n.getMessage('magCalibrationFullApplied'))
    } else {
      writeAppLog(i18n.getMessage('magCalibrationSaveError'), { failure: true })
    }
  }

  async function copyCommands() {
    if (!result.value || !isPlaceSure.value) return
    const { flightControllerVersion } = board.config
    const { field } = result.value.place
    const commands = calibrationCommands(result.value, field, flightControllerVersion)
    if (await copyText(commands.join('\n'))) {
      writeAppLog(i18n.getMessage('magCalibrationFullCliCopied'))
    } else {
      writeAppLog(i18n.getMessage('magCalibrationFullCliCopyFailed'), { failure: true })
    }
  }

  async function exportModel() {
    if (!result.value) return
    const { align_mag, mag_align_roll, mag_align_pitch, mag_align_yaw } = loaded().sensorAlignment
    const model = buildCharacterizationModel({
      result: result.value,
      field: result.value.place.field,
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
    misfit,
    isComputing,
    result,
    isPlaceSure,
    obstacles,
    canStart,
    canApply,
    /** The board takes the declination, too. */
    keepsDeclination,
    start,
    compute,
    correctPlace,
    confirmPlace: (isRight: boolean) => (isPlaceSure.value = isRight),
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
