import { useFlightControllerStore } from './flightController'
import { API_VERSION_1_45 } from './versions'

// Not allowed in file names somewhere, or a way out of the folder that the pilot chose.
const forbidden = /[\\/:*?"<>|\x00-\x1f\x7f-\x9f]/g
const safe = (name: string) => name.replace(forbidden, '_')

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** The name that a save dialog suggests, so that files sort by board, kind and time. */
export function defaultFileName(kind: string, extension: string): string {
  const { config, isApiVersionSupported } = useFlightControllerStore()
  const craft = isApiVersionSupported(API_VERSION_1_45) ? config.craftName : config.name
  const now = new Date()
  const date = [now.getFullYear(), now.getMonth() + 1, now.getDate()]
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()]

  const parts = [safe(config.flightControllerIdentifier) || 'UNKNOWN', kind]
  if (craft) parts.push(safe(craft.trim().replace(/\s+/g, '_')).toUpperCase())
  parts.push(date.map(twoDigits).join(''), time.map(twoDigits).join(''))
  if (config.boardName) parts.push(safe(config.boardName))
  return `${parts.join('_')}.${extension}`
}
