// @vitest-environment jsdom
import { expect, it, vi } from 'vitest'
import { DesktopNotifications, notifyPilot, requestWantedNotifications } from './notifications'
import { setConfig } from './settings'

const shown = vi.fn()
const requestPermission = vi.fn(() => Promise.resolve('granted'))
/**
 * The mock function is itself the stubbed class, so each `new Notification` counts as a call of
 * `shown`. Stubbing again overwrites its permission for the next case.
 */
const system = (permission: string) =>
  vi.stubGlobal('Notification', Object.assign(shown, { permission, requestPermission }))

it.each([
  [true, 'granted', 1],
  [true, 'denied', 0],
  [true, 'default', 0],
  [false, 'granted', 0],
])('with the setting %s and permission "%s", %i notices are shown', (on, permission, notices) => {
  setConfig({ showNotifications: on })
  system(permission)
  shown.mockClear()
  notifyPilot('Done')
  expect(shown).toHaveBeenCalledTimes(notices)
})

// The switched-off setting ends the first round before the permission matters, and "denied" counts
// as a decision. Only the third round reaches the system's question, hence one call in all.
it('asks only a pilot who wants notices and has not decided', async () => {
  for (const [showNotifications, permission] of [
    [false, 'default'],
    [true, 'denied'],
    [true, 'default'],
  ] as const) {
    setConfig({ showNotifications })
    system(permission)
    await requestWantedNotifications()
  }
  expect(requestPermission).toHaveBeenCalledTimes(1)
  // The mock answers without changing the permission, which is still "default" here, so this asks
  // once more and hands the answer on.
  expect(await DesktopNotifications.requestPermission()).toBe('granted')
})

it('counts missing notifications as refused', () => {
  vi.stubGlobal('Notification', undefined)
  expect(DesktopNotifications.checkPermission()).toBe('denied')
  expect(() => DesktopNotifications.showNotification('A', {})).toThrow(/not granted/)
})
