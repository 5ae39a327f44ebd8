// @vitest-environment jsdom
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it, vi } from 'vitest'
import { useDialogStore } from '@/shell/dialogs/store'
import { DesktopNotifications } from '@/shell/notifications'
import { getConfig, setConfig } from '@/shell/settings'
import { useOptions } from './useOptions'

// Clears the stored settings and gives each test its own stores, so no option or open dialog
// carries over.
beforeEach(() => {
  localStorage.clear()
  setActivePinia(createPinia())
})

const deviceOptions = {
  showVirtualMode: true,
  showManualMode: true,
  showAllSerialDevices: true,
  backupOnFlash: 2,
}
/**
 * Reads the settings themselves, not `options`, because `backupOnFlash` is a number and has no
 * place among the on/off options.
 */
const stored = () => getConfig(Object.keys(deviceOptions))

it('changes the device options when the pilot gives up the automatic ones, not when it reads', () => {
  // Written past `setOption`, so no effect runs and the reload below has to leave the device
  // options alone.
  setConfig({ ...deviceOptions, automaticDevOptions: false })
  const { options, setOption, reloadOptionsFromStorage } = useOptions()
  reloadOptionsFromStorage()
  expect(options).toMatchObject({ automaticDevOptions: false, showVirtualMode: true })
  expect(stored()).toEqual(deviceOptions)

  // Switching to automatic changes nothing else; only the switch to false applies the release
  // defaults.
  setOption('automaticDevOptions', true)
  expect(stored()).toEqual(deviceOptions)
  setOption('automaticDevOptions', false)
  expect(options).toMatchObject({ showVirtualMode: false, showManualMode: false })
  expect(stored()).toEqual({
    showVirtualMode: false,
    showManualMode: false,
    showAllSerialDevices: false,
    backupOnFlash: 1,
  })
})

it('keeps notifications off until the latest wish is granted', async () => {
  // Keeps the resolver of each permission request in order of asking, so the test decides when and
  // how each one is answered.
  const answers: ((permission: NotificationPermission) => void)[] = []
  vi.spyOn(DesktopNotifications, 'requestPermission').mockImplementation(
    () => new Promise((answer) => answers.push(answer)),
  )
  const { options, setOption } = useOptions()
  const answer = async (request: number, permission: NotificationPermission) => {
    answers[request]?.(permission)
    // Lets `setNotifications` resume after its await and finish before the values are read.
    await Promise.resolve()
    await Promise.resolve()
    return [options.showNotifications, getConfig('showNotifications').showNotifications]
  }

  setOption('showNotifications', true)
  expect(options.showNotifications).toBe(false)
  setOption('showNotifications', false)
  // Request 0 belongs to wish 1, but switching off made wish 2, so the grant comes too late to
  // count.
  expect(await answer(0, 'granted')).toEqual([false, false])

  // Two wishes in a row make requests 1 and 2. The denial of request 1 is outdated and must not
  // open a dialog; request 2 is the latest and decides.
  setOption('showNotifications', true)
  setOption('showNotifications', true)
  expect(await answer(1, 'denied')).toEqual([false, false])
  expect(useDialogStore().activeDialog).toBeNull()
  expect(await answer(2, 'granted')).toEqual([true, true])

  // Asking again while notifications are on stores false first, so a denial leaves them off.
  setOption('showNotifications', true)
  expect(await answer(3, 'denied')).toEqual([false, false])
  expect(useDialogStore().activeDialog?.type).toBe('InformationDialog')
})
