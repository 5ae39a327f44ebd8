/*
 * Decides at the start whether this environment offers any way to reach a board. A page served by
 * the board itself passes at once. Otherwise the findings are logged, and a native or desktop
 * shell or a single supported interface is enough. Failing that, an explanation replaces the page
 * and an error is thrown.
 */
import {
  appUrl,
  hasBluetoothSupport,
  hasSerialSupport,
  hasUsbSupport,
  isAndroidShell,
  isChromiumBrowser,
  isDesktopShell,
  isEmbeddedDeployment,
  isIosShell,
  isNativeShell,
  operatingSystemName,
  userAgentData,
} from '@/shell/platform'

/** In place of the application: why it cannot run here. */
function showErrorBox(message: string): void {
  const box = document.createElement('div')
  // Set as text, so the message is never parsed as markup; `pre-line` below keeps its line breaks
  // visible.
  box.textContent = message
  box.style.cssText =
    'max-width: 40rem; margin: 20vh auto; padding: 2rem; border-radius: 8px;' +
    'background: #fff; color: #222; font-family: sans-serif; white-space: pre-line'
  // This drops everything in the body, including any element the application would be mounted in.
  document.body.replaceChildren(box)
  document.body.style.background = `url("${appUrl('images/pattern_dark.png')}")`
}

/** Throws where no board can be reached at all, after having told the pilot. */
export function checkBrowserCompatibility(): void {
  if (isEmbeddedDeployment()) {
    console.log('[COMPAT] Embedded deployment detected — skipping browser checks')
    return
  }
  const interfaces = {
    Serial: hasSerialSupport(),
    Bluetooth: hasBluetoothSupport(),
    USB: hasUsbSupport(),
    WebSocket: 'WebSocket' in globalThis,
  }
  // Logged ahead of the decision, so the console has the facts in either case.
  const facts = {
    'User Agent': userAgentData(),
    Native: isNativeShell(),
    Chromium: isChromiumBrowser(),
    Serial: interfaces.Serial,
    Bluetooth: interfaces.Bluetooth,
    USB: interfaces.USB,
    OS: operatingSystemName(),
    Android: isAndroidShell(),
    iOS: isIosShell(),
    Desktop: isDesktopShell(),
  }
  for (const [label, value] of Object.entries(facts)) console.log(`${label}: `, value)
  if (isNativeShell() || isDesktopShell() || Object.values(interfaces).includes(true)) return

  showErrorBox(
    [
      'Dravolinex requires a browser with at least one of: Web Serial, Web Bluetooth, Web USB, or WebSocket.',
      '',
      ...Object.keys(interfaces).map((name) => `- ${name} API support is not available.`),
    ].join('\n'),
  )
  // The box alone would not stop the caller; the error does.
  throw new Error('No compatible browser found.')
}
