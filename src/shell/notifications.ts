import { appUrl } from './platform'
import { getConfig } from './settings'

const wanted = () => getConfig('showNotifications').showNotifications === true

/** The notifications of the system, which reach a pilot who looks elsewhere. */
export const DesktopNotifications = {
  /** Where there are none, they count as refused. */
  checkPermission: (): NotificationPermission => globalThis.Notification?.permission ?? 'denied',

  /** Asks the pilot, unless he has decided. */
  requestPermission: async (): Promise<NotificationPermission> =>
    DesktopNotifications.checkPermission() === 'default'
      ? Notification.requestPermission()
      : DesktopNotifications.checkPermission(),

  showNotification(title: string, options: NotificationOptions): Notification {
    if (DesktopNotifications.checkPermission() !== 'granted') {
      throw new Error('Notification permission not granted.')
    }
    return new Notification(title, options)
  },
}

/** Asks at the start for what the pilot switched on but has not allowed yet. */
export async function requestWantedNotifications(): Promise<void> {
  if (wanted()) await DesktopNotifications.requestPermission()
}

/** Says that a long task has ended. The task itself never depends on it. */
export function notifyPilot(body: string): void {
  if (!wanted() || DesktopNotifications.checkPermission() !== 'granted') return
  try {
    DesktopNotifications.showNotification('Dravolinex App', {
      body,
      icon: appUrl('images/pwa/favicon.ico'),
    })
  } catch (error) {
    // Phones want them from a service worker.
    console.warn('No notification could be shown:', error)
  }
}
