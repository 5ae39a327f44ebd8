import { computed, onScopeDispose, ref } from 'vue'
import { bitCheck } from '@/msp/board/bits'
import { useFlightControllerStore } from '@/msp/board/flightController'
import { mspHelper } from '@/msp/messages/sharedMspHelper'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { i18n } from '@/shell/i18n'
import { writeAppLog } from '@/shell/log/store'
import { pause } from '@/shell/pause'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { pauseInterval, resumeInterval } from '@/shell/timers'
import { runIgnoringCancel } from '../shared/saveRoad'

/** How the tab's polling of the attitude is called. */
export const attitudePolling = 'sensors_attitude'

export const needsAccCalibration = () =>
  bitCheck(useFlightControllerStore().config.configurationProblems, 0)

/** Has the board take its present position for level. */
export function useAccelerometerCalibration() {
  const isCalibrating = ref(false)
  let isOver = false
  onScopeDispose(() => (isOver = true))

  async function run() {
    await mspHelper.command(MspCode.MSP_ACC_CALIBRATION, [])
    if (!isOver) writeAppLog(i18n.getMessage('initialSetupAccelCalibStarted'))
    await pause(2000)
    for (const begin = Date.now(); Date.now() - begin < 10_000; await pause(1000)) {
      // A pilot who has left the tab may be back by now, and still sees the warning.
      if (isOver && useNavigationStore().activeTab !== 'sensors') return
      // It hears nothing while it stores what it has measured.
      MSP.expectSilence(10_000)
      await MSP.promise(MspCode.MSP_BOARD_INFO, undefined, { patient: true })
      if (!needsAccCalibration()) break
    }
    // The board itself says whether it has worked; if not, the warning stays.
    if (!isOver && !needsAccCalibration())
      writeAppLog(i18n.getMessage('initialSetupAccelCalibEnded'), { spoken: true })
  }

  async function calibrate() {
    if (isCalibrating.value) return
    isCalibrating.value = true
    pauseInterval(attitudePolling)
    await runIgnoringCancel(run, (error) => {
      console.warn('The accelerometer was not calibrated:', error)
      writeAppLog(i18n.getMessage('accCalibrationFailed'), { failure: true })
    })
    isCalibrating.value = false
    resumeInterval(attitudePolling)
  }

  return { isCalibrating, needsCalibration: computed(needsAccCalibration), calibrate }
}
