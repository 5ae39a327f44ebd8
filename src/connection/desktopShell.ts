import { desktopBridge } from '@/shell/platform'
import type { DesktopBridge } from '@/shell/platform'

/** The desktop shell, for links that exist only there. */
export function desktopShell(): DesktopBridge {
  const bridge = desktopBridge()
  if (!bridge) throw new Error('The desktop shell is not there')
  return bridge
}
