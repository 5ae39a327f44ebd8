import { shallowRef } from 'vue'
import { useConnectionStore } from '@/shell/connection'
import { getConfig, setConfig } from '@/shell/settings'
import { useFlightControllerStore } from './flightController'

/**
 * What must still be known of a board on its next link, under the number that it gives itself. The notes
 * outlive the window, and other windows write them, too: so they are read anew whenever they count.
 */
export function createBoardNotes<Note>(key: string) {
  /** For those who watch. */
  const changes = shallowRef(0)
  globalThis.addEventListener?.('storage', (event) => {
    if (event.key === key) changes.value++
  })

  function read(): Record<string, Note | undefined> {
    void changes.value
    return { ...Object(getConfig(key)[key]) }
  }
  /** The demo board forgets everything with its link. */
  const connected = () =>
    useConnectionStore().virtualMode ? '' : useFlightControllerStore().config.deviceIdentifier

  return {
    /** Whether there is one for any board at all. */
    exist: (): boolean => Object.values(read()).some((note) => note !== undefined),
    get: (): Note | undefined => read()[connected()],
    /** Without a note, the board has none any more. */
    set(note?: Note) {
      const board = connected()
      const notes = read()
      if (!board || JSON.stringify(notes[board]) === JSON.stringify(note)) return
      setConfig({ [key]: { ...notes, [board]: note } })
      changes.value++
    },
  }
}
