import { computed, effectScope, onScopeDispose, reactive, ref, shallowRef } from 'vue'
import { holdsHalfSave } from '@/msp/board/memory'
import { MspCode } from '@/msp/protocol/codes'
import { repeatIfDamaged } from '@/msp/protocol/errors'
import { MSP } from '@/msp/protocol/MSP'
import { i18n } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { useIntervals } from '@/shell/timers'
import { runIgnoringCancel } from '../../shared/saveRoad'
import { usePolling } from '../../shared/usePolling'
import { calibrationMs, seemsCalibrating, useBoardCalibration } from './boardCalibration'
import type { MagSample } from './calibration'
import {
  attitudeCoverage,
  checkCoverage3d,
  computeFaceCoverage,
  coverageQuality,
  fitSphere,
  type FaceCoverage,
  type SphereFit,
} from './coverage'
import type { MagOffsets } from './magOffsets'
import { meanOf, origin, plus, type Vector } from './matrix'
import { useMotionReadings, type HeldAt } from './motionReadings'

export type MagCalibrationMode = 'quick' | 'check' | 'full'
/** `busy` while the board still calibrates from before. */
type Phase = 'idle' | 'busy' | 'waiting' | 'collecting' | 'complete' | 'error'

const stillMs = 30_000
/** Raw units; noise is less. */
const movement = 5

/**
 * Watches the magnetometer while the craft is turned about. In the quick mode the board calibrates
 * itself meanwhile, and `onBoardDone` tells when it is done; in the full mode the samples are for the
 * application to compute from; the check only shows them.
 */
export function useMagCalibration(offsets: MagOffsets, onBoardDone: () => void) {
  const ownCalibration = useBoardCalibration(offsets)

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
  /** The board keeps what it finds, even if the craft was only turned on a table. */
  const isDoubtful = ref(false)
  /** While the board calibrates. */
  const secondsLeft = ref<number>()

  const isUnderWay = computed(() => ['busy', 'waiting', 'collecting'].includes(phase.value))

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
    isDoubtful.value = false
    movedAt = performance.now()
    last = undefined
  }

  function end(next: Phase) {
    stop()
    phase.value = next
    // A board that was seen to calibrate a craft that lay still has found nothing.
    void ownCalibration.leave(next === 'idle' || boardBeganAt !== undefined)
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

  function takeField(reported: Vector) {
    const felt = plus(reported, added)
    const moved = (axis: keyof Vector) => !last || Math.abs(felt[axis] - last[axis]) > movement
    if (moved('x') || moved('y') || moved('z')) movedAt = performance.now()
    last = live.value = felt
    if (phase.value === 'waiting') phase.value = 'collecting'
  }

  function takeSample(reported: Vector, { roll, pitch, heading }: HeldAt) {
    samples.push({ ...plus(reported, added), roll, pitch, heading, timestamp: Date.now() })
    sampleCount.value = samples.length
    if (samples.length % 10 === 0) updateFit()
  }

  /**
   * The board may still calibrate itself, and its offsets change when that ends. Gives whether this
   * calibration may begin.
   */
  async function waitForBoard(own: number): Promise<boolean> {
    const since = performance.now()
    for (;;) {
      await repeatIfDamaged(() => MSP.promise(MspCode.MSP_STATUS_EX))
      if (own !== run) return false
      if (!seemsCalibrating(performance.now() - since) && !offsets.isChanging) return true
      phase.value = 'busy'
      await pause(500)
      if (own !== run) return false
    }
  }

  function watchBoard() {
    const now = performance.now()
    if (seemsCalibrating(now - (boardBeganAt ?? now))) {
      boardBeganAt ??= now
      if (phase.value === 'waiting') phase.value = 'collecting'
    } else if (boardBeganAt !== undefined) {
      ownCalibration.finish()
      void complete()
      onBoardDone()
    }
  }

  function tick() {
    const now = performance.now()
    if (phase.value === 'collecting' && now - movedAt > stillMs) fail('magCalibrationNoMovement')
    else if (boardBeganAt !== undefined)
      secondsLeft.value = Math.max(0, Math.floor((boardBeganAt + calibrationMs - now) / 1000))
  }

  async function start(newMode: MagCalibrationMode) {
    if (isStarting.value || isUnderWay.value) return
    stop()
    const own = run
    mode.value = newMode
    clearSamples()
    boardBeganAt = undefined
    added = origin
    // Nobody knows by which half the board turns what it feels, and it would store that with the rest.
    if (newMode !== 'check' && holdsHalfSave()) return fail('unsavedPartHere')
    isStarting.value = true
    const isFree = await runIgnoringCancel(
      () => waitForBoard(own),
      (error) => console.warn('The board does not say whether it calibrates:', error),
    )
    if (own !== run) return
    if (!isFree) return fail('magCalibrationNotSent')
    const taken = await offsets.refresh()
    if (own !== run) return

    if (newMode === 'full') {
      // Without them, the result would lack what the board already takes off.
      if (!taken) return fail('magCalibrationError')
      added = taken
    }
    if (newMode === 'quick') {
      const isTaken = await ownCalibration
        .begin()
        .catch((error: unknown) => console.warn('The calibration did not start:', error))
      if (own !== run) return
      if (!isTaken) return fail('magCalibrationNotSent')
    }
    isStarting.value = false
    phase.value = newMode === 'quick' ? 'waiting' : 'collecting'
    scope.run(() => {
      useMotionReadings(100, { onField: takeField, onSample: takeSample })
      if (newMode !== 'quick') return
      const status = { name: 'mag_status', codes: () => [MspCode.MSP_STATUS_EX], every: 1000 }
      usePolling({ ...status, onRead: watchBoard })
      useIntervals().addInterval('mag_clock', tick, 1000)
    })
  }

  async function complete() {
    end('complete')
    updateFit()
    isDoubtful.value = mode.value === 'quick' && !checkCoverage3d(samples, fit.value?.center).ok
    await offsets.refresh()
  }

  const fraction = computed(() => coverage.value?.fraction ?? 0)
  return reactive({
    phase,
    isUnderWay,
    mode,
    isStarting,
    isLeft: ownCalibration.isLeft,
    willRestore: ownCalibration.willRestore,
    choice: ownCalibration.choice,
    choose: ownCalibration.choose,
    errorKey,
    sampleCount,
    /** Those at this moment, oldest first. */
    samples: (): readonly MagSample[] => samples,
    live,
    fit,
    coverage,
    offsets: computed(() => offsets.known),
    /** What the board took off while the samples were taken. */
    offsetsOfSamples: (): Vector => added,
    secondsLeft,
    quality: computed(() => fit.value && coverage.value && coverageQuality(fraction.value)),
    isDoubtful,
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
  })
}
export type MagCalibration = ReturnType<typeof useMagCalibration>

/** Has the board calibrate itself, and tells the pilot that it does. */
export async function startQuickCalibration(calibration: MagCalibration): Promise<void> {
  await calibration.start('quick')
  if (calibration.phase === 'waiting') writeAppLog(i18n.getMessage('initialSetupMagCalibStarted'))
}
