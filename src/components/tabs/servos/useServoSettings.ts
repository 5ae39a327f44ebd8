import { ref } from 'vue'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { isMspCancelledError } from '@/msp/protocol/errors'
import type { MspCancelledError } from '@/msp/protocol/errors'
import { MspCode } from '@/msp/protocol/codes'
import { read } from '../shared/saveRoad'
import { useSettingsTab } from '../shared/useSettingsTab'
import { keepWithinLimits, readServos } from './servos'
import type { ServoRow } from './servos'

/** The settings of the servos, which can go to the board with every change. */
export function useServoSettings() {
  const board = useFlightControllerStore()
  const isLive = ref(false)

  /** One set at a time, so that the board ends with the last one, even if a request is repeated. */
  let last = Promise.resolve()
  /** The pilot has left, or the link has closed: what still waits is not for the next tab to see. */
  let ended: MspCancelledError | undefined
  /** The last in line, if it is a step. The next one takes its place: a slow link would lag far behind. */
  let waitingStep: { rows: ServoRow[] } | undefined
  function sendInTurn(rows: ServoRow[], isStep = false): Promise<void> {
    if (isStep && waitingStep) {
      waitingStep.rows = rows
      return last
    }
    const turn = { rows }
    waitingStep = isStep ? turn : undefined
    const sent = last.then(async () => {
      if (waitingStep === turn) waitingStep = undefined
      if (ended) throw ended
      turn.rows.forEach((row, i) => Object.assign(board.servoConfig[i] ?? {}, row))
      await mspHelper.sendServoConfigurations()
    })
    last = sent.catch((error) => {
      if (isMspCancelledError(error)) ended = error
    })
    return sent
  }

  const tab = useSettingsTab({
    content: 'servo configs',
    load: () =>
      read([
        MspCode.MSP_SERVO_CONFIGURATIONS,
        MspCode.MSP_SERVO_MIX_RULES,
        MspCode.MSP_RC,
        MspCode.MSP_BOXNAMES,
      ]),
    copy: () => readServos(board.servoConfig),
    prepare() {
      keepWithinLimits(tab.settings.value)
    },
    send: sendInTurn,
    restarts: false,
  })

  /** Called after every change. What is typed while it waits for its turn is not for the servos yet. */
  async function sendLive({ isStep = false } = {}) {
    if (!isLive.value) return
    keepWithinLimits(tab.settings.value)
    try {
      const rows = tab.settings.value.map((row) => ({ ...row }))
      await sendInTurn(rows, isStep)
    } catch (error) {
      if (!isMspCancelledError(error)) {
        console.error('Failed to update servo configuration', error)
      }
    }
  }

  return { ...tab, isLive, sendLive }
}
