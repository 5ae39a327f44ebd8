import { addresses } from './addresses'
import { useAppInfo } from './appInfo'
import { getConfig, isOnlineAndUnmetered, setConfig } from './settings'

export const EVENT_CATEGORIES = {
  APPLICATION: 'Application',
  FLIGHT_CONTROLLER: 'FlightController',
  FLASHING: 'Flashing',
} as const
type Category = (typeof EVENT_CATEGORIES)[keyof typeof EVENT_CATEGORIES]

type Values = Record<string, unknown>

const letters = '0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ'
const randomText = (length: number) =>
  Array.from(
    crypto.getRandomValues(new Uint32Array(length)),
    (value) => letters[value % letters.length],
  ).join('')

/** The same at every start of this installation, and known to nobody else. */
function installationId(): string {
  const { userId } = getConfig('userId')
  if (typeof userId === 'string' && userId) return userId
  const created = randomText(13)
  setConfig({ userId: created })
  return created
}

const isOptedOut = () => Boolean(getConfig('analyticsOptOut').analyticsOptOut)

/** Tells the maker how the application is used, unless the pilot opted out. Nobody waits for it. */
class AnalyticsClient {
  private readonly sessionId = randomText(16)
  private readonly userId = installationId()
  private optOut = isOptedOut()
  private lastReport = Promise.resolve()

  constructor() {
    this.sendSettings()
  }

  // The pilot may have opted out in another window, too.
  private isWelcome = () =>
    !this.optOut && !isOptedOut() && addresses.analytics && isOnlineAndUnmetered()

  /** One report after the other: a service that hangs must not hold what others want of its host. */
  private send(kind: 'settings' | 'event' | 'view', payload: unknown) {
    if (!this.isWelcome()) return
    const { sessionId, userId } = this
    const body = JSON.stringify({ sessionId, userId, [kind]: payload })
    this.lastReport = this.lastReport.then(async () => {
      if (!this.isWelcome()) return
      try {
        const answer = await fetch(`${addresses.analytics}/analytics/${kind}`, {
          method: 'POST',
          headers: { 'Content-Type': 'application/json' },
          body,
          signal: AbortSignal.timeout(5000),
        })
        await answer.text()
      } catch (error) {
        console.debug('A usage report was lost:', error)
      }
    })
  }

  sendSettings() {
    const { productName, version, gitRevision, operatingSystem } = useAppInfo()
    const key = 'checkForConfiguratorUnstableVersions'
    this.send('settings', {
      sessionId: this.sessionId,
      userId: this.userId,
      appName: productName,
      appVersion: version,
      gitRevision,
      os: operatingSystem,
      checkForDebugVersions: Boolean(getConfig(key)[key]),
      optOut: this.optOut,
    })
  }

  sendEvent(category: Category, action: string, options: Values = {}) {
    this.send('event', { category, action, options })
  }

  sendChangeEvents(category: Category, changes: Values) {
    this.sendEvent(category, 'Change', { changes })
  }

  sendSaveAndChangeEvents(category: Category, changes: Values, tab: string) {
    this.sendEvent(category, 'Save', { tab, changes })
  }

  sendAppView(tab: string) {
    this.send('view', tab)
  }

  setOptOut(optOut: boolean) {
    this.optOut = optOut
  }
}

let client: AnalyticsClient | undefined

/** The client, if anybody has made one: what is reported without it is not worth making it. */
export const getAnalytics = () => client

/** Makes the client at the first use, which is the first tab of a start. */
export function withAnalytics(report: (client: AnalyticsClient) => void): void {
  report((client ??= new AnalyticsClient()))
}
