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
import type { CalibrationState, Outcome } from './calibrationState'
import {
  attitudeCoverage,
  checkCoverage3d,
  computeFaceCoverage,
  coverageQuality,
  fitSphere,
  type FaceCoverage,
  type SphereFit,
} from './coverage'
import { guidedSteps, stepMs } from './guidedSteps'
import type { MagOffsets } from './magOffsets'
import { meanOf, origin, plus, type Vector } from './matrix'
import { useMotionReadings, type HeldAt } from './motionReadings'

export type MagCalibrationMode = 'quick' | 'check' | 'full'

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

  const state = shallowRef<CalibrationState>({ is: 'idle' })
  const mode = ref<MagCalibrationMode>('full')
  /** What the pilot is asked to do in the full mode. */
  const step = ref(0)
  /** Grows in place: nobody should watch thousands of samples one by one. */
  let samples: MagSample[] = []
  const sampleCount = ref(0)
  const live = shallowRef(origin)
  const fit = shallowRef<SphereFit | null>(null)
  const coverage = shallowRef<FaceCoverage | null>(null)
  /** While the board calibrates. */
  const secondsLeft = ref<number>()

  const isUnderWay = computed(() =>
    ['starting', 'busy', 'waiting', 'collecting'].includes(state.value.is),
  )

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
  }
  onScopeDispose(stop)

  function clearSamples() {
    samples = []
    sampleCount.value = 0
    fit.value = coverage.value = null
    movedAt = performance.now()
    last = undefined
  }

  function end(next: CalibrationState) {
    stop()
    state.value = next
    // A board that was seen to calibrate a craft that lay still has found nothing.
    void ownCalibration.leave(next.is === 'idle' || boardBeganAt !== undefined)
  }
  const fail = (text: TextKeyWith) => end({ is: 'error', text })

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
    if (state.value.is === 'waiting') state.value = { is: 'collecting' }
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
      state.value = { is: 'busy' }
      await pause(500)
      if (own !== run) return false
    }
  }

  function watchBoard() {
    const now = performance.now()
    if (seemsCalibrating(now - (boardBeganAt ?? now))) {
      boardBeganAt ??= now
      if (state.value.is === 'waiting') state.value = { is: 'collecting' }
    } else if (boardBeganAt !== undefined) {
      ownCalibration.finish()
      void complete()
      onBoardDone()
    }
  }

  const nextStep = () => (step.value = Math.min(step.value + 1, guidedSteps.length - 1))

  function tick() {
    const now = performance.now()
    if (state.value.is === 'collecting' && now - movedAt > stillMs) fail('magCalibrationNoMovement')
    else if (boardBeganAt !== undefined)
      secondsLeft.value = Math.max(0, Math.floor((boardBeganAt + calibrationMs - now) / 1000))
  }

  async function start(newMode: MagCalibrationMode) {
    if (isUnderWay.value) return
    stop()
    const own = run
    mode.value = newMode
    clearSamples()
    boardBeganAt = undefined
    added = origin
    // Nobody knows by which half the board turns what it feels, and it would store that with the rest.
    if (newMode !== 'check' && holdsHalfSave()) return fail('unsavedPartHere')
    state.value = { is: 'starting' }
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
    state.value = { is: newMode === 'quick' ? 'waiting' : 'collecting' }
    step.value = 0
    scope.run(() => {
      useMotionReadings(100, { onField: takeField, onSample: takeSample })
      if (newMode === 'full') useIntervals().addInterval('mag_guide', nextStep, stepMs)
      if (newMode !== 'quick') return
      const status = { name: 'mag_status', codes: () => [MspCode.MSP_STATUS_EX], every: 1000 }
      usePolling({ ...status, onRead: watchBoard })
      useIntervals().addInterval('mag_clock', tick, 1000)
    })
  }

  async function complete(outcome?: Outcome) {
    updateFit()
    // The board keeps what it finds, even if the craft was only turned on a table.
    const isDoubtful = mode.value === 'quick' && !checkCoverage3d(samples, fit.value?.center).ok
    end({ is: 'complete', outcome, isDoubtful })
    await offsets.refresh()
  }

  function conclude(outcome?: Outcome) {
    const { value: now } = state
    if (now.is === 'collecting' && outcome?.is === 'found') void complete(outcome)
    else if (now.is === 'collecting' || now.is === 'complete') state.value = { ...now, outcome }
  }

  const fraction = computed(() => coverage.value?.fraction ?? 0)
  return reactive({
    state,
    isUnderWay,
    mode,
    step,
    isLeft: ownCalibration.isLeft,
    willRestore: ownCalibration.willRestore,
    choice: ownCalibration.choice,
    choose: ownCalibration.choose,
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
    /** In percent. */
    progress: computed(() => {
      if (mode.value === 'full') return Math.round(fraction.value * 100)
      if (state.value.is === 'complete') return 100
      return Math.min(95, Math.round((sampleCount.value / 300) * 100))
    }),
    start,
    cancel: () => end({ is: 'idle' }),
    /** Only a result ends the calibration: else the pilot can go on turning. */
    conclude,
    /** Has the pilot begin anew, without asking the board again. */
    clear() {
      clearSamples()
      conclude()
    },
    /** Back to where it was before anything was started. */
    reset() {
      end({ is: 'idle' })
      clearSamples()
    },
  })
}
export type MagCalibration = ReturnType<typeof useMagCalibration>

/** Has the board calibrate itself, and tells the pilot that it does. */
export async function startQuickCalibration(calibration: MagCalibration): Promise<void> {
  await calibration.start('quick')
  if (calibration.state.is === 'waiting')
    writeAppLog(i18n.getMessage('initialSetupMagCalibStarted'))
}
