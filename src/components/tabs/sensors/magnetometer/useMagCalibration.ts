import { computed, effectScope, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { bitCheck } from '@/msp/board/bits'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { isMspCliSupported, sendCliCommand } from '@/msp/cli/cliCommands'
import { runCliCommand } from '@/msp/cli/cliSettings'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import { i18n } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { useIntervals } from '@/shell/timers'
import { usePolling } from '../../shared/usePolling'
import type { MagSample } from './calibration'
import {
  attitudeCoverage,
  computeFaceCoverage,
  coverageQuality,
  fitSphere,
  type FaceCoverage,
  type SphereFit,
} from './coverage'
import { meanOf, origin, plus, type Vector } from './matrix'

/** The magnetometer's offsets, as the board's command line knows them. */

export async function readMagOffsets(): Promise<Vector | null> {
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

export const offsetRange = [-32768, 32767] as const

async function writeMagOffsets(offsets: Vector): Promise<Vector> {
  const [x = 0, y = 0, z = 0] = [offsets.x, offsets.y, offsets.z].map((value) => Math.round(value))
  const [lowest, highest] = offsetRange
  if (![x, y, z].every((value) => value >= lowest && value <= highest))
    throw new Error(`Calibration values out of range (${lowest} to ${highest})`)
  await runCliCommand(`set mag_calibration = ${x},${y},${z}`)
  return { x, y, z }
}

export type MagCalibrationMode = 'quick' | 'check' | 'full'
type Phase = 'idle' | 'waiting' | 'collecting' | 'complete' | 'error'

const calibratingBit = 12
const boardSeconds = 30
const stillMs = 30_000
/** Raw units; noise is less. */
const movement = 5

/**
 * Watches the magnetometer while the craft is turned about. In the quick mode the board calibrates
 * itself meanwhile, and `onBoardDone` tells when it is done; in the full mode the samples are for the
 * application to compute from; the check only shows them.
 */
export function useMagCalibration(onBoardDone: () => void) {
  const board = useFlightControllerStore()

  const phase = ref<Phase>('idle')
  const mode = ref<MagCalibrationMode>('full')
  /** Reads the board's offsets first. */
  const isStarting = ref(false)
  const errorKey = ref<TextKeyWith>('magCalibrationError')
  /** Grows in place: nobody should watch thousands of samples one by one. */
  let samples: MagSample[] = []
  const sampleCount = ref(0)
  const live = shallowRef(origin)
  const fit = shallowRef<SphereFit | null>(null)
  const coverage = shallowRef<FaceCoverage | null>(null)
  const offsets = shallowRef<Vector | null>(null)
  /** While the board calibrates. */
  const secondsLeft = ref<number>()

  let added = origin
  let last: Vector | undefined
  let movedAt = 0
  let boardBeganAt: number | undefined

  /** Polls and clocks of the calibration under way. */
  let scope = effectScope(true)
  /** Whoever waits for the board compares it, and gives up when it has changed. */
  let run = 0
  function stop() {
    run++
    scope.stop()
    scope = effectScope(true)
    secondsLeft.value = undefined
    isStarting.value = false
  }
  onScopeDispose(stop)

  function clearSamples() {
    samples = []
    sampleCount.value = 0
    fit.value = coverage.value = null
    movedAt = performance.now()
    last = undefined
  }

  function end(next: Phase) {
    stop()
    phase.value = next
  }
  function fail(key: TextKeyWith) {
    errorKey.value = key
    end('error')
  }

  function updateFit() {
    if (mode.value === 'check' || samples.length < 10) return
    fit.value = fitSphere(samples) ?? fit.value
    // What counts for the full computation is how the craft was held.
    coverage.value =
      mode.value === 'full'
        ? attitudeCoverage(samples)
        : computeFaceCoverage(samples, fit.value?.center ?? meanOf(samples))
  }

  function takeSample() {
    const [x = 0, y = 0, z = 0] = board.sensorData.magnetometer
    if (x === 0 && y === 0 && z === 0) return // it feels nothing
    const felt = plus({ x, y, z }, added)
    const moved = (axis: keyof Vector) => !last || Math.abs(felt[axis] - last[axis]) > movement
    if (moved('x') || moved('y') || moved('z')) movedAt = performance.now()
    last = live.value = felt
    if (phase.value === 'waiting') phase.value = 'collecting'
    const [roll = 0, pitch = 0, heading = 0] = board.sensorData.kinematics
    samples.push({ ...felt, roll, pitch, heading, timestamp: Date.now() })
    sampleCount.value = samples.length
    if (samples.length % 10 === 0) updateFit()
  }

  function watchBoard() {
    if (bitCheck(board.config.armingDisableFlags, calibratingBit)) {
      boardBeganAt ??= performance.now()
      if (phase.value === 'waiting') phase.value = 'collecting'
    } else if (boardBeganAt !== undefined) {
      void complete()
      onBoardDone()
    }
  }

  function tick() {
    const now = performance.now()
    if (phase.value === 'collecting' && now - movedAt > stillMs) fail('magCalibrationNoMovement')
    else if (boardBeganAt !== undefined)
      secondsLeft.value = Math.max(0, boardSeconds - Math.ceil((now - boardBeganAt) / 1000))
  }

  async function start(newMode: MagCalibrationMode) {
    if (isStarting.value || phase.value === 'waiting' || phase.value === 'collecting') return
    stop()
    const own = run
    mode.value = newMode
    clearSamples()
    boardBeganAt = undefined
    added = origin
    isStarting.value = true
    offsets.value = await readMagOffsets()
    if (own !== run) return

    if (newMode === 'full') {
      // Without them, the result would lack what the board already takes off.
      if (!offsets.value) return fail('magCalibrationError')
      added = offsets.value
    }
    if (newMode === 'quick') {
      const isTaken = await mspHelper
        .command(MspCode.MSP_MAG_CALIBRATION, [])
        .catch((error: unknown) => console.warn('The calibration did not start:', error))
      if (own !== run) return
      if (!isTaken) return fail('magCalibrationNotSent')
    }
    isStarting.value = false
    phase.value = newMode === 'quick' ? 'waiting' : 'collecting'
    scope.run(() => {
      // Both at once: a craft that is turned quickly is held differently a moment later.
      const codes = () => [MspCode.MSP_RAW_IMU, MspCode.MSP_ATTITUDE]
      usePolling({ name: 'mag_samples', codes, every: 100, onRead: takeSample })
      if (newMode !== 'quick') return
      const status = { name: 'mag_status', codes: () => [MspCode.MSP_STATUS_EX], every: 1000 }
      usePolling({ ...status, onRead: watchBoard })
      useIntervals().addInterval('mag_clock', tick, 1000)
    })
  }

  async function refreshOffsets(): Promise<Vector | null> {
    offsets.value = (await readMagOffsets()) ?? offsets.value
    return offsets.value
  }

  async function complete() {
    end('complete')
    updateFit()
    await refreshOffsets()
  }

  const fraction = computed(() => coverage.value?.fraction ?? 0)
  return reactive({
    phase,
    mode,
    isStarting,
    errorKey,
    sampleCount,
    /** Those at this moment, oldest first. */
    samples: (): readonly MagSample[] => samples,
    live,
    fit,
    coverage,
    offsets,
    /** What the board took off while the samples were taken. */
    offsetsOfSamples: (): Vector => added,
    secondsLeft,
    quality: computed(() => fit.value && coverage.value && coverageQuality(fraction.value)),
    /** In percent. */
    progress: computed(() => {
      if (mode.value === 'full') return Math.round(fraction.value * 100)
      if (phase.value === 'complete') return 100
      return Math.min(95, Math.round((sampleCount.value / 300) * 100))
    }),
    start,
    cancel: () => end('idle'),
    complete,
    clearSamples,
    /** Back to where it was before anything was started. */
    reset() {
      end('idle')
      clearSamples()
    },
    refreshOffsets,
    async writeOffsets(values: Vector) {
      offsets.value = await writeMagOffsets(values)
    },
  })
}
export type MagCalibration = ReturnType<typeof useMagCalibration>

/** Has the board calibrate itself, and tells the pilot that it does. */
export async function startQuickCalibration(calibration: MagCalibration): Promise<void> {
  await calibration.start('quick')
  if (calibration.phase === 'waiting') writeAppLog(i18n.getMessage('initialSetupMagCalibStarted'))
}
