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
import { length, type Vector } from './matrix'

const calibratingBit = 12

/** How long a board calibrates its compass. */
export const calibrationMs = 30_000
/** It may begin late. One that says so for longer calibrates something else: a gyro that is not held still. */
const longestMs = 45_000

/** Whether the board still calibrates its compass, by its last MSP_STATUS_EX, after so many milliseconds. */
export const seemsCalibrating = (passed: number) =>
  passed < longestMs &&
  bitCheck(useFlightControllerStore().config.armingDisableFlags, calibratingBit)

interface Former {
  offsets: Vector
  begunAt: number
  /** The pilot wants them back. */
  isCanceled?: boolean
  /** What the board has had since, while the pilot has not chosen. */
  found?: Vector | null
  /** The same of an earlier calibration, which a cancel brings back with the question. */
  open?: Vector
}
/** What a board had before a calibration of its own, until that has ended well or has been undone. */
const notes = createBoardNotes<Former>('magOffsetsBefore')
/** After so long, the board may have got its offsets from somebody else. */
const staysMs = 600_000

const warn = (text: TextKeyWith) => writeAppLog(i18n.getMessage(text), { failure: true })

/**
 * The board's own calibration. Nothing stops it: whatever becomes of the tab and the link, the board goes
 * on for its half minute, and keeps what it finds. After a cancel, the former offsets come back, at the
 * latest when the pilot returns to the tab. Otherwise he may have turned the craft to the end, and chooses.
 */
export function useBoardCalibration(offsets: MagOffsets) {
  /** Nothing when the board does not tell its offsets. */
  const former = shallowRef<Former>()
  /** The board goes on by itself. */
  const isLeft = ref(false)
  let begunAt = 0
  let isOver = false

  const note = (next?: Former) => notes.set((former.value = next))
  function expectChange(before?: Former, ago = 0) {
    note(before)
    begunAt = performance.now() - ago
    offsets.known = null
    offsets.isChanging = true
  }
  function finish(next?: Former) {
    note(next)
    offsets.isChanging = isLeft.value = false
  }

  const willRestore = computed(() => isLeft.value && former.value?.isCanceled === true)
  const choice = computed(() => {
    const { offsets: before, found, isCanceled } = former.value ?? {}
    // The board may have got others since.
    if (!before || !found || !offsets.known || !isSame(found, offsets.known)) return undefined
    // Without any, the craft was not calibrated: nobody wants that back.
    const isOpen = !isSame(found, before) && (isCanceled || length(before) > 0)
    return isOpen ? { before, found } : undefined
  })

  /** Has the pilot judge what nobody followed. */
  function offer(next?: Former) {
    finish(next)
    // The magnetometer is far down the tab.
    if (choice.value) writeAppLog(i18n.getMessage('magOffsetsChoiceDesc'))
  }

  /** Gives whether the board has begun. When it is silent, nobody knows, and this fails. */
  async function begin(): Promise<boolean> {
    const [known, last] = [offsets.known, former.value]
    const { before = known, found: open } = choice.value ?? {}
    expectChange(before ? { offsets: before, open, begunAt: Date.now() } : undefined)
    const reply = await MSP.promise(MspCode.MSP_MAG_CALIBRATION)
    if (reply && !reply.unsupported) return true
    offsets.known = known
    finish(last)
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

  /** Does nothing when the board has ended, or was left before. */
  async function leave(isCanceled = false) {
    if (!offsets.isChanging || isLeft.value) return
    isLeft.value = true
    if (former.value) note({ ...former.value, isCanceled })
    else if (isCanceled) warn('magCalibrationRunsOn')
    while (!isOver && offsets.isChanging && !(await hasEnded())) await pause(1000)
    if (isOver || !offsets.isChanging) return
    const found = await offsets.refresh()
    if (isOver) return
    const next = former.value && { ...former.value, found }
    // If that fails, the pilot is told, and can save them himself. Else he chooses at his next visit.
    const isUndone = next && isCanceled && (await offsets.restore(next.open ?? next.offsets))
    if (isUndone) writeAppLog(i18n.getMessage('magCalibrationUndone'))
    if (isOver) return
    if (isUndone) finish(next.open && { ...next, found: next.open, open: undefined })
    else offer(next)
  }

  onScopeDispose(() => {
    isOver = true
    if (offsets.isChanging) warn(willRestore.value ? 'magCalibrationLeft' : 'magCalibrationRunsOn')
  })

  // Over half a save, nothing else can be saved.
  const last = holdsHalfSave() ? undefined : notes.get()
  if (last) {
    // The clock may have been put back since.
    const ago = Math.max(0, Date.now() - last.begunAt)
    if (!last.found && ago < (last.isCanceled ? staysMs : longestMs)) {
      expectChange(last, ago)
      void leave(last.isCanceled)
    } else {
      offer({ ...last, found: last.found ?? offsets.known })
    }
  }

  return {
    begin,
    finish,
    leave,
    isLeft,
    /** The board will get back what it had before. */
    willRestore,
    /** What the board had before, and what it has found while nobody followed it. */
    choice,
    async choose(which: 'before' | 'found') {
      const { before } = choice.value ?? {}
      if (which === 'found' || (before && (await offsets.restore(before)))) note()
    },
  }
}
