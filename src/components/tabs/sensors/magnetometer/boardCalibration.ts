import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { bitCheck } from '@/msp/board/bits'
import { createBoardNotes } from '@/msp/board/boardNotes'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { i18n } from '@/shell/i18n'
import type { TextKeyWith } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import type { MagOffsets } from './magOffsets'
import type { Vector } from './matrix'

const calibratingBit = 12

/** Whether the board calibrates itself, by its last MSP_STATUS_EX. */
export const isBoardCalibrating = () =>
  bitCheck(useFlightControllerStore().config.armingDisableFlags, calibratingBit)

/** What a board had before a calibration of its own, until that has ended well or has been undone. */
const former = createBoardNotes<Vector>('magOffsetsBefore')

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
  let isOver = false

  function expectChange(known: Vector | null) {
    before.value = known
    offsets.known = null
    offsets.isChanging = true
  }
  function finish() {
    former.set()
    offsets.isChanging = isUndoing.value = false
  }

  /** Gives whether the board has begun. When it is silent, nobody knows, and this fails. */
  async function begin(): Promise<boolean> {
    former.set(offsets.known ?? undefined)
    expectChange(offsets.known)
    const reply = await MSP.promise(MspCode.MSP_MAG_CALIBRATION)
    if (reply && !reply.unsupported) return true
    offsets.known = before.value
    finish()
    return false
  }

  async function hasEnded(): Promise<boolean> {
    try {
      await MSP.promise(MspCode.MSP_STATUS_EX, undefined, { notifyTimeout: false })
      return !isBoardCalibrating()
    } catch {
      return false // It is silent, which does not end a calibration.
    }
  }

  async function bringBack(wanted: Vector) {
    for (let tries = 0; tries < 3 && !isOver; tries++) {
      if (!(await offsets.refresh())) continue
      offsets.chosen = { ...wanted }
      // If that fails, the pilot is told, and can save them himself.
      if (!offsets.changed || (await offsets.save()))
        writeAppLog(i18n.getMessage('magCalibrationUndone'))
      return
    }
    if (!isOver) warn('magCalibrationRunsOn')
  }

  /** Does nothing when the board was not told to calibrate itself. */
  async function undo() {
    if (!offsets.isChanging || isUndoing.value) return
    isUndoing.value = true
    if (!before.value) warn('magCalibrationRunsOn')
    // The board may need a moment to begin.
    do await pause(1000)
    while (!isOver && offsets.isChanging && !(await hasEnded()))
    if (before.value && !isOver && offsets.isChanging) await bringBack(before.value)
    if (!isOver) finish()
  }

  onScopeDispose(() => {
    isOver = true
    if (before.value && offsets.isChanging) warn('magCalibrationLeft')
    else if (offsets.isChanging && !isUndoing.value) warn('magCalibrationRunsOn')
  })

  const left = former.get()
  if (left) {
    expectChange(left)
    void undo()
  }

  return {
    begin,
    finish,
    undo,
    /** The board will get back what it had before. */
    willRestore: computed(() => isUndoing.value && before.value !== null),
  }
}
