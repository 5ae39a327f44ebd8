import { bitCheck } from '@/msp/board/bits'
import { hasSensor } from '@/msp/board/boardParts'

/** What the status bar makes of the numbers that it is given. */

/** Minutes and seconds since the connection was made; an hour is 60 minutes. */
export function connectionTime(timestamp: number, now: number): string {
  const seconds = Math.max(0, Math.floor((now - timestamp) / 1000))
  return [Math.floor(seconds / 60), seconds % 60]
    .map((part) => String(part).padStart(2, '0'))
    .join(':')
}

/** A share in percent that can be drawn. */
export const clampShare = (percent: number) => Math.min(Math.max(percent || 0, 0), 100)

export function loadLevel(percent: number) {
  if (percent >= 85) return 'critical'
  return percent >= 60 ? 'warning' : 'ok'
}

/** Without the revision in parentheses that follows the version: 2026.12.0 (9fafdd4). */
export const shortVersion = (version: string) => version.replace(/(\s+\([^()]*\))+$/, '').trim()

/** The board's own name out of MAKER/BOARD(TARGET). */
export const shortTarget = (target: string) =>
  target
    .trim()
    .replace(/^[^/]*\//, '')
    .replace(/\([^)]*\)$/, '')
    .trim()

/** Whether the board is in a mode; its status has one bit for each of its modes, in their order. */
export function isModeActive(auxConfig: readonly string[], mode: number, name: string): boolean {
  const bit = auxConfig.indexOf(name)
  return bit >= 0 && bitCheck(mode, bit)
}

/** How the icon of a sensor looks. GPS is an error until it knows where it is. */
export function sensorLook(name: string, sensorsDetected: number, gpsFixState: number) {
  if (!hasSensor(sensorsDetected, name)) return 'muted'
  return name === 'gps' && gpsFixState === 0 ? 'error' : 'lit'
}

/** The free part of a memory, both sizes in bytes. */
export function freeSpace(total: number, used: number): string {
  const bytes = Math.max(total - used, 0)
  if (bytes < 1024) return `${bytes}B`
  if (bytes < 1024 ** 2) return `${Math.round(bytes / 1024)}KB`
  if (bytes < 1024 ** 3) return `${(bytes / 1024 ** 2).toFixed(1)}MB`
  return `${(bytes / 1024 ** 3).toFixed(1)}GB`
}
