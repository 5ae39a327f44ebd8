// @vitest-environment jsdom
import '@/shell/storeRoot'
import { expect, it, onTestFinished, vi } from 'vitest'
import { effectScope } from 'vue'
import { connectMsp } from '../../../../test/board/connectMsp'
import { expectErrors } from '../../../../test/console'
import { MspCode } from '@/msp/protocol/codes'
import { MSP } from '@/msp/protocol/MSP'
import { i18n } from '@/shell/i18n'
import { useLogStore } from '@/shell/log/store'
import { usePowerData } from './usePowerData'

// The clock has to be fake before a tab opens, since the helpers below step it with
// advanceTimersByTimeAsync.
vi.useFakeTimers()
i18n.addResources({
  powerReceivedBatteryProfile: 'profile {{1}}',
  profileNotSelected: 'not changed',
  configurationEepromSaved: 'saved',
  configurationSaveFailed: 'not saved',
})

/** The board is on the first of three battery profiles, each with a capacity of 1480 mAh. */
async function openTab() {
  const board = await connectMsp()
  // The composable runs outside a component here, so this scope collects its watchers and stops
  // them when the test ends.
  const scope = effectScope()
  onTestFinished(() => scope.stop())
  const tab = scope.run(usePowerData)
  if (!tab) throw new Error('The tab does not start')
  await tab.reload()
  // Drops whatever connecting and loading have logged, so that told() holds only what the test
  // itself causes.
  useLogStore().clear()
  return {
    board,
    tab,
    /** What a switch of the radio does. */
    async changeOnBoard(profile: number) {
      await MSP.promise(MspCode.MSP_SELECT_SETTING, [64 | profile])
      // The status is read after the switch, so that it already names the new profile.
      await MSP.promise(MspCode.MSP_STATUS_EX)
      await vi.advanceTimersByTimeAsync(300)
    },
    async save() {
      // Not awaited: a save that waits for a timer could not end before the next line moves the
      // clock.
      void tab.save()
      await vi.advanceTimersByTimeAsync(300)
    },
    /** In mAh, by profile. */
    capacity(profile: number) {
      const isUsed = board.settings.read(150)[29] === profile
      // The profile in use is read under the plain code, the others under code and number. The
      // capacity is in bytes 3 and 4, low byte first: 200 + 256 * 5 = 1480.
      const [, , , low = 0, high = 0] = board.settings.read(isUsed ? 32 : `32/${profile}`)
      return low + 256 * high
    },
    told: () => useLogStore().entries.map(({ message }) => message),
  }
}

it('follows the board to another profile', async () => {
  const { tab, changeOnBoard, told } = await openTab()
  await changeOnBoard(2)
  // Profiles count from 0 in the code and from 1 in the message, so profile 2 is told as 3.
  expect([tab.profiles.shown.battery, tab.frame.dirty, told()]).toEqual([2, false, ['profile 3']])
})

it('saves into the profile that the pilot has changed, wherever the board is', async () => {
  const { tab, changeOnBoard, save, capacity, told } = await openTab()
  tab.settings.value.battery.capacity = 1300
  await changeOnBoard(1)
  // An unsaved change holds the tab at profile 0, and nothing is told.
  expect([tab.profiles.shown.battery, tab.frame.dirty, told()]).toEqual([0, true, []])
  await save()
  expect([capacity(0), capacity(1), tab.frame.dirty]).toEqual([1300, 1480, false])
})

it('saves nothing when the board stays with another profile', async () => {
  expectErrors(/^Save failed: .* refused/)
  const { board, tab, changeOnBoard, save, capacity, told } = await openTab()
  tab.settings.value.battery.capacity = 1300
  await changeOnBoard(1)
  // Set only now, because changeOnBoard needs the same code to succeed.
  board.faults.unsupported = { codes: [MspCode.MSP_SELECT_SETTING] }
  await save()
  expect([capacity(0), capacity(1), tab.frame.dirty]).toEqual([1480, 1480, true])
  expect(told()).toEqual(['not changed'])
})

it('changes the profile, and leaves unsaved changes behind', async () => {
  expectErrors(/^Failed to load .* refused/)
  const { board, tab, capacity, told } = await openTab()
  tab.settings.value.battery.capacity = 1300
  await tab.selectProfile('battery', 1)
  // The 1480 is what profile 1 holds; the 1300 is dropped and written to neither profile.
  expect([tab.profiles.shown.battery, tab.settings.value.battery.capacity]).toEqual([1, 1480])
  expect(tab.frame.dirty).toBe(false)
  expect([capacity(0), capacity(1)]).toEqual([1480, 1480])

  board.faults.unsupported = { codes: [MspCode.MSP_SELECT_SETTING] }
  tab.settings.value.battery.capacity = 1300
  await tab.selectProfile('battery', 2)
  // A refused switch keeps the profile shown and the unsaved change, and still ends the loading.
  expect([tab.profiles.shown.battery, tab.frame.dirty, tab.frame.loading]).toEqual([1, true, false])
  expect(told()).toEqual(['not changed'])
})

it('keeps what is changed during a save, and reads the rest anew', async () => {
  expectErrors(/^Failed to load .* timed out/)
  const { board, tab, save, told } = await openTab()
  tab.settings.value.battery.capacity = 1300
  // Started without await, so that the next edit falls into the running save.
  const saving = save()
  tab.settings.value.battery.capacity = 1200
  await saving
  expect([tab.settings.value.battery.capacity, tab.frame.dirty]).toEqual([1200, true])

  // Once the settings are safe, a silent board is no failed save.
  board.faults.silent = { codes: [MspCode.MSP_BATTERY_CONFIG] }
  await save()
  // Gives the unanswered read after the save the time to time out, beyond the 300 ms in save().
  await vi.advanceTimersByTimeAsync(4000)
  expect([tab.frame.dirty, tab.frame.saving]).toEqual([false, false])
  expect(told()).not.toContain('not saved')
})
