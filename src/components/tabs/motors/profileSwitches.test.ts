// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, vi } from 'vitest'
import { effectScope } from 'vue'
import { expectErrors } from '../../../../test/console'
import { connectProfiles } from '../../../../test/board/connectProfiles'
import { useDialogStore } from '@/shell/dialogs/store'
import { useLogStore } from '@/shell/log/store'
import { useNavigationStore } from '@/shell/tabs/navigation'
import { useMotorSettings } from './useMotorSettings'

vi.mock('@/msp/session/reboot', () => ({ reinitializeConnection() {} }))
// From here on, time passes only where a test advances it. Awaiting something that waits for a
// timer, without advancing, would hang.
vi.useFakeTimers()

/** The pilot switches telemetry, and has the dynamic notch follow. */
async function save(message?: number) {
  const { board, selectAt, stored } = await connectProfiles()
  const before = stored()
  // Messages count from 1, so leaving the number out means that nobody switches the profile.
  if (message) selectAt(message, 'pid', 2)
  useNavigationStore().activeTab = 'motors'
  useLogStore().clear()
  const scope = effectScope()
  const tab = scope.run(useMotorSettings)
  if (!tab) throw new Error('The tab does not start')
  // Not awaited, since its timers fire only while the next line moves the clock. The same goes for
  // the save below.
  void tab.reload()
  await vi.advanceTimersByTimeAsync(250)
  const { motor } = tab.settings.value
  // Flipping it, whatever the board had, makes it differ from the loaded state, which is what
  // opens the question about the notch.
  motor.use_dshot_telemetry = !motor.use_dshot_telemetry
  await vi.advanceTimersByTimeAsync(10)
  ;(useDialogStore().activeDialog?.listeners as Record<string, () => void>).yes?.()
  await vi.advanceTimersByTimeAsync(10)
  // Taken before the save, because a fresh copy of the settings starts without a `dynamicNotch`.
  const notches = tab.settings.value.dynamicNotch?.dyn_notch_count
  void tab.save()
  await vi.advanceTimersByTimeAsync(1000)
  scope.stop()
  return {
    isKept: JSON.stringify(stored()) === JSON.stringify(before),
    isNotchStored: board.settings.stored[92]?.[48] === notches,
    isTold: useLogStore().entries.some(({ failure }) => failure),
    messages: board.requests.length,
  }
}

it('a save leaves the filters of all profiles alone, whenever the radio changes it', async () => {
  expectErrors(/^Save failed: .* has changed its profile/)
  // The run without a switch shows that a plain save works, and counts the requests for the loop
  // below.
  const { messages, ...undisturbed } = await save()
  expect(undisturbed).toEqual({ isKept: true, isNotchStored: true, isTold: false })
  // One whole run for each request, with the profile switched at just that one.
  for (let message = 1; message <= messages; message++) {
    const { isKept, isNotchStored, isTold } = await save(message)
    // The notch must be stored exactly when no failure was logged: a save may be given up, but not
    // silently. Being soft, the check lets the loop go on and show every request that fails.
    expect.soft([message, isKept, isNotchStored]).toEqual([message, true, !isTold])
  }
})
