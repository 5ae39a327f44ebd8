import { useFlightControllerStore } from './flightController'
import { API_VERSION_1_45 } from './versions'

// Not allowed in file names somewhere, or a way out of the folder that the pilot chose.
const forbidden = /[\\/:*?"<>|\x00-\x1f\x7f-\x9f]/g
const safe = (name: string) => name.replace(forbidden, '_')

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** Whose a file is; what nobody knows is empty. */
export interface FileOwner {
  /** The firmware's own sign. */
  identifier: string
  craft: string
  board: string
}

function connectedBoard(): FileOwner {
  const { config, isApiVersionSupported } = useFlightControllerStore()
  return {
    identifier: config.flightControllerIdentifier,
    craft: isApiVersionSupported(API_VERSION_1_45) ? config.craftName : config.name,
    board: config.boardName,
  }
}

/** The name that a save dialog suggests, so that files sort by board, kind and time. */
export function defaultFileName(kind: string, extension: string, owner = connectedBoard()): string {
  const { identifier, craft, board } = owner
  const now = new Date()
  const date = [now.getFullYear(), now.getMonth() + 1, now.getDate()]
  const time = [now.getHours(), now.getMinutes(), now.getSeconds()]

  const parts = [safe(identifier) || 'UNKNOWN', kind]
  if (craft) parts.push(safe(craft.trim().replace(/\s+/g, '_')).toUpperCase())
  parts.push(date.map(twoDigits).join(''), time.map(twoDigits).join(''))
  if (board) parts.push(safe(board))
  return `${parts.join('_')}.${extension}`
}
