import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { bitCheck } from '@/msp/board/bits'
import { createBoardNotes } from '@/msp/board/boardNotes'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { holdsHalfSave } from '@/msp/board/memory'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { i18n } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { isSame, type MagOffsets } from './magOffsets'
import type { Vector } from './matrix'

const calibratingBit = 12

/** How long a board calibrates its compass. */
export const calibrationMs = 30_000
/** It may begin late. One that says so for longer calibrates something else: a gyro that is not held still. */
const longestMs = 45_000

/** Whether the board still calibrates its compass, by its last MSP_STATUS_EX, after so many milliseconds. */
export const seemsCalibrating = (passed: number) =>
  passed < longestMs &&
  bitCheck(useFlightControllerStore().config.armingDisableFlags, calibratingBit)

/** What a board had before a calibration of its own, until that has ended well or has been undone. */
const former = createBoardNotes<{ offsets: Vector; begunAt: number }>('magOffsetsBefore')
/** After so long, the board may have got its offsets from somebody else. */
const staysMs = 600_000

const warn = (text: TextKeyWith) => writeAppLog(i18n.getMessage(text), { failure: true })

/**
 * The board's own calibration. Nothing stops it: when the pilot gives up, the board goes on for its half
 * minute, and keeps offsets from whatever it has felt by then. Only after that can the former ones come
 * back, at the latest when the pilot returns to the tab.
 */
export function useBoardCalibration(offsets: MagOffsets) {
  const isUndoing = ref(false)
  /** Nothing when the board does not tell. */
  const before = shallowRef<Vector | null>(null)
  let begunAt = 0
  let isOver = false

  function expectChange(known: Vector | null, ago = 0) {
    before.value = known
    begunAt = performance.now() - ago
    offsets.known = null
    offsets.isChanging = true
  }
  function finish() {
    former.set()
    offsets.isChanging = isUndoing.value = false
  }

  /** Gives whether the board has begun. When it is silent, nobody knows, and this fails. */
  async function begin(): Promise<boolean> {
    former.set(offsets.known ? { offsets: offsets.known, begunAt: Date.now() } : undefined)
    expectChange(offsets.known)
    const reply = await MSP.promise(MspCode.MSP_MAG_CALIBRATION)
    if (reply && !reply.unsupported) return true
    offsets.known = before.value
    finish()
    return false
  }

  async function hasEnded(): Promise<boolean> {
    const passed = performance.now() - begunAt
    // One that does not calibrate yet may still begin.
    if (passed < calibrationMs) return false
    try {
      await MSP.promise(MspCode.MSP_STATUS_EX, undefined, { notifyTimeout: false })
      return !seemsCalibrating(passed)
    } catch {
      return false // It is silent, which does not end a calibration.
    }
  }

  /** Does nothing when the board was not told to calibrate itself. */
  async function undo() {
    if (!offsets.isChanging || isUndoing.value) return
    isUndoing.value = true
    if (!before.value) warn('magCalibrationRunsOn')
    while (!isOver && offsets.isChanging && !(await hasEnded())) await pause(1000)
    if (isOver) return
    // If that fails, the pilot is told, and can save them himself.
    if (before.value && offsets.isChanging && (await offsets.restore(before.value)))
      writeAppLog(i18n.getMessage('magCalibrationUndone'))
    if (!isOver) finish()
  }

  onScopeDispose(() => {
    isOver = true
    if (before.value && offsets.isChanging) warn('magCalibrationLeft')
    else if (offsets.isChanging && !isUndoing.value) warn('magCalibrationRunsOn')
  })

  // Over half a save, nothing else can be saved.
  const left = holdsHalfSave() ? undefined : former.get()
  // The clock may have been put back since.
  const ago = Math.max(0, Date.now() - (left?.begunAt ?? 0))
  if (left && ago < staysMs) {
    expectChange(left.offsets, ago)
    void undo()
  } else if (left) {
    former.set()
    if (offsets.known && !isSame(offsets.known, left.offsets)) warn('magCalibrationRunsOn')
  }

  return {
    begin,
    finish,
    undo,
    /** The board will get back what it had before. */
    willRestore: computed(() => isUndoing.value && before.value !== null),
  }
}
