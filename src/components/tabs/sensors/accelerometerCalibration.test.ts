// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { i18n } from '@/shell/i18n'
import { useLogStore } from '@/shell/log/store'
import { useAccelerometerCalibration } from './accelerometerCalibration'

vi.useFakeTimers()
i18n.addResources({ initialSetupAccelCalibStarted: 'begun', initialSetupAccelCalibEnded: 'ended' })

// The board measures for 3000 ms first. Even the longest deafness, 9000 ms, stays below the 10
// seconds of silence that the calibration announces.
it.each([300, 4000, 9000])(
  'waits for a board that is deaf for %i ms at the end',
  async (storeMs) => {
    useLogStore().clear()
    const board = await connectMsp({ accelerometerMs: 3000, storeMs })
    const info = board.settings.read(MspCode.MSP_BOARD_INFO)
    info[info.length - 4] = 1
    await MSP.promise(MspCode.MSP_BOARD_INFO)

    const tab = effectScope().run(useAccelerometerCalibration)
    // Not awaited, because its pauses end only when the loop below moves the fake clock; awaiting
    // it here would hang.
    void tab?.calibrate()
    while (tab?.isCalibrating.value) {
      await vi.advanceTimersByTimeAsync(100)
      expect(MSP.isDead).toBe(false)
    }
    expect(tab?.needsCalibration.value).toBe(false)
    expect(useLogStore().entries.map(({ message }) => message)).toEqual(['begun', 'ended'])
    // Board info may be asked for repeatedly, but the calibration command must go out once,
    // however long the board is deaf.
    const asked = board.requests.filter(({ code }) => code === MspCode.MSP_ACC_CALIBRATION)
    expect(asked).toHaveLength(1)
  },
)
