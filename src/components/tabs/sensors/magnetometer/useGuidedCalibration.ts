import { computed, reactive, ref, watch } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { holdsHalfSave } from '@/msp/board/memory'
import { MspCode } from '@/msp/protocol/codes'
import { copyText } from '@/shell/copyText'
import { saveFile } from '@/shell/files/saveFile'
import { i18n, t } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { goToRefusedEntry } from '@/shell/ui/entries'
import { degToRad } from '@/shell/utilities'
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
import { calibrationCommands } from './calibrationCommands'
import type { Outcome } from './calibrationState'
import { buildCharacterizationModel } from './characterizationModel'
import { feltTurn } from './guidedSteps'
import { toTenths, type LocalField, type CraftLocation } from './localField'
import { boardFix, isReliable } from './position'
import type { MagCalibration } from './useMagCalibration'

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
  const keepsDeclination = computed(() => board.tells(MspCode.MSP_COMPASS_CONFIG))

  let begunAt = 0
  const isComputing = ref(false)
  const outcome = computed(() =>
    'outcome' in calibration.state ? calibration.state.outcome : undefined,
  )
  const found = computed(() => (outcome.value?.is === 'found' ? outcome.value : undefined))

  /** Edits under which the board would no longer be the one that is calibrated. */
  const obstacles = computed(() => {
    const [before, after] = [loaded(), edited()]
    return grounds.filter(([, of]) => of(before) !== of(after)).map(([label]) => t(label))
  })
  const canApply = computed(
    () => found.value?.isPlaceSure === true && !isComputing.value && obstacles.value.length === 0,
  )

  /** What the board takes for level counts, too. It would change under a compass that was set up by it. */
  const canStart = computed(() => obstacles.value.length === 0 && !needsAccCalibration())

  async function start() {
    if (!canStart.value) return
    await calibration.start('full')
    if (calibration.state.is !== 'collecting') return
    begunAt = Date.now()
    // What can be known without a question also shows in the picture of the samples.
    await local.findReference(false)
  }

  /** Also after a result, which another place would change. */
  const hasSamples = () =>
    calibration.mode === 'full' && ['collecting', 'complete'].includes(calibration.state.is)

  function refuse(reason: string): Outcome {
    writeAppLog(reason, { quiet: true })
    return { is: 'refused', reason }
  }

  /** What the samples come to, if the craft is there. */
  function judge(place: CraftLocation): Outcome {
    // A save has failed since the samples were taken.
    if (holdsHalfSave()) return refuse(t('unsavedPartHere'))
    const turn = feltTurn(calibration.samples(), begunAt)
    if (turn) return refuse(t('magCalibrationTurned', { degrees: Math.round(turn) }))
    const { align_mag, mag_align_roll, mag_align_pitch, mag_align_yaw } = loaded().sensorAlignment
    const angles = { roll: mag_align_roll, pitch: mag_align_pitch, yaw: mag_align_yaw }
    const { flightControllerVersion } = board.config
    const currentMatrix = appliedMagAlignment(align_mag, angles, flightControllerVersion)
    const result = currentMatrix
      ? runFullMagCalibration({
          samples: calibration.samples(),
          currentMatrix,
          inclinationRad: degToRad(place.field.inclination),
        })
      : { ok: false as const, error: t('magCalibrationError') }
    if (!result.ok) return refuse(result.error)
    if (!isUsable(result)) {
      writeAppLog(i18n.getMessage('magCalibrationBad'), { quiet: true })
      return { is: 'misfit', degrees: Math.round(result.quality.meanResidualDeg), place }
    }
    return { is: 'found', result, place, isPlaceSure: isReliable(place.source) }
  }

  /** The pilot can go on turning when it is not enough yet. */
  async function compute(known?: CraftLocation) {
    if (isComputing.value) return
    isComputing.value = true
    const place = known ?? (await local.findReference(true))
    // The button shows that it works before the page stands still for a moment.
    await new Promise((painted) => setTimeout(painted, 30))
    if (hasSamples()) {
      if (place) {
        calibration.conclude(judge(place))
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
    (place) => place && outcome.value && outcome.value.is !== 'refused' && compute(place),
  )

  function correctPlace() {
    local.askForPosition({ confirmText: t('magCalibrationFullCompute'), then: compute })
  }

  async function apply() {
    if (!found.value || !canApply.value || goToRefusedEntry()) return
    const { result, place } = found.value
    const { preset, euler_zyx_deg: angles, offsets } = result
    const { flightControllerVersion: version } = board.config
    if (preset === ALIGNMENT_CUSTOM && !supportsCustomMagAlignment(version)) {
      const versions = { version: version || '?', min: CUSTOM_MAG_ALIGNMENT_MIN_FIRMWARE }
      const text = i18n.getMessage('magCalibrationFullCustomUnsupported', versions)
      writeAppLog(text, { failure: true })
      return
    }
    const values = {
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
    if (await save(values)) {
      // Nobody needs what the board had before, or has found by itself.
      void calibration.choose('found')
      writeAppLog(i18n.getMessage('magCalibrationFullApplied'))
    } else {
      writeAppLog(i18n.getMessage('magCalibrationSaveError'), { failure: true })
    }
  }

  async function copyCommands() {
    if (!found.value?.isPlaceSure) return
    const { flightControllerVersion } = board.config
    const { result, place } = found.value
    const commands = calibrationCommands(result, place.field, flightControllerVersion)
    if (await copyText(commands.join('\n'))) {
      writeAppLog(i18n.getMessage('magCalibrationFullCliCopied'))
    } else {
      writeAppLog(i18n.getMessage('magCalibrationFullCliCopyFailed'), { failure: true })
    }
  }

  async function exportModel() {
    if (!found.value) return
    const { result, place } = found.value
    const { align_mag, mag_align_roll, mag_align_pitch, mag_align_yaw } = loaded().sensorAlignment
    const model = buildCharacterizationModel({
      result,
      field: place.field,
      fix: boardFix(),
      alignment: align_mag,
      customAngles: { roll: mag_align_roll, pitch: mag_align_pitch, yaw: mag_align_yaw },
      offsets: calibration.offsetsOfSamples(),
    })
    const name = `characterization_model_${new Date().toISOString().slice(0, 10)}.json`
    await saveFile({ name, type: 'JSON', content: () => JSON.stringify(model, null, 2) })
  }

  return reactive({
    outcome,
    found,
    isComputing,
    obstacles,
    canStart,
    canApply,
    /** The board takes the declination, too. */
    keepsDeclination,
    start,
    compute,
    correctPlace,
    confirmPlace: (isRight: boolean) =>
      found.value && calibration.conclude({ ...found.value, isPlaceSure: isRight }),
    apply,
    copyCommands,
    exportModel,
  })
}
export type GuidedCalibration = ReturnType<typeof useGuidedCalibration>
